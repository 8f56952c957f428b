// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { effectScope, watch } from 'vue'
import { expect, test, vi } from 'vitest'
import { NavigationService } from '@/navigation/NavigationService'
import { BadgeCacheService } from '@/notification/badge/BadgeCacheService'
import { appEvents } from '@/shell/events'
import { modals, type OpenModal } from '@/ui/modal/ModalPresenterService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { formsOf } from '../../../backend/form/forms'
import { dropTemplate } from '../../../backend/form/templates'
import { FormCacheService } from '../data/FormCacheService'
import { useSurveyAnswerDetailsController } from '../details/SurveyAnswerDetailsController'
import { useTemplatePageController } from './TemplatePageController'

// Calls entered as soon as the controller sets itself up and never calls left, so isShown stays
// true here and the events that a test sends lead to a load.
vi.mock('@/shell/useViewEvents', () => ({ useViewEvents: ({ entered }: { entered: () => void }) => entered() }))

/**
 * Collects the refreshes that controllers register, so that a test runs them by hand instead of
 * waiting for a timer. Nothing takes them out when a scope stops: a test that runs them empties
 * the list first.
 */
const minutely: (() => unknown)[] = []
let comeBack: () => unknown
vi.mock('@/shell/update/refreshWhileShown', () => ({
  useRefreshWhileShown: (_key: string, refresh: () => unknown) => void minutely.push(refresh),
  useResumeWhileShown: (_key: string, resumed: () => unknown) => void (comeBack = resumed),
}))

const backend = useBackend(FormCacheService.start)

// While newForm is open, the wrapper falls back to its value from before, so its watcher doesn't
// fire, and load finds no template but leaves the page alone. Closing the form makes the wrapper
// undefined; that fires the watcher, and load leads home.
test('who looks at a template that somebody deletes is led home, but not before leaving the form being written', async () => {
  await backend.signInHere('tom')
  await vi.waitUntil(() => FormCacheService.getCachedFormTemplateWrapper('t2'))
  const home = vi.spyOn(NavigationService, 'navigateToHome').mockReturnValue(undefined as never)
  const scope = effectScope()
  const { wrapper, newForm } = scope.run(() => useTemplatePageController('t2'))!
  await newForm.open()
  dropTemplate(backend.tenant(), 't2')
  appEvents.send('menu:refresh')
  await vi.waitUntil(() => !FormCacheService.getCachedFormTemplateWrapper('t2'))
  appEvents.send('form-questions-answered') // the page looks again
  expect([wrapper.value?.formTemplate.id, newForm.isOpen.value, home.mock.calls.length]).toEqual(['t2', true, 0])
  newForm.close()
  await vi.waitFor(() => expect(home).toHaveBeenCalled())
  scope.stop()
})

test('who begins a form whose template they have lost is told so once', async () => {
  await backend.cause('reset')
  await backend.signOutHere()
  await backend.signInHere('tom')
  await vi.waitUntil(() => FormCacheService.getCachedFormTemplateWrapper('t2'))
  // The test before has called this method too. With its calls still counted, the wait for home
  // below could end before anything has happened.
  const home = vi
    .spyOn(NavigationService, 'navigateToHome')
    .mockClear()
    .mockReturnValue(undefined as never)
  const notice = vi.spyOn(NotificationFactory, 'info').mockClear()
  const popup = vi.spyOn(ZvPopupService, 'alert').mockClear()
  const scope = effectScope()
  const { newForm } = scope.run(() => useTemplatePageController('t2'))!
  // The test sends no event after this, so it is opening the form that meets the loss. The one
  // notice is that of load when it finds nothing; an alert would tell of the same loss again.
  dropTemplate(backend.tenant(), 't2')
  await newForm.open()
  await vi.waitFor(() => expect(home).toHaveBeenCalled())
  expect([notice.mock.calls.length, popup.mock.calls.length]).toEqual([1, 0])
  scope.stop()
})

test.each([
  ['its reader', false, 0],
  ['whoever sees all answers', true, 1],
])('a survey that %s is still to answer can be exported, and has its figures: %s', async (_, isOverseer, listed) => {
  const { templates } = formsOf(backend.tenant())
  // With u4 among the recipients of CONFIRM, others gets an entry although the survey still waits
  // for Tom: waiting, others and sendings go from [1, 0, 1] to [1, 1, 1].
  const CONFIRM = [{ restriction: { userIds: isOverseer ? ['u4'] : [], userGroupIds: [] } }]
  templates.set('t7', { ...templates.get('t7')!, recipients: { CONFIRM } })
  await backend.signOutHere()
  await backend.signInHere('tom')
  await vi.waitUntil(() => FormCacheService.getCachedFormTemplateWrapper('t7'))
  const scope = effectScope()
  const { waiting, others, sendings } = scope.run(() => useTemplatePageController('t7'))!.lists
  await vi.waitFor(() =>
    expect([waiting.value.length, others.value.length, sendings.value.length]).toEqual([1, listed, 1]),
  )
  scope.stop()
})

