/*
 * Follows one mounted language picker through adding, switching and removing languages. The
 * callbacks share one log, so each check covers the order of calls as well as their arguments. The
 * steps build on each other: English is opened again before it is removed.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import SelectLanguage from './SelectLanguage.vue'

beforeEach(() => ZvLanguageService.setLanguage('en'))
afterEach(() => vi.restoreAllMocks())

test('languages come and go, and the last words of one are told before another opens', async () => {
  const order: string[] = []
  const given = ['en']
  const wrapper = mount(SelectLanguage, {
    props: {
      activeLanguages: given,
      beforeChange: async () => {
        // Waiting a tick makes 'flushed' come too late in the log if the component doesn't await
        // this callback.
        await nextTick()
        order.push('flushed')
      },
      onAddLanguage: (language: string, all: string[]) => order.push(`added ${language} to ${all.join()}`),
      onChangeLanguage: (language: string) => order.push(language),
      onRemoveLanguage: (language: string, all: string[]) => order.push(`removed ${language}, ${all.join()} left`),
    },
    global: { stubs: { QIcon: true } },
  })
  const click = async (text: string) => {
    await wrapper
      .findAll('button')
      .find((button) => (button.attributes('aria-label') ?? button.text()) === text)!
      .trigger('click')
    await flushPromises()
  }
  // Reading with splice(0) also empties the log, so the next check sees only newer calls.
  expect(order.splice(0)).toEqual(['en'])
  await click('Add another language')
  expect(order.splice(0)).toEqual(['flushed', 'added de to de,en', 'de'])
  // The caller's array stays as it was, though two languages were just reported.
  expect(given).toEqual(['en'])
  await click('English')
  expect(order.splice(0)).toEqual(['flushed', 'en'])

  const confirm = vi.spyOn(ZvPopupService, 'confirm')
  confirm.mockResolvedValueOnce(false)
  await click('Remove language: English')
  // Refusing ends it before beforeChange, so not even 'flushed' is logged.
  expect(order.splice(0)).toEqual([])
  confirm.mockResolvedValueOnce(true)
  await click('Remove language: English')
  expect(order.splice(0)).toEqual(['flushed', 'removed en, de left', 'de'])
  expect(wrapper.findAll('button').map((button) => button.text())).toEqual(['German', ''])
})
