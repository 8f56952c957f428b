// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { afterEach, beforeEach, expect, it, test, vi } from 'vitest'
import { watch, type VNode } from 'vue'
import { formsOf } from '../../../backend/form/forms'
import { raiseBadge } from '../../../backend/notification/badges'
import { BadgeDataService } from '@/notification/badge/BadgeDataService'
import { createRecordStore } from '@/content/recordStore'
import * as badgeMerge from '@/notification/badge/badgeMerge'
import { totalsOf } from '@/notification/badge/badgeRules'
import { appEvents } from '@/shell/events'
import { t } from '@/shell/languages/texts'
import { subjects } from '@/shell/subjects'
import { zvStorage } from '@/shell/storage/zvStorage'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { popups } from '@/ui/modal/popups'
import { saveMerged } from '@/ui/modal/saveMerged'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { UserCacheService } from '@/user/data/UserCacheService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import type { AddUsersParameters } from '@/user/picker/records'
import type { FormInstance, FormItem } from './Form'
import { FormCacheService as forms } from './FormCacheService'
import { FormDataService } from './FormDataService'
import { wrapTemplate } from './formTemplates'
import { pastForms } from './pastForms'

/**
 * One backend serves the whole file. Its data is put back before each test, and the caches started
 * here live on from test to test, emptied by signing out.
 */
const backend = useBackend(() => {
  UserCacheService.start()
  forms.start()
})
/**
 * The spy just records: a call still reaches the backend unless a test replaces it for one time.
 */
const process = vi.spyOn(FormDataService, 'processForm')

/**
 * Signing in alone isn't enough: the tests read the cached lists without waiting, so these have to
 * be there first.
 */
const enter = async (name: string) => {
  await backend.signInHere(name)
  await vi.waitUntil(() => forms.getFormAssignmentsLoadingState() === 'form_assignments_loaded')
}
// The reset comes before the sign-in, so that Tom's lists are loaded from fresh data. Calls
// recorded by the last test are dropped too, since many tests count them from zero.
beforeEach(async () => {
  await backend.cause('reset')
  vi.clearAllMocks()
  popups.splice(0) // nobody reads what the last test was told
  await enter('tom')
})
afterEach(() => backend.signOutHere())

const ids = () => forms.getCachedFormTemplateWrappers().map(({ formTemplate }) => formTemplate.id)
const template = (id: string) => forms.getCachedFormTemplateWrapper(id)!
const assigned = () => forms.getFormAssignments().map(({ form }) => form.id)
/**
 * The template must be in the cache already, as the draft is made from it. What comes back is the
 * form from the server's answer, with the id that the next steps need.
 */
const newForm = async (templateId: string) =>
  (await forms.createForm(forms.generateFormWrapperInstance(templateId)!.form)).form
/**
 * Gives the form's own item and not a copy: a test that sets its value changes the form that it
 * sends afterwards.
 */
const itemOf = (form: FormInstance, id: string) => form.items.find((item) => item.id === id)!

it('has the templates in their order and what waits for the user, and again after a restart', () => {
  expect(ids()).toEqual(['t6', 't7', 't8', 't1', 't2', 't3', 't4', 't5'])
  expect(assigned()).toEqual(['f11', 'f7u4', 'f6u4'])
  expect([template('t1').assignedForms, template('t8').assignedForms]).toEqual([1, 0])
  expect(subjects.form!.templateOf('t7')).toEqual({ name: 'Canteen', type: 'survey' })

  // The way through JSON leaves what can be written down and cuts every tie to the objects in
  // memory, as a restart does.
  zvStorage.p.formTemplateMetaData = JSON.parse(JSON.stringify(zvStorage.p.formTemplateMetaData))
  // A second store with the same key knows nothing but what is in storage. The first value tells
  // whether it took the stored list over.
  const afterRestart = () => {
    const store = createRecordStore({
      key: 'formTemplateMetaData',
      wrap: wrapTemplate,
      recordOf: ({ formTemplate }) => formTemplate,
    })
    return [store.restore(), store.list().map(({ formTemplate }) => formTemplate.id)]
  }
  expect(afterRestart()).toEqual([true, ids()])
  // A list kept for another user must not be restored: the store reports false and stays empty.
  Object.assign(zvStorage.p.formTemplateMetaData as object, { userId: 'somebody else' })
  expect(afterRestart()).toEqual([false, []])
})

