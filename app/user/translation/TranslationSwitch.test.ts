/*
 * Tests the switch between a text and its translation, with mocks for translating and rating. The
 * reader's language comes from the user store and the offered languages from the tenant record;
 * both are set before each test. show mounts the switch for an English text, and the tests press
 * its buttons and read the emitted 'translated' events, where undefined stands for the original
 * text.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import type { VNode } from 'vue'
import { beforeEach, expect, it, vi } from 'vitest'
import { tenant } from '@/tenant/tenantRecord'
import { popups } from '@/ui/modal/popups'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import type { User } from '../data/User'
import * as userStore from '../data/userStore'
import TranslationSwitch from './TranslationSwitch.vue'

const readsIn = (languageTranslation: string) =>
  userStore.setCurrent({ id: 'u1', userProfile: {}, languageTranslation } as unknown as User)

beforeEach(() => {
  tenant.value = { languageTranslationEnabled: true, languageTranslations: ['en', 'de', 'fr'] }
  readsIn('de')
})

function show(translate = (target: string) => Promise.resolve(`text in ${target}`)) {
  const asked = vi.fn<typeof translate>(translate)
  const rate = vi.fn<(target: string, score: number) => Promise<void>>(() => Promise.resolve())
  const wrapper = mount(TranslationSwitch, {
    props: { language: 'en', translate: asked, rate },
    global: { plugins: [[Quasar, {}]] },
  })
  // Buttons go by position: 0 switches between translation and original, and once a translation is
  // shown, 1 opens the rating and 2 the choice of language.
  const press = async (link: number) => {
    await wrapper.findAll('button')[link]!.trigger('click')
    await flushPromises()
  }
  return { wrapper, asked, rate, press, shown: () => wrapper.emitted('translated')?.map(([text]) => text) }
}
/** The user chooses in the dialog that the switch opens. */
const choosing = (language: string) =>
  Object.assign(ZvModalService, { showChooseLanguage: () => Promise.resolve(void readsIn(language)) })

it('asks once for a language, and follows the reader into another one', async () => {
  const { asked, press, shown } = show()
  // Three presses translate, go back and translate again. The second time the kept translation is
  // used, so there is one request.
  for (let n = 0; n < 3; n++) await press(0)
  expect(asked.mock.calls).toEqual([['de']])
  choosing('fr')
  await press(2)
  expect(shown()).toEqual(['text in de', undefined, 'text in de', 'text in fr'])
  choosing('en') // the text's own
  await press(2)
  expect(shown()!.at(-1)).toBeUndefined()
})

it('is there for as long as the reader wants another language than the text has', async () => {
  const { wrapper } = show()
  const links = () => wrapper.findAll('button').length
  expect(links()).toBe(1)
  // The reader now wants the language that the text already has, which leaves nothing to switch.
  readsIn('en')
  await flushPromises()
  expect(links()).toBe(0)
})

it('leaves the text as it was when the translation fails', async () => {
  const { press, shown, wrapper } = show(() => Promise.reject(new Error('500')))
  await press(0)
  // No event at all, which differs from an event with undefined: that would mean going back to the
  // original.
  expect(shown()).toBeUndefined()
  expect(wrapper.findAll('button')).toHaveLength(1)
})

it('sends the stars for the language that was translated into', async () => {
  const { rate, press } = show()
  await press(0)
  await press(1)
  const popup = popups.at(-1)!
  // The body is a render function. Calling it gives the node with its onRate handler, so the popup
  // itself needn't be mounted.
  const stars = (popup.body as () => VNode)()
  // Awaited until the score is sent and the popup is closed; both are checked next.
  await stars.props!.onRate(3)
  expect(rate).toHaveBeenCalledWith('de', 3)
  expect(popup.isOpen).toBe(false)
})
