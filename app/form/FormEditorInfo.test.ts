import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { beforeAll, expect, test, vi } from 'vitest'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { FormWrapper } from './data/Form'
import { FormCacheService } from './data/FormCacheService'
import FormEditorInfo from './FormEditorInfo.vue'

beforeAll(() => ZvLanguageService.setLanguage('en'))

test.each([
  [false, /^Filled by.*Tom.*Mar 4, 2026/],
  [true, /^Filled by\W*anonymous$/],
])('the minute of an answer stands beside a name only (anonymous: %s)', (isAnonymous, expected) => {
  vi.spyOn(FormCacheService, 'initHistoryUsers').mockResolvedValue()
  const formWrapper = {
    form: { type: 'survey', flowType: 'LEVEL_ONE', flowState: 'CONFIRM', config: { multiple: true }, histories: [] },
    formDoneAt: '2026-03-04T12:00:00Z',
    formDoneAnonymous: isAnonymous,
    formDoneUserWrapper: isAnonymous ? undefined : { smallProfile: { userDisplayName: 'Tom' } },
  } as unknown as FormWrapper
  const info = mount(FormEditorInfo, { props: { formWrapper, hideCreator: true }, global: { plugins: [Quasar] } })
  expect(info.text()).toMatch(expected)
})