it('counts a form that waits for somebody who does not see its template, and whose link leads to no page of that', async () => {
  // The backend's records are changed directly, past its interface, so the caches learn of it by
  // the refreshes that follow.
  formsOf(backend.tenant()).templates.get('t7')!.selectRestriction = { userIds: ['u1'], userGroupIds: [] }
  await forms.refreshFormTemplates()
  await forms.refreshFormAssignmentsAnew()
  // The numbers for groups are fixed at zero, so that the total moves with the badges of forms
  // alone.
  const count = async () => {
    badgeMerge.merge(await BadgeDataService.loadBadgesForUser())
    return totalsOf({
      groups: { newBadgeCountGroups: 0, newBadgeCountRapidGroups: 0 },
      forms: subjects.form!.badges.getBadgeCountSum(),
    }).allBadgeCount
  }
  // The count is compared with the one before, because badges may be there from the start: one
  // more piece of news has to make exactly one more.
  const before = await count()
  const news = { topType: 'form', topId: 't7', key: 'templateFormAssignment', id: 'f7u4', by: 'u1' } as const
  raiseBadge(backend.tenant(), ['u4'], news)
  expect(await count()).toBe(before + 1)
  // The mark on the waiting form is looked at after this event, which tells that the merged badges
  // are there.
  appEvents.send('badges:loaded')
  expect(forms.getFormAssignments().find(({ form }) => form.id === 'f7u4')).toMatchObject({
    formWasReportedAsNew: true,
  })
  // `f7u4` belongs to the template that was hidden above, `f11` to one that is still shown.
  const isListed = async (formId: string) => (await subjects.form!.loadForm(formId)).isListed
  expect([await isListed('f7u4'), await isListed('f11')]).toEqual([false, true])
})

it('names the template of a form that waits for the user, who may not see the template itself, also afterwards', async () => {
  const onlyMara = { userIds: ['u1'], userGroupIds: [] }
  // Both templates are hidden, but a form of `t7` waits for the user and one of `t3` doesn't. That
  // is why the first can still be named and the second can't.
  for (const id of ['t3', 't7']) {
    const template = formsOf(backend.tenant()).templates.get(id)!
    template.selectRestriction = onlyMara
    template.config = { ...template.config, activeInPublicArea: false }
  }
  await forms.refreshFormTemplates()
  expect(ids()).not.toContain('t7')
  expect(subjects.form!.templateOf('t7')).toEqual({ name: 'Canteen', type: 'survey' })
  expect(subjects.form!.templateOf('t3')).toBeUndefined()

  const stored = formsOf(backend.tenant()).forms
  const answered = { ...stored.get('f7u4')!, flowState: 'CONFIRM' as const }
  stored.set('f7u4', answered)
  // The copy differs in id and title. "Car park" instead of "Canteen" below proves that the name
  // comes from the very form that was asked for, not from another one of the same template.
  stored.set('next', { ...answered, id: 'next', title: { en: 'Car park' } })
  // The form is completed now and drops out of the waiting ones, and with it goes the source of
  // the template's name.
  await forms.refreshFormAssignments()
  const nameOf = (templateId: string, formId: string) => subjects.form!.templateOf(templateId, formId)?.name
  expect(nameOf('t7', 'f7u4')).toBeUndefined()
  // One of the three forms doesn't exist. It must stay without a name and not spoil the loading of
  // the others.
  await pastForms.load([
    { templateId: 't7', formId: 'f7u4' },
    { templateId: 't7', formId: 'next' },
    { templateId: 't3', formId: 'gone' },
  ])
  expect([nameOf('t7', 'f7u4'), nameOf('t7', 'next'), nameOf('t3', 'gone')]).toEqual(['Canteen', 'Car park', undefined])
})

it('the next user finds nothing of the last, also when an answer comes late', async () => {
  // The order matters: the request has to reach the server while Tom is signed in, and its answer
  // is let go when Lea's own lists are there. Otherwise her loading would cover up a late list of
  // his.
  const list = await backend.hold('GET /service/flow/v1/form/assignment')
  const late = forms.refreshFormAssignments()
  await list.asked()
  await backend.signOutHere()
  expect([ids(), assigned()]).toEqual([[], []])
  await enter('lea')
  await list.release()
  await late
  // Lea has no waiting forms, so a single entry here would be one of Tom's.
  expect([assigned(), ids().length]).toEqual([[], 8])
})

