/*
 * Mounts the list of waiting forms with two made-up records and compares the text of its rows,
 * then clicks the second row and expects its wrapper to be handed to `FormCacheService`, whose
 * opening is replaced by a spy.
 */
import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { beforeAll, expect, test, vi } from 'vitest'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import AssignmentList from './AssignmentList.vue'
import type { FormWrapper } from './data/Form'
import { FormCacheService } from './data/FormCacheService'

beforeAll(() => ZvLanguageService.setLanguage('en'))

const person = (userDisplayName: string) => ({ smallProfile: { userDisplayName } })
/**
 * The wrapper's own fields are spread beside the form, so a case names just those that its row
 * depends on.
 */
const waiting = (id: string, wrapper: object, preview = false) =>
  ({ form: { id, type: 'form', title: { en: `Form ${id}` }, preview }, ...wrapper }) as unknown as FormWrapper

test('a form that waits tells who has sent it and who has worked on it, and opens', async () => {
  // The stub has to be in place before mounting. It reports no intersection, so the rows can't
  // depend on scrolling.
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      observe() {}
      disconnect() {}
    },
  )
  const open = vi.spyOn(FormCacheService, 'showAnswerInput').mockResolvedValue()
  const assignedFormWrappers = [
    waiting('1', { formStartUserWrapper: person('Tom'), formL1UserWrapper: person('Jonas') }),
    waiting('2', { formStartAnonymous: true, formWasReportedAsNew: true }, true),
  ]
  const list = mount(AssignmentList, { props: { assignedFormWrappers }, global: { plugins: [Quasar] } })
  const [first, second] = list.findAll('li')
  // `text()` puts no space between neighbouring elements, hence "Form 1by Tom".
  expect(first!.text()).toBe('Form 1by Tom, previous editor Jonas')
  expect(second!.text()).toBe('Form 2by anonymousnewPreview')
  await second!.get('button').trigger('click')
  expect(open).toHaveBeenCalledWith(assignedFormWrappers[1])
})