test('who waits for the answers to a survey sees them come, and stays with the one being read', async () => {
  await backend.signOutHere()
  await backend.signInHere('lea')
  await vi.waitUntil(() => FormCacheService.getCachedFormTemplateWrapper('t7'))
  minutely.splice(0)
  const scope = effectScope()
  const { sendings } = scope.run(() => useTemplatePageController('t7'))!.lists
  await vi.waitFor(() => expect(sendings.value).toHaveLength(1))
  const answers = scope.run(() => useSurveyAnswerDetailsController(sendings.value[0]!.multipleIdValue))!
  const seen = () => [sendings.value[0]!.statistic!.confirmedCount, answers.count.value]
  await vi.waitFor(() => expect(answers.count.value).toBeGreaterThan(0))
  const [before] = seen()
  const read = answers.formWrapper.value!.form.id

  // Tom answers with a token of his own while Lea stays signed in here. Her page isn't told, so
  // both figures stay as they were until the refreshes run, and then each grows by one.
  const body = { formId: 'f7u4', actionType: 'ACCEPT' }
  const { status } = await backend.ask('/service/flow/v1/form/action', {
    method: 'PUT',
    body,
    token: await backend.signIn('tom'),
  })
  expect([status, seen()]).toEqual([200, [before, before]])
  await Promise.all(minutely.map((refresh) => refresh()))
  expect(seen()).toEqual([before! + 1, before! + 1])
  expect(answers.formWrapper.value!.form.id).toBe(read)
  scope.stop()
})

test('who has a page open at the PC finds there what they have sent from the phone, and what waits for them by now', async () => {
  const { forms } = formsOf(backend.tenant())
  const missing = ['f13', 'f11'].map((id) => forms.get(id)!) // sent, and waiting
  // Both forms are gone before Tom signs in, so the page starts without them. Putting the same
  // objects back stands for what happened on another device: one more is done and one more waits.
  for (const { id } of missing) forms.delete(id)
  await backend.signOutHere()
  await backend.signInHere('tom')
  await vi.waitUntil(() => FormCacheService.getCachedFormTemplateWrapper('t1'))
  minutely.splice(0)
  const scope = effectScope()
  const { others, waiting, isLoading } = scope.run(() => useTemplatePageController('t1'))!.lists
  await vi.waitUntil(() => !isLoading.value)
  const counts = () => [others.value.length, waiting.value.length]
  const [sent, open] = counts()
  for (const form of missing) forms.set(form.id, form)
  await Promise.all(minutely.map((refresh) => refresh()))
  expect(counts()).toEqual([sent! + 1, open! + 1])
  scope.stop()
})

test('what waits for somebody never stands among what is done, whichever answer comes first', async () => {
  await backend.signOutHere()
  // Holds back the answer that says what waits, so that the list of all forms can arrive first.
  const assignments = await backend.hold('GET /service/flow/v1/form/assignment')
  const load = vi.spyOn(FormCacheService, 'loadAllForms')
  await backend.signInHere('tom')
  await vi.waitUntil(() => FormCacheService.getCachedFormTemplateWrapper('t1'))
  const scope = effectScope()
  const { others } = scope.run(() => useTemplatePageController('t1'))!.lists
  const seen: string[] = []
  // With flush 'sync' each value that others takes is recorded. By default, changes within one
  // tick are joined, and a brief appearance of f11 would go unseen.
  scope.run(() => watch(others, (now) => seen.push(...now.map(({ id }) => id)), { flush: 'sync' }))
  // Retries until loadAllForms has been called, then awaits the promise it returned: the forms are
  // there before the assignments are released.
  await vi.waitFor(() => load.mock.results[0]!.value)
  await assignments.release()
  await vi.waitFor(() => expect(seen).toContain('f13'))
  expect(seen).not.toContain('f11')
  scope.stop()
})

test('what came while the app was in the background is seen by whoever comes back to the page', async () => {
  await backend.signOutHere()
  await backend.signInHere('tom')
  await vi.waitUntil(() => FormCacheService.getCachedFormTemplateWrapper('t3'))
  const seen = vi.spyOn(BadgeCacheService, 'resetBadgeFormConfirm')
  const scope = effectScope()
  scope.run(() => useTemplatePageController('t3'))
  await vi.waitFor(() => expect(seen).toHaveBeenCalledOnce())
  // The controller has given its seeAll to useResumeWhileShown, so this call alone adds the second
  // reset, with no load in between.
  comeBack()
  expect(seen).toHaveBeenCalledTimes(2)
  scope.stop()
})

test('a form that a link has opened over the page leaves the news of the others to whoever closes it', async () => {
  const seen = vi.spyOn(BadgeCacheService, 'resetBadgeFormConfirm').mockClear()
  // An open modal makes isInSight false, so neither the first load nor the one called below may
  // reset the badge. Taking it out again changes isModalDialogOpen, whose watcher calls seeAll.
  modals.push({} as OpenModal)
  const scope = effectScope()
  const { wrapper, lists } = scope.run(() => useTemplatePageController('t3'))!
  await vi.waitFor(() => expect(lists.isLoading.value).toBe(false))
  await lists.load(wrapper.value!, true)
  expect(seen).not.toHaveBeenCalled()
  modals.pop()
  await vi.waitFor(() => expect(seen).toHaveBeenCalledOnce())
  scope.stop()
})

test('a survey that its sender deletes before it was answered does not stand among the answered ones', async () => {
  await backend.cause('reset')
  await backend.signOutHere()
  await backend.signInHere('tom')
  await vi.waitUntil(() => FormCacheService.getCachedFormTemplateWrapper('t7'))
  const scope = effectScope()
  const { waiting, others, sendings } = scope.run(() => useTemplatePageController('t7'))!.lists
  await vi.waitFor(() => expect([waiting.value.length, sendings.value.length]).toEqual([1, 1]))
  const { status } = await backend.ask('/service/flow/v1/form/s7', {
    method: 'DELETE',
    token: await backend.signIn('lea'),
  })
  // Brings waiting from 1 to 0. The controller's watcher on that length then refreshes the lists,
  // since the shorter list alone doesn't tell a deleted form from an answered one.
  await FormCacheService.refreshFormAssignmentsAnew()
  expect([status, waiting.value.length]).toEqual([204, 0])
  await vi.waitFor(() => expect(others.value).toEqual([]))
  scope.stop()
})