it('leaves out kinds that the organisation does not use, but nothing before its record is there', async () => {
  const properties = vi.spyOn(TenantConfigurationService, 'getTenantProperties')
  // With surveys alone switched on, the two surveys are left of eight templates. The empty record
  // further down counts as not loaded yet, so nothing is left out.
  properties.mockReturnValue({ tenantKey: 'tellimora', surveyEnabled: true })
  await forms.refreshFormTemplates() // the mock isn't live
  expect(ids()).toEqual(['t7', 't8'])
  properties.mockReturnValue({})
  await forms.refreshFormTemplates()
  expect(ids()).toHaveLength(8)
})

it('a favourite shows at once, and goes back when the server refuses', async () => {
  // Not awaited on purpose: the next line looks at the star before the server has answered.
  const marked = forms.markFormTemplateAsFavorite(template('t1'))
  expect(template('t1').formTemplate.favorite).toBe(true)
  await marked
  // Loading the list again shows that the server has stored the star, and not just the cache.
  await forms.refreshFormTemplates()
  expect(template('t1').formTemplate.favorite).toBe(true)
  await backend.cause('fail', { status: 400, match: '/favorite' })
  // The refusal doesn't reject the call. The star has to stand as it did before.
  await forms.markFormTemplateAsFavorite(template('t1'))
  expect(template('t1').formTemplate.favorite).toBe(true)
})

it('a star stays on when a list arrives that was asked for before it', async () => {
  // The list is asked for before the star is set and arrives after it, so it still says that the
  // template is no favourite.
  const answer = await backend.hold('GET /service/flow/v1/template')
  const late = forms.refreshFormTemplates()
  await answer.asked()
  await forms.markFormTemplateAsFavorite(template('t2'))
  const seen: boolean[] = []
  // The watcher runs synchronously, since a batched one would miss a star that goes off and on
  // again within one tick. It starts after the marking, so the change to true isn't among what it
  // has seen.
  const stop = watch(
    () => template('t2').formTemplate.favorite,
    (isOn) => seen.push(isOn),
    { flush: 'sync' },
  )
  await answer.release()
  await late
  stop()
  expect([template('t2').formTemplate.favorite, seen]).toEqual([true, []])
})

/**
 * Stands in for the dialog that offers the recipient lists, and answers at once; null means that
 * it was left. It is assigned and not spied on, so it stays until another test sets its own.
 */
const choose = (value: unknown) => (ZvModalService.showChooseElement = vi.fn<() => Promise<unknown>>(async () => value))
/**
 * Answers the picker with these users and, in addition, the group `ug1`, whose members count among
 * the recipients. Questions before sending are answered with yes until a test says otherwise.
 */
function pick(userIds: string[]) {
  const users = userIds.map((userId) => ({ userId }))
  const dialog = vi.fn<(shown?: AddUsersParameters) => Promise<never>>(
    async () => ({ users, userGroups: [{ id: 'ug1' }] }) as never,
  )
  ZvModalService.showAddUsersAndUserGroupsFromRight = dialog
  vi.spyOn(ZvPopupService, 'confirm').mockResolvedValue(true) // many are asked about
  return dialog
}

// A single list is taken without asking; the dialog opens where there are several. A form that
// goes by e-mail has no stage to wait in, so it is accepted and completed in one step.
test.each([
  ['to the only list', 't4', { actionType: 'FORWARD', recipientIds: ['t4desk'], preview: false }],
  ['to the list chosen', 't1', { actionType: 'FORWARD', recipientIds: ['t1office'], preview: false }],
  ['by e-mail', 't3', { actionType: 'ACCEPT', recipientIds: ['t3mail'], preview: false }],
])('sends a form %s', async (_case, templateId, action) => {
  const dialog = choose('t1office')
  const form = await newForm(templateId)
  const sent = await forms.doNextStepForForm(form)
  expect(sent!.flowState).toBe(templateId === 't3' ? 'CONFIRM' : 'L1')
  // The state goes along as the user has seen it, INIT for a draft, so that the server can refuse
  // a step for a form that has moved on.
  expect(process).toHaveBeenCalledExactlyOnceWith({ formId: form.id, flowState: 'INIT', ...action }, false)
  expect(dialog).toHaveBeenCalledTimes(templateId === 't1' ? 1 : 0)
})

