/*
 * Mounts UserText alone and puts handles on window, through which a browser test can drive it.
 * Calling show replaces the properties and renders anew, the component's events are logged in
 * told, and the methods of both services can be called directly.
 */
import { createApp, h, shallowRef } from 'vue'
import { Quasar } from 'quasar'
import '../../../../styles/all.css'
import '../../../../styles/theme.css'
import UserText from '../UserText.vue'
import { embeddedImages } from '../embeddedImages'
import { sheets } from '../../modal/ZvActionSheetService'
import { isPrinting } from '../../utilities/printing'
import { ZvHtmlTruncateService } from '../ZvHtmlTruncateService'
import { ZvLinkifyService } from '../ZvLinkifyService'
import { BASE_CONFIG } from '@/shell/config'

/** The module on a page of its own, for the tests in a real browser. */
const shown = shallowRef<Record<string, unknown>>({})
const told: unknown[][] = []
/**
 * Event objects are dropped from the entry, so a handler for 'more' called with a click alone logs
 * just ['more'].
 */
const tell =
  (name: string) =>
  (...values: unknown[]) =>
    told.push([name, ...values.filter((value) => !(value instanceof Event))])

createApp({
  render: () =>
    h(UserText, {
      ...shown.value,
      onShowEmbeddedFullscreenImage: tell('image'),
      onShowMore: tell('more'),
      onShowLess: tell('less'),
    }),
})
  .use(Quasar)
  .mount('#app')

const tools = {
  show(properties: Record<string, unknown>) {
    // The old set goes entirely, so a property left out is unset again. A shallowRef notices the
    // new object, not changes inside it.
    shown.value = properties
  },
  told,
  embeddedImages,
  sheets,
  isPrinting,
  BASE_CONFIG,
  ...ZvLinkifyService,
  ...ZvHtmlTruncateService,
}
Object.assign(window, tools)
declare global {
  interface Window extends Record<keyof typeof tools, any> {}
}
