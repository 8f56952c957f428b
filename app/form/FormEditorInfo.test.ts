/*
 * Mounts the line that tells who filled in a completed survey and matches its text against a
 * pattern. The cases differ in whether a name is known and whether the survey hides it; the time
 * of the answer is the same in them.
 */
import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { beforeAll, expect, test, vi } from 'vitest'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { FormWrapper } from './data/Form'
import { FormCacheService } from './data/FormCacheService'
import FormEditorInfo from './FormEditorInfo.vue'

beforeAll(() => ZvLanguageService.setLanguage('en'))

// The second pattern ends right behind "anonymous", so a date there would fail. The third has no
// name either, but the survey isn't anonymous and the date stays.
test.each([
  ['Tom', false, /^Filled by.*Tom.*Mar 4, 2026/],
  [undefined, true, /^Filled by\W*anonymous$/],
  [undefined, false, /^Filled by\W*anonymous.*Mar 4, 2026/], // a visitor
])('the minute of an answer stands everywhere but beside a hidden name (%s, anonymous: %s)', (name, L1, expected) => {
  // The users are given in the wrapper, so nothing has to be loaded for them.
  vi.spyOn(FormCacheService, 'initHistoryUsers').mockResolvedValue()
  const formWrapper = {
    form: {
      type: 'survey',
      flowType: 'LEVEL_ONE',
      flowState: 'CONFIRM',
      config: { multiple: true },
      histories: [],
      anonymous: { L1 },
    },
    formDoneAt: '2026-03-04T12:00:00Z',
    formDoneAnonymous: !name,
    formDoneUserWrapper: name && { smallProfile: { userDisplayName: name } },
  } as unknown as FormWrapper
  const info = mount(FormEditorInfo, { props: { formWrapper, hideCreator: true }, global: { plugins: [Quasar] } })
  expect(info.text()).toMatch(expected)
})