it('sends a survey to the people picked, or first to its author alone', async () => {
  // Tom was signed in before the test, so he has to leave before somebody else can enter.
  await backend.signOutHere()
  await enter('lea')
  pick(['u4', 'u5'])
  const form = await newForm('t7')
  // The picker gives whole records, the sending takes their ids.
  const restriction = { userIds: ['u4', 'u5'], userGroupIds: ['ug1'] }
  await forms.doNextStepForForm(form)
  const sent = { formId: form.id, actionType: 'FORWARD', restriction, preview: false }
  expect(process.mock.lastCall![0]).toMatchObject(sent)
  const [sending] = await forms.loadFormTemplateMultipleIds('t7')
  expect(sending!.statistic).toMatchObject({ allCount: 5, unopenedCount: 5, confirmedCount: 0 })
  // The sender's profile isn't there at once with the list but is filled in later, hence the
  // waiting.
  await vi.waitFor(() => expect(sending!.sentBySmallProfile!.userDisplayName).toMatch('Lea'))

  // The preview comes back to Lea herself, who had no waiting form before.
  expect((await forms.doNextStepForForm(await newForm('t7'), true))!.preview).toBe(true)
  await vi.waitFor(() => expect(assigned()).toHaveLength(1))
})

// The group adds people: with `u3`, `u4`, `u5` there are four, with `u4`, `u5`, `u10` five. So it
// brings `u3` and one more. Five is enough for an anonymous survey and four gets the warning,
// while a survey with names may go to four.
test.each([
  ['an anonymous survey to five people besides its sender', 't8', 'picked', ['u3', 'u4', 'u5', 'u10'], 5],
  ['an anonymous survey to four', 't8', 'picked', ['u3', 'u4', 'u5'], 'few'],
  ['an anonymous survey to four and somebody who is only invited', 't8', 'picked', ['u4', 'u5', 'u9'], 'few'],
  ['an anonymous survey to five', 't8', 'listed', ['u4', 'u5', 'u10'], 5],
  ['an anonymous survey to four', 't8', 'listed', ['u3', 'u4', 'u5'], 'few'],
  ['a survey to four', 't7', 'listed', ['u3', 'u4', 'u5'], 4],
])(
  '%s (%s, %s) is sent after a question, which says how many they are or warns of so few',
  async (_, templateId, way, ids, told) => {
    await backend.signOutHere()
    await enter('lea')
    pick(ids)
    const { templates } = formsOf(backend.tenant())
    // Does nothing for "picked", where the recipients come from the dialog. A template with a list
    // of its own needs no picker.
    const list = (userIds: string[]) => {
      const L1 = [{ id: 'team', title: {}, restriction: { userIds, userGroupIds: ['ug1'] } }]
      if (way === 'listed') templates.set(templateId, { ...templates.get(templateId)!, recipients: { L1 } })
    }
    // The form is made while the list still holds `u1` beside the group. The right number can thus
    // come only from the template as it is at the time of sending, not from the form's copy.
    list(['u1'])
    await forms.refreshFormTemplates()
    const form = await newForm(templateId)
    list(ids) // while it is written
    const question = vi.spyOn(ZvPopupService, 'confirm').mockResolvedValue(false)
    expect(await forms.doNextStepForForm(form)).toBeUndefined()
    const [title, body] = question.mock.lastCall!
    // The usual question has a function that renders its body, and the number stands in the first
    // node. The warning has none, which makes this false.
    const first = typeof body === 'function' && (body() as VNode[])[0]!.children
    const asked = 'form-view-questions.popup'
    expect([title, first]).toEqual(
      told === 'few'
        ? [t(`${asked}.title.few_recipients`), false]
        : [t(`${asked}.title.send_survey`), t(`${asked}.body.send`, { count: told })],
    )
    // The same form can be sent after a no, so the refusal has left it a draft.
    question.mockResolvedValue(true)
    expect((await forms.doNextStepForForm(form))!.flowState).toBe('L1')
  },
)

it('nobody is asked whether to send a campaign when their session has ended', async () => {
  await backend.signOutHere()
  await enter('lea')
  pick(['u4'])
  const form = await newForm('t6')
  // `pick` has put a spy on the same method, and this gives that one back with its count at zero;
  // it would still say yes.
  const question = vi.spyOn(ZvPopupService, 'confirm').mockClear()
  // Fails while the recipients are looked up, before there is a number to ask about. The error has
  // to reach the caller as it is.
  vi.spyOn(UserCacheService, 'loadAllowed').mockRejectedValueOnce({ status: 401 })
  await expect(forms.doNextStepForForm(form)).rejects.toEqual({ status: 401 })
  expect(question).not.toHaveBeenCalled()
})

