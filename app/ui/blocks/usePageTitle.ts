import { shallowReactive, watchEffect } from 'vue'
import { pageTitle } from '@/shell/pageTitle'
import { useOnShow } from './useOnShow'

type Title = () => string | undefined
/** Those of the screens on show, and of what lies over them: other screens are kept. */
const shown = shallowReactive<Title[]>([])

/** Names the browser's tab after a screen. To be called by the screen's one header. */
export function usePageTitle(title: Title) {
  function leave() {
    if (shown.includes(title)) shown.splice(shown.indexOf(title), 1)
    if (!shown.length) pageTitle.heading = ''
  }
  useOnShow(() => {
    leave()
    shown.push(title)
  }, leave)
  watchEffect(() => {
    if (shown.at(-1) === title) pageTitle.heading = title() ?? ''
  })
}