it('a dialog that is left sends nothing, and without addresses there is none', async () => {
  choose(null)
  const form = await newForm('t1')
  expect(await forms.doNextStepForForm(form)).toBeUndefined()
  const told = vi.spyOn(NotificationFactory, 'unexpectedError')
  const picker = pick(['u5'])
  // Without recipients for the e-mail the step fails and names the form. The user is told once, no
  // picker opens, and nothing is sent, neither here nor by the dialog that was left above.
  await expect(forms.doNextStepForForm({ ...form, flowType: 'LEVEL_ZERO', recipients: null })).rejects.toThrow(form.id)
  expect([told.mock.calls.length, picker.mock.calls.length, process.mock.calls.length]).toEqual([1, 0, 0])
})

it('tells which form was sent already, and no other failure', async () => {
  const heard: unknown[] = []
  const stop = appEvents.on('form_probably_already_sent', (form) => heard.push(form))
  const told = vi.spyOn(NotificationFactory, 'unexpectedError')
  // Loaded before somebody else acts, so this copy keeps the old state while the server's form
  // moves on.
  const { form } = await forms.loadForm('f11')
  await backend.cause('act', {
    userId: 'u1',
    action: 'call',
    method: 'PUT',
    path: 'flow/v1/form/action',
    body: { formId: 'f11', actionType: 'ACCEPT' },
  })
  expect(await forms.doNextStepForForm(form)).toBeUndefined()
  // The sending isn't even tried, and the event takes the place of an error message.
  expect([heard, told.mock.calls, process.mock.calls]).toEqual([[{ formId: 'f11' }], [], []])
  await vi.waitFor(() => expect(assigned()).not.toContain('f11'))

  vi.spyOn(ZvPopupService, 'confirm').mockResolvedValueOnce(true)
  // Here the user wanted to reject what another person has accepted. The outcome isn't theirs, so
  // the event says `isOverruled` and the call fails, unlike above, where both wanted the same.
  await expect(forms.rejectForm(form)).rejects.toThrow('409')
  expect([heard.slice(1), told.mock.calls]).toEqual([[{ formId: 'f11', isOverruled: true }], []])
  stop()
})

test.each(['t1', 't7'])('a form of %s that was sent counts as sent, though the answer got lost', async (templateId) => {
  await backend.signOutHere()
  await enter('lea')
  // Both dialogs are prepared, since `t1` asks for a list and `t7` for people.
  choose('t1office')
  pick(['u3', 'u4'])
  const told = vi.spyOn(NotificationFactory, 'unexpectedError')
  // The call inside goes to the same spy, but the replacement is used up by then, so the real
  // sending runs. The form arrives, and after that the answer is lost.
  process.mockImplementationOnce(async (action) => {
    await FormDataService.processForm(action)
    throw Object.assign(new Error('lost'), { status: 0 })
  })
  expect((await forms.doNextStepForForm(await newForm(templateId)))!.flowState).toBe('L1')
  expect(told).not.toHaveBeenCalled()

  // For the caller this failure looks like the one before, with status 0. The difference lies in
  // the form on the server, which is still a draft, so the error is told and passed on.
  process.mockRejectedValueOnce({ status: 0 }) // it never left
  await expect(forms.doNextStepForForm(await newForm(templateId))).rejects.toEqual({ status: 0 })
  expect(told).toHaveBeenCalledOnce()
})

it("the people picked for a survey are there again when it couldn't be sent", async () => {
  await backend.signOutHere()
  await enter('lea')
  const dialog = pick(['u3', 'u4'])
  const [form, other] = [await newForm('t7'), await newForm('t7')]
  // Saving the form fails here, after the people were picked and before the step is sent.
  await backend.cause('fail', { status: 503, match: `PUT /service/flow/v1/form/${form.id}` })
  expect(await forms.doNextStepForForm(form)).toBeUndefined()
  await forms.doNextStepForForm(form)
  await forms.doNextStepForForm(other)
  const users = [{ userId: 'u3' }, { userId: 'u4' }]
  // The first picker starts empty, the second shows what was picked for the form that failed. The
  // third belongs to the other form, which must not inherit these people although its template is
  // the same.
  expect(dialog.mock.calls.map(([shown]) => [shown?.pickedUsers, shown?.pickedUserGroups])).toEqual([
    [undefined, undefined],
    [users, [{ id: 'ug1' }]],
    [undefined, undefined],
  ])
})

it('a rejected form keeps what its recipient has written last', async () => {
  const { forms: stored } = formsOf(backend.tenant())
  const request = stored.get('f11')!
  // The questions become writable in the first stage, as otherwise the recipient couldn't answer
  // one.
  stored.set('f11', { ...request, items: request.items.map((item) => ({ ...item, writable: ['L1'] })) })
  const form = await FormDataService.loadForm('f11')
  // The text is set on the loaded copy and not saved by the test. It can reach the server only if
  // the rejection saves the form as well.
  form.items.at(-1)!.value = 'Not during the stocktaking'
  vi.spyOn(ZvPopupService, 'confirm').mockResolvedValueOnce(true)
  await forms.rejectForm(form)
  const { flowState, items } = stored.get('f11')!
  expect([flowState, items.at(-1)!.value]).toEqual(['CANCEL', 'Not during the stocktaking'])
})

it('tells whoever has left the people of a form that it is no longer theirs', async () => {
  // The form has to be loaded first: after the change below Tom is no longer among its recipients.
  const { form } = await forms.loadForm('f11')
  const { forms: stored } = formsOf(backend.tenant())
  stored.set('f11', { ...stored.get('f11')!, receivers: { L1: { userIds: ['u1'], userGroupIds: [] } } })
  const told = vi.spyOn(ZvPopupService, 'alert')
  const failed = vi.spyOn(NotificationFactory, 'unexpectedError')
  expect(await forms.doNextStepForForm(form)).toBeUndefined()
  const reason = [t('common.popup.title.not_possible_anymore'), t('common.popup.body.not_possible_anymore')]
  // An alert with the reason stands in place of the general error, and the form leaves the list of
  // those that wait.
  expect([told.mock.calls, failed.mock.calls]).toEqual([[reason], []])
  expect(assigned()).not.toContain('f11')
})

it('tells that a form was withdrawn while somebody filled it in, and keeps the draft', async () => {
  choose('t1office')
  const form = await newForm('t1')
  const told = vi.spyOn(ZvPopupService, 'alert')
  // Withdrawn after the draft was made, so it is the sending that the server refuses with 400.
  formsOf(backend.tenant()).templates.get('t1')!.published = false
  await expect(forms.doNextStepForForm(form)).rejects.toThrow('400')
  expect(told.mock.calls).toEqual([
    [t('common.popup.title.not_possible_anymore'), t('common.popup.body.not_possible_anymore')],
  ])
  expect((await forms.loadForm(form.id)).form.flowState).toBe('INIT')

  formsOf(backend.tenant()).templates.get('t2')!.published = false
  // The cache still has the template, which is why a form can be made of it at all. The server
  // refuses to create it; the text is another one, as there is no draft yet, and the template
  // leaves the cache.
  await expect(newForm('t2')).rejects.toThrow('400')
  expect(told).toHaveBeenLastCalledWith(
    t('navigation.notification.error.title.no_access_to_this_entry'),
    t('navigation.notification.error.body.no_access_to_this_entry'),
  )
  expect(forms.getCachedFormTemplateWrapper('t2')).toBeUndefined()
})

it('tells that nobody would get a form whose recipients have all left, and keeps the draft', async () => {
  const form = await newForm('t2')
  const template = formsOf(backend.tenant()).templates.get('t2')!
  const [list] = template.recipients!.L1!
  // The list stays and has nobody in it, which is another case than a template without lists,
  // where the sender picks people.
  template.recipients = { L1: [{ ...list!, restriction: { userIds: [], userGroupIds: [] } }] }
  const told = vi.spyOn(NotificationFactory, 'error')
  await expect(forms.doNextStepForForm(form)).rejects.toThrow('400')
  // The title is the second argument of the message, the text the first.
  expect(told.mock.calls.map(([, title]) => title)).toEqual([t('form-view-questions.popup.title.no_recipients')])
  expect((await forms.loadForm(form.id)).form.flowState).toBe('INIT')
})

it('tells visitors, too, and nothing of saved answers: nobody brings these back to them', async () => {
  const template = formsOf(backend.tenant()).templates.get('t4')!
  const [list] = template.recipients!.L1!
  template.recipients = { L1: [{ ...list!, restriction: { userIds: [], userGroupIds: [] } }] }
  await backend.signOutHere()
  // Signing out has emptied the cache, so the template must be found again before a form can be
  // made of it.
  await forms.findFormTemplateWrapper('t4')
  const { form } = await forms.createForm(forms.generateFormWrapperInstance('t4')!.form, true)
  const told = vi.spyOn(NotificationFactory, 'error')
  await expect(forms.doNextStepForForm(form, false, true)).rejects.toThrow('400')
  // The text is the one for visitors, while the title is the same as for users.
  expect(told).toHaveBeenCalledWith(
    t('form-view-questions.popup.body.no_recipients.visitor'),
    t('form-view-questions.popup.title.no_recipients'),
  )
})

it('a visitor finds the template of a public form and sends it', async () => {
  await backend.signOutHere()
  // `t1` isn't open to visitors and is answered with nothing instead of an error.
  expect(await forms.findFormTemplateWrapper('t1')).toBeUndefined()
  expect((await forms.findFormTemplateWrapper('t4'))!.formDisplayName).toBe('Feedback')
  const { form } = await forms.createForm(forms.generateFormWrapperInstance('t4')!.form, true)
  itemOf(form, 't4text').value = 'Nice'
  expect((await forms.doNextStepForForm(form, false, true))!.flowState).toBe('L1')
  // Mara is among the recipients, so her list shows what has arrived: the answer, and a sender
  // marked as anonymous because nobody was signed in.
  await enter('mara')
  const sent = forms.getFormAssignments().find((wrapper) => wrapper.form.id === form.id)!
  expect([itemOf(sent.form, 't4text').value, sent.formStartAnonymous]).toEqual(['Nice', true])
})

it('keeps the places of unanswered rows', async () => {
  const form = await newForm('t3')
  const answer = (rowId: string) => ({ rowId, columnId: 't3gridc1' })
  // The place in the list says which row is meant. Of three rows the middle one has no answer and
  // has to become null; if it were dropped, the answer to the third row would move to the second.
  // The cast lets undefined through, which the type doesn't know.
  itemOf(form, 't3grid').valuesAsString = [
    JSON.stringify(answer('t3gridr1')),
    undefined,
    JSON.stringify(answer('t3gridr3')),
  ] as string[]
  const { form: saved } = await forms.updateForm(form)
  expect(itemOf(saved, 't3grid').values).toEqual([answer('t3gridr1'), null, answer('t3gridr3')])
})

it('of several drafts the fullest stays; a failed search makes none', async () => {
  const [empty, full] = [await newForm('t2'), await newForm('t2')]
  // Zero on a scale is an answer like any other and must count when drafts are compared.
  const fill = (item: FormItem) => ({
    ...item,
    ...(item.type === 'TEXT' && { value: 'x' }),
    ...(item.type === 'SCALE' && { value: 0 }),
  })
  await forms.updateForm({ ...full, items: full.items.map(fill) })
  // The newest draft is empty, so the test fails if the last one wins instead of the fullest.
  const last = await newForm('t2')
  expect((await forms.loadMyInitForm('t2'))!.form.id).toBe(full.id)
  // Finding the draft to go on with also deletes the others on the server.
  for (const { id } of [empty, last]) await expect(forms.loadForm(id)).rejects.toMatchObject({ status: 404 })
  await backend.cause('fail', { status: 500, match: 'state/init' })
  // The failure must come through. Taken for "no draft", as with `t4` below, it would lead to
  // another one beside the draft that exists.
  await expect(forms.loadMyInitForm('t2')).rejects.toMatchObject({ status: 500 })
  expect(await forms.loadMyInitForm('t4')).toBeUndefined()
})

it('tells who sent, processed and ended a form', async () => {
  const { form } = await forms.loadForm('f21')
  const wrapper = forms.initForm(form, true)
  // Fills the wrapper that it is given; the names below are read from the same object.
  await forms.initHistoryUsers(wrapper, true)
  const names = [wrapper.formStartUserWrapper, wrapper.formL1UserWrapper, wrapper.formDoneUserWrapper]
  expect(names.map((user) => user!.user.firstname)).toEqual(['Tom', 'Jonas', 'Mara'])
  expect(wrapper.formCancelAt).toBeUndefined()
  expect(forms.getStateMessage('CONFIRM', form)).toBe('The form is now completed')
  // A form by e-mail is completed as soon as it is sent, so its closing message is the one of the
  // first stage: "Thanks" instead of the app's own text.
  const byMail = {
    ...form,
    flowType: 'LEVEL_ZERO' as const,
    stateMessages: { ...form.stateMessages, L1: { en: 'Thanks' } },
  }
  expect(forms.getStateMessage('CONFIRM', byMail)).toBe('Thanks')
})

it('opening a survey tells its sender a moment later that it was read', async () => {
  ZvModalService.showFormInstanceAnswerInput = vi.fn<() => Promise<null>>(async () => null)
  const read = vi.spyOn(FormDataService, 'markFormAsRead')
  await forms.showForm('f7u4')
  // The reading is reported with a delay, so the wait is given three seconds.
  await vi.waitFor(() => expect(read).toHaveBeenCalledWith('f7u4'), { timeout: 3000 })
  const alert = vi.spyOn(ZvPopupService, 'alert').mockReturnValue(Promise.resolve(true) as never)
  // A form that doesn't exist leads to one alert, and the call doesn't fail.
  await forms.showForm('gone')
  expect(alert).toHaveBeenCalledOnce()
})

it('new templates stand behind those of their kind, and the others move up when one goes', async () => {
  await backend.signOutHere()
  await enter('mara')
  const draft = forms.getDefaultConfigForNewTemplate('campaign')
  const created = await forms.createFormTemplate({ ...draft, published: true, title: { en: 'New' } })
  // The new campaign comes right behind `t6`, the campaign that was there, and before the first
  // survey.
  expect(ids().slice(0, 3)).toEqual(['t6', created.id, 't7'])
  // The id decides what is deleted, so `t6` goes and the new template stays.
  await forms.deleteFormTemplate({ ...created, id: 't6' })
  const all = await forms.loadFormTemplatesForAdminRealm()
  // The positions run on from 1 without a gap where the deleted template stood.
  expect(all.map(({ position }) => position)).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9])
})

it('two administrators write one survey: questions, choices and their order stay as both have left them', async () => {
  await backend.signOutHere()
  await enter('mara')
  // Takes a template with a question that has choices and with more than two questions, so that
  // moving one can be noticed.
  const template = (await forms.loadFormTemplatesForAdminRealm()).find(
    ({ items }) => items.some((it) => it.choices?.length) && items.length > 2,
  )!
  // Each side works on a deep copy, because the merge needs the untouched template as the state
  // from which both began. The indexes are renewed after the edit, since they have to follow the
  // new order.
  const version = (edit: (items: FormItem[]) => void) => {
    const copy = structuredClone(template)
    edit(copy.items)
    copy.items.forEach((item, index) => (item.index = index))
    return copy
  }
  const at = template.items.findIndex(({ choices }) => choices?.length)
  // Both sides give their new choice the number 1, as two editors do that know nothing of each
  // other. The two must still not be taken for one.
  const choice = (en: string) => ({ notPersistedClientId: 1, index: 9, title: { en } })
  // The choice is added before the last question moves to the front: afterwards `at` would point
  // to another question.
  const theirs = version((items) => {
    items[at]!.choices!.push(choice('Theirs'))
    items.unshift(items.pop()!)
  })
  const path = `flow/v1/template/${template.id}`
  // Saved as `u1` past the caches, so the server is ahead of the template from which the own edit
  // began.
  await backend.cause('act', { userId: 'u1', action: 'call', method: 'PUT', path, body: theirs })
  const mine = version((items) => {
    items[at]!.choices!.unshift(choice('Mine'))
    items[at]!.title.en = 'Corrected'
  })
  const load = () => forms.loadNewestFormTemplate(template)
  const save = () => saveMerged({ before: template, edited: mine, load, send: forms.updateFormTemplate })
  await save()
  // The server has the own changes already. Merging them again must not add "Mine" a second time
  // or undo the order.
  await save() // the first answer was lost on the way
  const saved = (await forms.loadFormTemplatesForAdminRealm()).find(({ id }) => id === template.id)!
  expect(saved.items.map(({ id }) => id)).toEqual(theirs.items.map(({ id }) => id))
  const question = saved.items.find(({ id }) => id === template.items[at]!.id)!
  // The order of the questions is theirs, the title is mine, and the choices hold both additions:
  // mine in front, theirs at the end, the old ones between them.
  expect([question.title.en, question.choices!.map(({ title }) => title.en)]).toEqual([
    'Corrected',
    ['Mine', ...template.items[at]!.choices!.map(({ title }) => title.en), 'Theirs'],
  ])
})

it('a sending tells how far its recipients have come by now', async () => {
  await backend.signOutHere()
  await enter('mara')
  const sending = (await forms.loadFormTemplateMultipleIds('t7')).at(-1)!
  // Taken out before the refresh, which changes the sending in place and would otherwise change
  // the number to compare with.
  const { unopenedCount } = sending.statistic!
  const path = 'flow/v1/form/f7u4/read'
  await backend.cause('act', { userId: 'u4', action: 'call', method: 'PUT', path, body: { userId: 'u4' } })
  await forms.refreshStatistic(sending)
  expect(sending.statistic!.unopenedCount).toBe(unopenedCount - 1)
  // The counts and the lists of people have to agree: whoever has opened the form is gone from
  // both.
  expect(sending.multipleIdValue.statistic!.unread).toHaveLength(unopenedCount - 1)
})
