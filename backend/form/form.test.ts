// @vitest-environment node
import { afterAll, beforeAll, expect, it, onTestFinished, test } from 'vitest'
import type { FormAction, FormExportData, FormInstance, FormTemplate, MultipleIdValue } from '@/form/data/Form'
import { changeFile, fileOf } from '../document/files'
import { userIdsOf } from '../frame/rights'
import { issueToken } from '../frame/tokens'
import { onlyDayOf } from '../frame/wallClock'
import { raiseGroupBadge } from '../notification/badges'
import { startTestServer } from '../testClient'
import { formsOf } from './forms'
import { templateFor } from './templates'

/**
 * One server serves all tests, and its data lives on from one to the next. A test that changes a
 * user, template or form which others use has to put it back, or work on a copy of its own.
 */
let server: Awaited<ReturnType<typeof startTestServer>>
beforeAll(async () => {
  server = await startTestServer({ testSwitches: true })
})
afterAll(() => server.stop())

/**
 * Asks the server as a given user, whose token is issued directly without a login. An empty user
 * id sends no token, which is how the tests act as a visitor. The data is cast and not checked, so
 * after a refusal it doesn't have the type it claims.
 */
const call = async <T>(userId: string, path: string, method?: string, body?: unknown) => {
  const tenant = server.tenant()
  const token = userId ? issueToken(tenant, tenant.users.get(userId)!) : undefined
  const { status, data } = await server.ask(`/service/${path}`, { method, body, token })
  return { status, data: data as T }
}
/**
 * Most flow calls answer with a form, hence the default type; others name theirs.
 */
const flow = <T = FormInstance>(userId: string, path: string, method?: string, body?: unknown) =>
  call<T>(userId, `flow/v1/${path}`, method, body)

/**
 * Gives the new form without looking at the status. If the start was refused, the result has no
 * usable id, and the failure shows only in a later call.
 */
const start = async (userId: string, templateId: string, items: object[] = []) =>
  (await flow(userId, 'form', 'POST', { templateId, items })).data
/**
 * Reads nothing but the id from the form, so a test can go on using the object it got at the start
 * after the form has moved to another state.
 */
const step = (userId: string, form: { id: string }, action: Omit<FormAction, 'formId' | 'flowState'>) =>
  flow(userId, 'form/action', 'PUT', { formId: form.id, ...action })
const waiting = async (userId: string) =>
  (await flow<FormInstance[]>(userId, 'form/assignment')).data.map(({ id }) => id)
/**
 * A template without news gives an empty object. Tests therefore use the exclamation mark on a key
 * just where they expect that kind of news to have existed.
 */
const badges = async (userId: string, templateId: string) =>
  (
    await call<{ formBadges: Record<string, Record<string, { values: { id: string }[] }>> }>(
      userId,
      `badge/v1/user/${userId}`,
    )
  ).data.formBadges[templateId] ?? {}

it('a form goes from its author over two stages to its end, and each sees what concerns them', async () => {
  expect(await badges('u5', 't2')).toHaveProperty('lastModifiedDisplay') // else the first news there would pass unnoticed
  const draft = await start('u5', 't2', [{ id: 't2place', value: 'Quay 1' }])
  expect(draft).toMatchObject({ flowState: 'INIT', createdByMe: true, assignedToMe: false })
  // A draft is with its author until it is sent, so even the later recipient is refused.
  expect((await flow('u2', `form/${draft.id}`)).status).toBe(400)

  const sent = await step('u5', draft, { actionType: 'FORWARD', recipientIds: ['t2first'] })
  expect(sent.data).toMatchObject({ flowState: 'L1', histories: [{ from: 'INIT', to: 'L1', userId: 'u5' }] })
  expect(await waiting('u2')).toContain(draft.id)
  expect((await badges('u2', 't2')).templateFormAssignment!.values).toMatchObject([{ id: draft.id }])

  // Only what the stage may write is taken.
  const items = [
    { id: 't2cost', value: '10' },
    { id: 't2place', value: 'elsewhere' },
  ]
  // The call succeeds although t2place isn't writable in this stage: the item is passed over
  // without an error. Quay 1 stays, and of the two sent values only the cost arrives, as the last
  // of five items.
  const { data: saved } = await flow('u2', `form/${draft.id}`, 'PUT', { items })
  expect(saved.items.map(({ value }) => value)).toEqual(['Quay 1', undefined, undefined, undefined, '10'])
  // The author took part in the form but it has moved on, which is a conflict; the next check
  // shows that somebody with no part in it gets 400 instead.
  expect((await flow('u5', `form/${draft.id}`, 'PUT', { items })).status).toBe(409)
  expect((await flow('u3', `form/${draft.id}`, 'PUT', { items })).status).toBe(400)

  // Moves the form from L1 to L2, and thereby from u2 to u1. Both lists are asked for afterwards,
  // because a form that reached u1 but also stayed with u2 would be just as wrong.
  await step('u2', draft, { actionType: 'FORWARD', recipientIds: ['t2second'] })
  expect([await waiting('u2'), await waiting('u1')]).toEqual([
    expect.not.arrayContaining([draft.id]),
    expect.arrayContaining([draft.id]),
  ])
  // The step takes the notice back through forgetAssignment. The key itself stays with an empty
  // list, so this compares with an empty array and not with undefined.
  expect((await badges('u2', 't2')).templateFormAssignment!.values).toEqual([])
  // In LEVEL_TWO nothing follows L2, so nextState lets ACCEPT end the form there; at L1 the same
  // action would be refused.
  expect((await step('u1', draft, { actionType: 'ACCEPT' })).data.flowState).toBe('CONFIRM')
  // The end of a form is told to whoever started it, not to the person who took the last step.
  expect((await badges('u5', 't2')).templateFormConfirm!.values).toMatchObject([{ id: draft.id }])
})

it('who has two successive stages of a form changes only the one that they name', async () => {
  const draft = await start('u2', 't2')
  const { forms } = formsOf(server.tenant())
  const both = { userIds: ['u1', 'u2'], userGroupIds: [] }
  // Puts the form straight into L2 with u2 in both stages. By the normal way u2 would have to
  // forward it to themselves first.
  forms.set(draft.id, { ...forms.get(draft.id)!, flowState: 'L2', receivers: { L1: both, L2: both } })
  const items = [{ id: 't2cost', value: '10' }]
  const save = (flowState: string) => flow('u2', `form/${draft.id}`, 'PUT', { flowState, items })
  const reject = (flowState: FormAction['flowState']) =>
    flow('u2', 'form/action', 'PUT', { formId: draft.id, flowState, actionType: 'ABORT' })
  // Whoever still has the old stage on their screen names L1 while the form is in L2. Both calls
  // must fail without changing the form, since the next check relies on it still being in L2.
  expect([(await save('L1')).status, (await reject('L1')).status]).toEqual([409, 409])
  // The order matters: saving comes first, because ABORT takes the form to CANCEL, where nothing
  // can be saved any more.
  expect([(await save('L2')).status, (await reject('L2')).status]).toEqual([200, 200])
})

it('whoever leaves the user group that has a form loses its notices as well', async () => {
  const { userGroups } = server.tenant()
  // The stored group is this very object, so emptying its member list further down changes the
  // group on the server at once.
  const team = { ...userGroups.get('ug1')!, id: 'ugTeam', additionalUserIds: ['u5'] }
  userGroups.set(team.id, team)
  const template = {
    ...formsOf(server.tenant()).templates.get('t4'),
    recipients: { L1: [{ id: 'team', title: {}, restriction: { userIds: [], userGroupIds: [team.id] } }] },
  }
  const { id } = (await flow<FormTemplate>('u1', 'template', 'POST', template)).data
  // Removes the template even when an expectation fails, so that it doesn't turn up in the lists
  // that later tests compare.
  onTestFinished(() => void formsOf(server.tenant()).templates.delete(id))
  const draft = await start('u3', id)
  expect((await step('u3', draft, { actionType: 'FORWARD', recipientIds: ['team'] })).status).toBe(200)
  // Looks in both places where a notice can show, the current badges and the history. The form's
  // id decides, since u5 has other news as well.
  const told = async () => {
    const history = await call<{ badges: { id: string }[] }>('u5', 'badge/v1/user/u5/history')
    const entries = [(await badges('u5', id)).templateFormAssignment?.values ?? [], history.data.badges]
    return entries.map((list) => list.some(({ id }) => id === draft.id))
  }
  expect(await told()).toEqual([true, true])
  // Changes the members without any call, so no code that runs on saving a group can clear the
  // notice. It has to be left out when the badges are read.
  team.additionalUserIds = []
  expect(await told()).toEqual([false, false])
})

it('of two recipients the second to finish hears that it is done', async () => {
  // Accepting takes f11 to CONFIRM, and from there nextState knows no step. The second recipient
  // therefore gets 409 for rejecting as well as for saving, which tells them that it is done and
  // not that they lack the right.
  expect((await step('u1', { id: 'f11' }, { actionType: 'ACCEPT' })).status).toBe(200)
  expect((await step('u4', { id: 'f11' }, { actionType: 'ABORT' })).status).toBe(409)
  expect((await flow('u4', 'form/f11', 'PUT', { items: [] })).status).toBe(409)
})

/**
 * Shared by several tests as the people a sender picks by hand: u2 alone, without a group.
 */
const people = { userIds: ['u2'], userGroupIds: [] }
const nightShift = { userIds: [], userGroupIds: ['ug3'] }
// Each case starts a form of the template as the given user and takes one step. A step that the
// state doesn't have fails with 409 before recipients are looked at; 400 means that the recipients
// are missing, not allowed or unreachable. The preview by e-mail fails because a preview goes to
// its author's user id, while a step to CONFIRM needs addresses.
test.each<[string, string, string, Omit<FormAction, 'formId' | 'flowState'>, number]>([
  ['a list of the template', 'u4', 't1', { actionType: 'FORWARD', recipientIds: ['t1office'] }, 200],
  ['people where there are lists', 'u4', 't1', { actionType: 'FORWARD', restriction: people }, 400],
  ['no recipients', 'u4', 't1', { actionType: 'FORWARD' }, 400],
  ['another step', 'u4', 't1', { actionType: 'ACCEPT', recipientIds: ['t1office'] }, 409],
  ['a rejected draft', 'u4', 't1', { actionType: 'ABORT' }, 409],
  ['people picked for a survey', 'u3', 't7', { actionType: 'FORWARD', restriction: people }, 200],
  ['a user group that is hidden from the sender', 'u3', 't7', { actionType: 'FORWARD', restriction: nightShift }, 400],
  ['nobody', 'u3', 't7', { actionType: 'FORWARD', restriction: { userIds: ['u7'], userGroupIds: [] } }, 400],
  ['by e-mail', 'u4', 't3', { actionType: 'ACCEPT', recipientIds: ['t3mail'] }, 200],
  ['a preview by e-mail', 'u4', 't3', { actionType: 'ACCEPT', preview: true }, 400],
])('sends a form to %s', async (_case, userId, templateId, action, status) => {
  expect((await step(userId, await start(userId, templateId), action)).status).toBe(status)
})

it('templates show to whom they are meant for, without the people on their lists', async () => {
  const { data } = await flow<FormTemplate[]>('u4', 'template')
  // Three values for each template: its id, whether the user may start it, and whether it is
  // closed to them at the moment.
  const rights = data.map((template) => [
    template.id,
    template.currentUserHasPermissionToStartProcess,
    template.disabledForUser,
  ])
  // Joining turns each inner list into text with commas, so the order of the templates is checked
  // along with their rights. t5 is the special one: u4 may start it, yet it is disabled for them.
  expect(rights.join(' ')).toBe(
    't6,false,false t7,false,false t8,false,false t1,true,false t2,true,false t3,true,false t4,true,false t5,true,true',
  )
  expect((await flow('u4', 'form', 'POST', { templateId: 't7' })).status).toBe(400)
  // Searches the whole answer as text, so that an address or a quoted user id is found wherever it
  // stands, not just in the recipient lists.
  expect(JSON.stringify(data)).not.toMatch(/@demo\.example|"u\d+"/)
  const { data: open } = await flow<FormTemplate[]>('', 'template/public')
  expect(open.map(({ id }) => id)).toEqual(['t3', 't4'])
  expect((await flow('u4', 'template/admin')).status).toBe(400)
  // A disabled template still lets u4 begin a draft; the refusal comes with sending it.
  expect((await step('u4', await start('u4', 't5'), { actionType: 'FORWARD', recipientIds: ['t5store'] })).status).toBe(
    400,
  )
})

it('a daily form can be sent on each day, however late it was the day before', async () => {
  const tenant = server.tenant()
  const { templates, forms } = formsOf(tenant)
  const template = templates.get('t2')!
  // The wait is 24 hours in seconds, which the check below has to treat as one calendar day. This
  // copy isn't stored but handed straight to templateFor.
  const daily = { ...template, config: { ...template.config, waitSecondsBeforeNextRunPerUser: 24 * 3600 } }
  const { id } = await start('u5', 't2')
  await step('u5', { id }, { actionType: 'FORWARD', recipientIds: ['t2first'] })
  const sent = forms.get(id)!
  // Rewrites the sent form as if u7 had sent it at the given moment, then asks whether the daily
  // template is closed to u7. Each call starts from the same stored form, so the two moments don't
  // mix.
  const mustWaitAfter = (moment: number) => {
    const histories = [{ ...sent.histories[0]!, createdAt: new Date(moment).toISOString() }]
    forms.set(id, { ...sent, startedBy: 'u7', histories })
    return templateFor(tenant, tenant.users.get('u7')!, daily).disabledForUser
  }
  const midnight = Date.parse(onlyDayOf(tenant, new Date().toISOString()))
  // Sent at midnight counts as today, so u7 must wait. Sent one minute earlier counts as
  // yesterday, so u7 may go on, though far less than 24 hours may have passed.
  expect([midnight, midnight - 60_000].map(mustWaitAfter)).toEqual([true, false])
})

it('administrators write templates; their parts get ids, and what forms take over from them versions', async () => {
  const { data: templates } = await flow<FormTemplate[]>('u1', 'template/admin')
  // The id is split off because the draft is posted as a new template; the server has to give it
  // one of its own.
  const { id, ...draft } = templates.find((template) => template.id === 't9')!
  // Neither the item nor its choice has an id here: an undefined property is dropped when the body
  // becomes JSON. The published flag is set so that others can start the template later on.
  const sent = {
    ...draft,
    published: true,
    items: [{ ...draft.items[0], id: undefined, choices: [{ title: { en: 'A' } }] }],
  }
  expect((await flow('u4', 'template', 'POST', sent)).status).toBe(400)
  const { data: created } = await flow<FormTemplate>('u1', 'template', 'POST', sent)
  expect(created).toMatchObject({
    version: 1,
    items: [{ id: expect.any(String), choices: [{ id: expect.any(String) }] }],
  })
  expect(created.id).not.toBe(id)
  // Sends the whole template with a few changes laid over it, as saving takes a full template and
  // not a patch.
  const change = async (template: FormTemplate, changes: Partial<FormTemplate>) =>
    (await flow<FormTemplate>('u1', `template/${created.id}`, 'PUT', { ...template, ...changes })).data
  const renamed = await change(created, { title: { en: 'Picnic' } })
  const CONFIRM = created.recipients!.CONFIRM!.map((list) => ({
    ...list,
    restriction: { userIds: ['u9'], userGroupIds: [] },
  }))
  // Renaming raised the version from 1 to 2, since forms take over the title. Changing who may
  // start the template and who gets its forms leaves it at 2.
  const handedOn = await change(renamed, { startRestriction: null, recipients: { CONFIRM } })
  expect([renamed.version, handedOn.version]).toEqual([2, 2])
  const form = await start('u3', created.id)
  // Deleting the template also takes the draft that u3 has begun with it, which the 404 below
  // shows.
  expect((await flow('u1', `template/${created.id}`, 'DELETE')).status).toBe(204)
  expect((await flow('u3', `form/${form.id}`)).status).toBe(404)
})

const sendings = async (userId: string, templateId: string) =>
  (await flow<MultipleIdValue[]>(userId, `form/template/${templateId}/multiple`)).data

it('a campaign goes to each recipient, and its sender follows how far they are', async () => {
  const draft = await start('u3', 't6')
  const text = { title: { en: 'New rules' }, description: { en: '<p>Read</p>' } }
  // Title and description are written into this one draft, not into the template. The recipients
  // must then see these texts.
  await flow('u3', `form/${draft.id}`, 'PUT', { ...text, items: [] })
  // The group adds u2 and u3, who are missing among the ids. Somebody who is both named and in the
  // group would still get one form, as the ids are gathered in a set.
  const restriction = { userIds: ['u1', 'u5', 'u9', 'u10'], userGroupIds: ['ug1'] }
  await step('u3', draft, { actionType: 'FORWARD', restriction })
  // After sending, the draft's id stands for the sending and no longer for a form that can be
  // written.
  expect((await flow('u3', `form/${draft.id}`, 'PUT', text)).status).toBe(409)

  // The sending keeps the id of the draft, so refId finds it, while formId is the recipient's own
  // copy with another id.
  const own = (await sendings('u5', 't6')).find(({ refId }) => refId.id === draft.id)!
  expect(own).toMatchObject({ ...text, sentBy: 'u3', currentUserHasPermissionToExport: false })
  // The figures name the other recipients, so they are left out for somebody who merely received
  // the campaign.
  expect(own.statistic).toBeUndefined()
  await flow('u5', `form/${own.formId}/read`, 'PUT', { userId: 'u5' })
  const items = [{ id: 't6yes', values: ['t6yes1'] }]
  await flow('u5', `form/${own.formId}`, 'PUT', { items })
  expect((await step('u5', { id: own.formId! }, { actionType: 'ABORT' })).status).toBe(409) // only surveys can be declined
  await step('u5', { id: own.formId! }, { actionType: 'ACCEPT' })

  // Although u5 has opened the form, worked on it and confirmed it, they are counted once, under
  // the furthest state. That is why read and inWork are empty.
  const { statistic } = (await sendings('u1', 't6')).find(({ refId }) => refId.id === draft.id)!
  expect(statistic).toMatchObject({ read: [], inWork: [], confirm: [{ userId: 'u5' }], cancel: [] })
  // The ids are sorted as text, which puts u10 before u2. Together with u5 and the unregistered u9
  // these are the six people who were asked.
  expect(statistic!.unread.map(({ userId }) => userId).sort()).toEqual(['u1', 'u10', 'u2', 'u3'])
  expect(statistic!.unregistered).toEqual([{ userId: 'u9' }])
  const { data: table } = await flow<FormExportData>('u3', `form/template/t6/multiple/${draft.id}/export`)
  // The first column of a sending that isn't anonymous holds the user id, so this gathers the
  // people row by row.
  const listed = table.records.map(({ data }) => data[0]!.value)
  expect(listed.sort()).toEqual(['u1', 'u10', 'u2', 'u3', 'u5', 'u9']) // the same people, for whoever must ask those who are missing

  expect((await flow('u5', `form/${draft.id}`, 'DELETE')).status).toBe(400)
  // Deleting the sending removes the copies too: u5 can't open their confirmed form afterwards.
  expect((await flow('u3', `form/${draft.id}`, 'DELETE')).status).toBe(204)
  expect((await flow('u5', `form/${own.formId}`)).status).toBe(404)
})

it('an anonymous survey names nobody, neither in its figures nor in its table', async () => {
  const [sending] = await sendings('u3', 't8')
  // Flattens the lists of all states into one, so that 15 is the number of people asked, whatever
  // state each has reached.
  expect(Object.values(sending!.statistic!).flat()).toHaveLength(15)
  const refId = sending!.refId.id
  const { data: forms } = await flow<FormInstance[]>('u3', `form/template/t8/multiple/${refId}`)
  // The sender gets just the finished forms. An open one would show that somebody hasn't answered
  // yet, and what they have written so far.
  expect(new Set(forms.map(({ flowState }) => flowState))).toEqual(new Set(['CONFIRM']))
  const { data: table } = await flow<FormExportData>('u3', `form/template/t8/multiple/${refId}/export`)
  // The table has a row for everybody who was asked, answered or not, so it agrees with the
  // figures and is longer than the list of finished forms may be.
  expect(table.records).toHaveLength(15)
  const everything = JSON.stringify([sending!.statistic, forms.map(({ histories }) => histories), table])
  // The sender's own id is taken out first, as the step that sent the survey may name them. After
  // that no quoted user id and no mail address may be left in figures, histories or table.
  expect(everything.replaceAll('"u3"', '')).not.toMatch(/"u\d+"|@/)
  // The minute could tell who it was.
  expect(JSON.stringify([forms.map(({ histories }) => histories[1]), table])).not.toMatch(/T\d\d:(?!00:00\.000Z)/)
  expect((await flow('u4', `form/template/t8/multiple/${refId}/export`)).status).toBe(400)
})

it('of an anonymous survey nobody is promised more than so few people allow, and leaving tells nothing', async () => {
  const { users } = server.tenant()
  const draft = await start('u3', 't8')
  const userIds = ['u1', 'u2', 'u3', 'u4', 'u5', 'u41', 'u42']
  await step('u3', draft, { actionType: 'FORWARD', restriction: { userIds, userGroupIds: [] } })
  // Finds somebody's copy through their own assignments, as nothing in the sending tells whose
  // copy is whose. The list can hold forms of other sendings, hence the check against formIds.
  const own = async (userId: string) => {
    const { data } = await flow<FormInstance[]>(userId, 'form/assignment')
    const { sendings, forms } = formsOf(server.tenant())
    return data.find(({ id }) => sendings.get(draft.id)!.formIds.includes(id) && forms.has(id))!
  }
  // What the sender sees at this moment. It is read again after each person leaves, to be compared
  // with the state before.
  const seen = async () => {
    const { statistic, reachedCount } = (await sendings('u3', 't8')).find(({ refId }) => refId.id === draft.id)!
    return { statistic, reachedCount }
  }
  const written = [{ id: 't8climate', values: [{ rowId: 't8climater1', columnId: 't8climatec3' }] }]
  await step('u5', await own('u5'), { actionType: 'ACCEPT' })
  // Saves an answer without sending it. This leaves u42 with something written that must vanish
  // when the account is deleted.
  await flow('u42', `form/${(await own('u42')).id}`, 'PUT', { items: written })
  const before = await seen()
  // Seven people were asked, and the count is one lower. It falls by one with each who leaves: 5,
  // 4, then 3.
  expect(before.reachedCount).toBe(6)
  // Else whoever can lock people out, or delete them, would find out who has answered.
  for (const [index, id] of ['u5', 'u41', 'u42'].entries()) {
    // The two ways of leaving take different paths: deleting goes through the server, which clears
    // unsent forms, while locking out just switches the user off.
    if (id === 'u42') await call('u1', `user/v1/${id}/profile`, 'DELETE')
    else users.get(id)!.enabled = false
    // The statistic must stay exactly the same while reachedCount falls. If a figure changed with
    // the person, the difference would tell whether that person had answered.
    expect(await seen()).toEqual({ ...before, reachedCount: 5 - index })
  }
  // Seven were asked and three have gone; of the four left, u4 is promised one fewer, as the
  // sender was.
  expect((await own('u4')).reachedCount).toBe(3)
  const { forms, sendings: sent } = formsOf(server.tenant())
  // Collects the copies that are still open, among them the one that belonged to u42. It had to
  // stay in the sending, but with the items of the original.
  const unsent = sent.get(draft.id)!.formIds.filter((id) => forms.get(id)!.flowState === 'L1')
  expect(JSON.stringify(unsent.map((id) => forms.get(id)))).not.toContain('"values"')
  // Lets u5 and u41 in again for the tests that follow; u42 stays deleted, so later tests can't
  // count on that user.
  for (const id of ['u5', 'u41']) users.get(id)!.enabled = true
})

it('the figures of an anonymous survey have who can answer; who has never registered stands beside them until deleted', async () => {
  const draft = await start('u3', 't8')
  // Of these four, u3 and u4 can answer, u8 has never registered, and u6 appears in no figure.
  await step('u3', draft, {
    actionType: 'FORWARD',
    restriction: { userIds: ['u3', 'u4', 'u6', 'u8'], userGroupIds: [] },
  })
  // Three numbers that have to fit together: the unread, the unregistered, and the rows of the
  // table. The table of an anonymous survey leaves the unregistered out, so it has two rows and
  // not three.
  const counts = async () => {
    const { statistic } = (await sendings('u3', 't8')).find(({ refId }) => refId.id === draft.id)!
    const { data: table } = await flow<FormExportData>('u3', `form/template/t8/multiple/${draft.id}/export`)
    return [statistic!.unread.length, statistic!.unregistered!.length, table.records.length]
  }
  expect(await counts()).toEqual([2, 1, 2])
  // Since u8 never completed the registration, dropOwn deletes their copy outright instead of
  // leaving an empty one. The unregistered count falls to 0 and the other numbers stay.
  await call('u1', 'user/v1/u8/profile', 'DELETE')
  expect(await counts()).toEqual([2, 0, 2])
})

it('a table of answers names nobody who was deleted', async () => {
  const { users } = server.tenant()
  // Finds the row by the user id and gives its first three cells. As u1 is an administrator, these
  // are the id, the login and the name; for others the login column would be missing.
  const rowOf = async () => {
    const { data } = await flow<FormExportData>('u1', 'form/template/t7/multiple/s7/export')
    const row = data.records.find(({ data: cells }) => cells[0]!.value === 'u10')!
    return row.data.slice(0, 3).map(({ value }) => value)
  }
  expect(await rowOf()).toEqual(['u10', 'iris@demo.example', 'Fontaine, Iris'])
  // Sets the state directly, so no form is cleaned up and the row stays. What is tested is how a
  // deleted person is shown: the id remains, the login is gone and the name is empty.
  users.get('u10')!.state = 'DELETED'
  expect(await rowOf()).toEqual(['u10', undefined, ''])
  users.get('u10')!.state = 'CONFIRMED'
})

it('the badge of an anonymous answer tells its sender only the day', async () => {
  const draft = await start('u3', 't8')
  const { forms } = formsOf(server.tenant())
  const notice = { push: false, email: false, badge: true }
  const stored = forms.get(draft.id)!
  // The notification is switched on in the draft before sending, because each recipient's copy
  // takes its settings from there.
  forms.set(draft.id, { ...stored, notifications: { ...stored.notifications, CONFIRM: notice } })
  await step('u3', draft, { actionType: 'FORWARD', restriction: people })
  // With u2 as the sole recipient there is just one copy, so the first match is the right one.
  const own = [...forms.values()].find((form) => form.sendingId === draft.id)!
  // Puts another piece of news into the history before the answer. Without it there might be
  // nothing against which the place of the anonymous badge could be compared.
  raiseGroupBadge(server.tenant(), 'g1', 'messageNew', 'm1', 'u5')
  await step('u2', own, { actionType: 'ACCEPT' })
  const { data: history } = await call<{ badges: { createdAt: string }[] }>('u3', 'badge/v1/user/u3/history')
  const moments = history.badges.map(({ createdAt }) => createdAt)
  // The times must run from newest to oldest. A badge that shows midnight but stands at its real
  // place among the others would break this order and give the hour away.
  expect(moments).toEqual(moments.toSorted().reverse()) // nor does its place among other news tell more
  // Takes the start of the day in the time zone of the test process. The comparison holds when the
  // tenant's day begins at the same moment.
  const midnight = new Date().setHours(0, 0, 0, 0)
  expect((await badges('u3', 't8')).templateFormConfirm).toMatchObject({
    values: [{ id: own.id, createdAt: new Date(midnight).toISOString() }],
    lastModified: new Date(midnight).toISOString(),
  })
})

it('an answer that the state of its form hides is nowhere to be read, and no save loses it', async () => {
  const { forms } = formsOf(server.tenant())
  const form = forms.get('f21')!
  // Makes the cost readable in L2 alone and stores the form with the given change. Each call
  // starts from the form as it was at first, so earlier changes don't add up.
  const hide = (change: Partial<typeof form>) => {
    const items = form.items.map((item) => (item.id === 't2cost' ? { ...item, readable: ['L2' as const] } : item))
    forms.set(form.id, { ...form, ...change, items })
  }
  const paths = ['form/f21', 'form/template/t2', 'form/template/t2/export']
  // Searches the raw answers of all three paths for the value, so it is found under whatever
  // property it might come out. The paths are the single form, the template's list of forms and
  // the export.
  const tellsIt = async () =>
    (await Promise.all(paths.map((path) => flow('u4', path)))).map(({ data }) =>
      JSON.stringify(data).includes('450 EUR'),
    )
  // Shows first that all three paths do give the value as long as it is readable; without this the
  // later checks for false would prove nothing.
  expect(await tellsIt()).toEqual([true, true, true])
  hide({})
  expect(await tellsIt()).toEqual([false, false, false])
  hide({ flowState: 'L1' })
  // At L1 the person may write the cost but not read it, so the items they get lack its value.
  // Sending them back unchanged must not be taken as emptying the answer.
  const { data: seen } = await flow('u2', 'form/f21')
  await flow('u2', 'form/f21', 'PUT', { items: seen.items })
  expect(forms.get('f21')!.items.find(({ id }) => id === 't2cost')!.value).toBe('450 EUR')
  forms.set(form.id, form)
})

it('who was sent a survey reads nothing there that is only for its sender', async () => {
  const { sendings } = formsOf(server.tenant())
  const { original } = sendings.get('s7')!
  // Gives each item a value that is readable in INIT alone, the state in which the sender had the
  // survey.
  const items = original.items.map((item) => ({ ...item, value: 'between us', readable: ['INIT' as const] }))
  sendings.set('s7', { ...sendings.get('s7')!, original: { ...original, items } })
  const { data } = await flow<MultipleIdValue[]>('u5', 'form/template/t7/multiple')
  // Puts the original back before the expectation, so that a failure doesn't leave the changed
  // survey to later tests.
  sendings.get('s7')!.original = original
  expect(data.find(({ refId }) => refId.id === 's7')!.items.map(({ value }) => value)).toEqual(
    items.map(() => undefined),
  )
})

it('the ids of anonymous answers come in no order that tells whose they are', async () => {
  // The ids run from u20 to u39 without u29, which makes 19 people. All have two digits, so
  // sorting them as text gives the same order as sorting them by number.
  const userIds = Array.from({ length: 20 }, (_, index) => `u${index + 20}`).filter((id) => id !== 'u29') // is locked out
  const draft = await start('u3', 't8')
  await step('u3', draft, { actionType: 'FORWARD', restriction: { userIds, userGroupIds: [] } })
  const forms = [...formsOf(server.tenant()).forms.values()].filter((form) => form.sendingId === draft.id)
  // Sorts the copies by their ids and reads off whose each one is. If ids were given in turn, this
  // list would come out in the order of the recipients.
  const inTurn = forms.toSorted((a, b) => a.id.localeCompare(b.id)).map(({ receivers }) => receivers.L1!.userIds[0])
  expect(inTurn.toSorted()).toEqual(userIds)
  // Random ids could give the same order by chance, but for 19 people that is one case in 19
  // factorial.
  expect(inTurn).not.toEqual(userIds)
  // Nor do their files tell when they were uploaded, by it or by their place among others.
  const others = [await upload('u3', 'group/g1/message/gallery/user/u3')]
  // Uploaded between two other files, so that a time or an order kept from the upload would show
  // where it belongs.
  const galleryId = await upload('u20', `template/t8/form/${forms[0]!.id}`)
  others.push(await upload('u3', 'group/g1/message/gallery/user/u3'))
  for (const id of others) changeFile(server.tenant(), fileOf(server.tenant(), id)!, { unsent: undefined })
  // The id is a letter and 32 hexadecimal digits, without a running number that would tell how
  // early it was given.
  expect(galleryId).toMatch(/^d[0-9a-f]{32}$/)
  const items = [{ ...forms[0]!.items[0]!, type: 'UPLOAD_DOCUMENT' as const, values: [galleryId] }]
  // Writes the answered form into the store without the usual steps. The entry in holders on the
  // next line belongs to it: holderFor starts from that map, so without it the sender wouldn't
  // find the file.
  formsOf(server.tenant()).forms.set(forms[0]!.id, { ...forms[0]!, flowState: 'CONFIRM', items })
  formsOf(server.tenant()).holders.set(galleryId, new Set([forms[0]!.id]))
  const { data } = await call<{ galleryId: string; uploadAt: string }[]>('u3', 'content/v1/search/document')
  expect(data.map((file) => file.galleryId)).toEqual(expect.arrayContaining([...others, galleryId]))
  // The times given must themselves run from newest to oldest, as a file shown with a changed time
  // but at its true place would still tell when it came.
  expect(data.map(({ uploadAt }) => uploadAt)).toEqual(
    data
      .map(({ uploadAt }) => uploadAt)
      .sort()
      .reverse(),
  )
})

it('a preview only reaches its author, whoever else is on the lists', async () => {
  const draft = await start('u4', 't2')
  const toMe = { restriction: people, preview: true }
  // The picked people are ignored: for a preview, receiversOf gives the author alone, before it
  // looks at lists or restrictions.
  expect((await step('u4', draft, { actionType: 'FORWARD', ...toMe })).data).toMatchObject({ preview: true })
  // This step doesn't ask for a preview, but the form has been one since the first step and stays
  // so. The list would otherwise have brought it to u1.
  await step('u4', draft, { actionType: 'FORWARD', recipientIds: ['t2second'] })
  expect([await waiting('u1'), await waiting('u2'), await waiting('u4')]).toEqual([
    expect.not.arrayContaining([draft.id]),
    expect.not.arrayContaining([draft.id]),
    expect.arrayContaining([draft.id]),
  ])
  expect((await flow('u4', `form/${draft.id}`, 'DELETE')).status).toBe(204)
})

it('visitors fill in public forms; nobody else gets at them, and sent is sent', async () => {
  expect((await flow('', 'form/public', 'POST', { templateId: 't1' })).status).toBe(400)
  const { data: form } = await flow('', 'form/public', 'POST', { templateId: 't4' })
  // A visitor has no token, so the id is all that connects them with their form. It has 32
  // hexadecimal digits and not a short number like f22.
  expect(form.id).toMatch(/^f[0-9a-f]{32}$/)
  const items = [{ id: 't4text', value: 'Nice' }]
  expect((await flow('', `form/${form.id}/public`, 'PUT', { items })).data.items[0]!.value).toBe('Nice')
  expect((await flow('', 'form/f22/public', 'PUT', { items })).status).toBe(404)
  // Written out in full because the step helper uses the path for people who are signed in.
  const send = { formId: form.id, actionType: 'FORWARD', recipientIds: ['t4desk'] }
  expect((await flow('', 'form/action/public', 'PUT', send)).data.flowState).toBe('L1')
  // Once sent, the form is out of the visitor's hands, although they still know its id.
  expect((await flow('', `form/${form.id}/public`, 'PUT', { items: [] })).status).toBe(409)
  expect(await waiting('u1')).toContain(form.id)
})

/**
 * Sends a small text file and gives its id. The content type isn't set by hand, because fetch has
 * to add the boundary of the multipart body to it. When the upload is refused, the answer has no
 * documentMetadata, and reading galleryId from it throws.
 */
async function upload(userId: string, path: string) {
  const body = new FormData()
  body.append('file', new File(['Hello'], 'note.txt', { type: 'text/plain' }))
  const headers = {
    'X-TENANT-KEY': 'tellimora',
    'X-AUTH-TOKEN': issueToken(server.tenant(), server.tenant().users.get(userId)!),
  }
  const answer = await fetch(`${server.origin}/service/document/v1/${path}/multipart`, {
    method: 'POST',
    headers,
    body,
  })
  return ((await answer.json()) as { documentMetadata: { galleryId: string } }).documentMetadata.galleryId
}

it('only who sees a template, or has a form of it, adds files there; only templates name mail addresses', async () => {
  // Expects the error that the upload helper throws while reading galleryId from a refusal. u4
  // neither sees t9 nor has a form of it.
  await expect(upload('u4', 'template/t9/user/u4')).rejects.toThrow('galleryId')
  const { templates, forms } = formsOf(server.tenant())
  // Gives u4 a form of t9 to work on, without any right to the template itself. By mayAdd that
  // alone is enough to add files there.
  forms.set('f99', {
    ...forms.get('f13')!,
    id: 'f99',
    templateId: 't9',
    receivers: { L1: { userIds: ['u4'], userGroupIds: [] } },
  })
  expect(await upload('u4', 'template/t9/user/u4')).toBeTruthy()
  forms.delete('f99')

  const before = templates.get('t3')!
  // Without lists the people whom the sender picks would count, which makes this the case where an
  // address of their own could slip in. A step to CONFIRM needs addresses, so it must fail when
  // theirs isn't accepted.
  templates.set('t3', { ...before, recipients: null })
  const restriction = { userIds: ['u2'], userGroupIds: [], emails: ['stranger@elsewhere.example'] }
  expect((await step('u4', await start('u4', 't3'), { actionType: 'ACCEPT', restriction })).status).toBe(400)
  templates.set('t3', before)
})

it('a picture in the text of a template is for those who see the template, visitors too where it is public', async () => {
  const { template, galleryId } = await templateWithPicture('t4')
  const address = `document/v1/template/t4/gallery/${galleryId}`
  const { data: form } = await flow('', 'form/public', 'POST', { templateId: 't4' })
  expect(form.languagesDocumentEmbeddedGalleryIds).toEqual({ en: [galleryId] })
  expect((await call('u4', address)).status).toBe(200)

  // The duplicate keeps the id of the same picture, so from here on two templates show it.
  const { data: duplicate } = await flow<FormTemplate>('u1', 'template', 'POST', template)
  const selectRestriction = { userIds: ['u3'], userGroupIds: [] }
  // Restricts t4 to u3, but leaves it public. The picture therefore stays open to u4 and to
  // visitors.
  await flow('u1', 'template/t4', 'PUT', { ...template, selectRestriction })
  expect([(await call('u4', address)).status, (await call('', `${address}/public`)).status]).toEqual([200, 200])
  // A form of the duplicate may hold the picture although it was uploaded for t4: holdFiles
  // accepts whatever the form's own template shows.
  expect((await flow('u4', 'form', 'POST', { templateId: duplicate.id })).status).toBe(200)
  // Takes the duplicate away so that t4 is the last template with the picture. Otherwise u4 could
  // go on seeing it through the duplicate.
  await flow('u1', `template/${duplicate.id}`, 'DELETE')
  const favorite = (userId: string) => flow(userId, 'template/t4/favorite', 'PUT', { favorite: true })
  expect((await favorite('u4')).status).toBe(200) // users see at least what visitors see
  // With the public area switched off, the restriction to u3 begins to count. u1 still gets in as
  // an administrator, and u4 is now refused both the picture and the template.
  formsOf(server.tenant()).templates.get('t4')!.config.activeInPublicArea = false
  for (const [userId, status] of [
    ['u1', 200],
    ['u3', 200],
    ['u4', 404],
  ] as const)
    expect([(await call(userId, address)).status, (await favorite(userId)).status]).toEqual([status, status])
})

/**
 * Uploads a picture as u2 and has u1 save it into the template's English text. It gives back the
 * template as it was sent, so that tests can post it again as a duplicate or save it with changes.
 */
async function templateWithPicture(id: string) {
  const galleryId = await upload('u2', `template/${id}/user/u2`)
  const before = formsOf(server.tenant()).templates.get(id)!
  const template = { ...before, languagesDocumentEmbeddedGalleryIds: { en: [galleryId] } }
  await flow('u1', `template/${id}`, 'PUT', template)
  return { template, galleryId }
}

it('a file of an answer is seen by those who see the form, and cannot be taken from others', async () => {
  const draft = await start('u5', 't2')
  const galleryId = await upload('u5', `template/t2/form/${draft.id}/item/t2photo`)
  const items = [{ id: 't2photo', values: [galleryId] }]
  const address = `document/v1/template/t2/form/${draft.id}/item/t2photo/gallery/${galleryId}`
  const thief = await start('u4', 't2')
  // Knowing the id of a file isn't enough: holdFiles refuses one that u4 may neither read nor find
  // in the template. This comes before the author saves, when no form holds the file yet.
  expect((await flow('u4', `form/${thief.id}`, 'PUT', { items })).status).toBe(400)
  expect((await flow('u5', `form/${draft.id}`, 'PUT', { items })).status).toBe(200)
  // The file is saved in the form, but the form is still a draft, so its later recipient can't
  // open the file yet.
  expect((await call('u2', address)).status).toBe(404)
  await step('u5', draft, { actionType: 'FORWARD', recipientIds: ['t2first'] })
  expect([(await call('u2', address)).status, (await call('u4', address)).status]).toEqual([200, 404])
})

/**
 * The files that the search lists for a user. Being listed and being able to open a file are
 * separate rules, so several tests check both.
 */
const documents = async (userId: string) =>
  (
    await call<{ galleryId: string; secondLevelKey: string; firstLevelName: object }[]>(
      userId,
      'content/v1/search/document',
    )
  ).data

it('a file that is not saved yet, or was taken out before the form was sent, reaches nobody', async () => {
  const draft = await start('u5', 't2')
  const path = `template/t2/form/${draft.id}/item/t2photo`
  const [wrong, right] = [await upload('u5', path), await upload('u5', path)]
  // Gives two results for one file: whether the search lists it, and the status when it is opened
  // directly.
  const seenBy = async (userId: string, galleryId: string) => [
    (await documents(userId)).some((file) => file.galleryId === galleryId),
    (await call(userId, `document/v1/${path}/gallery/${galleryId}`)).status,
  ]
  expect(await seenBy('u1', wrong)).toEqual([false, 404]) // an administrator
  // Saves both files first and then just the right one. The wrong one keeps its entry in holders,
  // as holdFiles only adds, so holderFor has to look whether the form still contains it.
  for (const values of [[wrong, right], [right]])
    await flow('u5', `form/${draft.id}`, 'PUT', { items: [{ id: 't2photo', values }] })
  await step('u5', draft, { actionType: 'FORWARD', recipientIds: ['t2first'] })
  expect(await seenBy('u2', wrong)).toEqual([false, 404])
  // The counterpart to the wrong file: both came the same way, and staying in the form is the sole
  // difference.
  expect(await seenBy('u2', right)).toEqual([true, 200])
})

it('files that went out with a template are withdrawn with it, but for those who have to work on it', async () => {
  const draft = await start('u3', 't6')
  const galleryId = await upload('u3', `template/t6/form/${draft.id}/item/t6file`)
  await flow('u3', `form/${draft.id}`, 'PUT', { items: [{ id: 't6file', values: [galleryId] }] })
  await step('u3', draft, { actionType: 'FORWARD', restriction: { userIds: ['u5'], userGroupIds: [] } })
  const finds = async (userId: string) => (await documents(userId)).some((file) => file.galleryId === galleryId)
  const template = formsOf(server.tenant()).templates.get('t6')!
  // Withdraws the template by changing the stored object itself, so the switch back below works on
  // the same one.
  template.published = false
  // The sender loses sight of the file along with the template, while u5 still has an open copy to
  // work on and isInTask keeps the file listed for them.
  expect([await finds('u3'), await finds('u5')]).toEqual([false, true])
  template.published = true
  expect([await finds('u3'), await finds('u5')]).toEqual([true, true])
})

it('the attachment of a campaign leads everybody to it, also when it was uploaded for a preview', async () => {
  const preview = await start('u3', 't6')
  // The file is uploaded under the first form, which is never sent. Its path therefore names a
  // form that the recipients can't open.
  const galleryId = await upload('u3', `template/t6/form/${preview.id}/item/t6file`)
  // A second form may take the file over, because the same person uploaded it and it belongs to
  // the same template.
  const draft = await start('u3', 't6', [{ id: 't6file', values: [galleryId] }])
  const title = { en: 'Fire drill 2028' }
  await flow('u3', `form/${draft.id}`, 'PUT', { title })
  await step('u3', draft, { actionType: 'FORWARD', restriction: { userIds: ['u5'], userGroupIds: [] } })
  for (const userId of ['u5', 'u3', 'u1']) {
    // The second key has to name the sending that holds the file, not the form for which it was
    // uploaded; the call below opens it to prove that it leads somewhere.
    const { secondLevelKey, firstLevelName } = (await documents(userId)).find((file) => file.galleryId === galleryId)!
    expect(firstLevelName).toEqual(title) // not the template's
    const { data } = await flow(userId, `form/${secondLevelKey}`)
    // Recipient, sender and administrator all reach the campaign by the same key, but it waits for
    // u5 alone.
    expect(data).toMatchObject({ templateId: 't6', flowState: 'L1', assignedToMe: userId === 'u5' })
  }
  expect((await flow('u4', `form/${draft.id}`)).status).toBe(400)
})

it('a campaign can be confirmed, and keeps its picture, when its duplicated template has lost that since', async () => {
  const { template, galleryId } = await templateWithPicture('t6')
  const { data: duplicate } = await flow<FormTemplate>('u1', 'template', 'POST', template)
  // Starts the form with the content of the duplicate, picture included, so the form holds the
  // picture in its own right.
  const { data: draft } = await flow('u3', 'form', 'POST', { ...duplicate, templateId: duplicate.id })
  await step('u3', draft, { actionType: 'FORWARD', restriction: { userIds: ['u5'], userGroupIds: [] } })
  // Now no template shows the picture any more, and what the form and its sending hold is all that
  // is left.
  for (const id of ['t6', duplicate.id])
    await flow('u1', `template/${id}`, 'PUT', { ...template, languagesDocumentEmbeddedGalleryIds: {} })

  const [own] = await sendings('u5', duplicate.id)
  const items = [{ id: 't6yes', values: ['t6yes1'] }]
  // Saving checks the files of the whole form, also the picture that u5 never touched. It passes
  // because holdFiles skips what the sending already holds.
  expect((await flow('u5', `form/${own!.formId}`, 'PUT', { items })).status).toBe(200)
  expect((await call('u5', `document/v1/template/t6/gallery/${galleryId}`)).status).toBe(200)
  // As after a preview, its sender goes on with the same text.
  expect((await flow('u3', 'form', 'POST', draft)).status).toBe(200)
})

it('a form on its way goes on to those who are on the list by then, and to the former ones when the list is gone', async () => {
  const { data } = await flow<FormTemplate>('u1', 'template', 'POST', formsOf(server.tenant()).templates.get('t2'))
  const { lastModified: _seen, ...template } = data
  // Both forms are started before the template changes, so both carry the old second list with u1.
  const [first, second] = [await start('u5', template.id), await start('u5', template.id)]
  // Changes the second list while the form is in L1, so the step of u2 meets another list than the
  // one with which the form began. The result tells whether u1 and whether u3 has the form then.
  const forward = async (form: FormInstance, L2: object[]) => {
    await step('u5', form, { actionType: 'FORWARD', recipientIds: ['t2first'] })
    await flow('u1', `template/${template.id}`, 'PUT', { ...template, recipients: { ...template.recipients, L2 } })
    await step('u2', form, { actionType: 'FORWARD', recipientIds: ['t2second'] })
    return [(await waiting('u1')).includes(form.id), (await waiting('u3')).includes(form.id)]
  }
  expect(await forward(first, [{ id: 't2second', restriction: { userIds: ['u3'] } }])).toEqual([false, true])
  // The template has no list with that id any more, so the one that the form brought from its
  // start decides, and u1 gets it.
  expect(await forward(second, [])).toEqual([true, false])
})

it('a form that waits for a user group stays with its people when the group is deleted', async () => {
  const { data: group } = await call<{ id: string }>('u1', 'user/v1/usergroup', 'POST', { additionalUserIds: ['u3'] })
  // Without lists in the template the sender may pick people, here one user and one group.
  const template = { ...formsOf(server.tenant()).templates.get('t2'), recipients: {} }
  const form = await start('u5', (await flow<FormTemplate>('u1', 'template', 'POST', template)).data.id)
  const restriction = { userIds: ['u2'], userGroupIds: [group.id] }
  expect((await step('u5', form, { actionType: 'FORWARD', restriction })).status).toBe(200)
  expect((await call('u1', `user/v1/usergroup/${group.id}`, 'DELETE')).status).toBe(204)
  // u2 was named and u3 came through the group. Both still have the form after the group has gone;
  // the mapped array just builds the same expectation twice.
  expect([await waiting('u2'), await waiting('u3')]).toEqual([1, 2].map(() => expect.arrayContaining([form.id])))
})

it('a form that waits for a user group goes to an administrator when nobody is left in the group', async () => {
  const { data: group } = await call<{ id: string }>('u1', 'user/v1/usergroup', 'POST', { additionalUserIds: ['u3'] })
  const template = { ...formsOf(server.tenant()).templates.get('t2'), recipients: {} }
  const form = await start('u5', (await flow<FormTemplate>('u1', 'template', 'POST', template)).data.id)
  const restriction = { userIds: [], userGroupIds: [group.id] }
  expect((await step('u5', form, { actionType: 'FORWARD', restriction })).status).toBe(200)
  // The group still exists but has no members, unlike in the test before, where it was deleted and
  // its people kept the form.
  await call('u1', `user/v1/usergroup/${group.id}`, 'PUT', { ...group, additionalUserIds: [] })
  // Moves the clock on by a minute, because waiting forms are checked for reachable people once a
  // minute and not when a group is saved.
  await server.cause('clock', { minutes: 1 })
  expect(await waiting('u1')).toContain(form.id)
})

/**
 * A list of recipients with named users. An undefined id is dropped from the JSON body, so the
 * server sees a list that was made anew.
 */
const listOf = (id: string | undefined, ...userIds: string[]) => ({
  id,
  title: {},
  restriction: { userIds, userGroupIds: [] },
})

it.each([
  ['has only sent it', 'u5', false],
  ['has only passed it on', 'u2', false],
  ['could have completed it as well', 'u4', false],
  ['has completed it', 'u1', true],
  ['sees the answers of everybody', 'u3', true],
])('a form that is done can be deleted: who %s', async (_, userId, isAllowed) => {
  // Each person has one role: u2 passes the form on, u1 and u4 could both complete it, and u3 sees
  // the finished ones. u5 starts it below.
  const recipients = { L1: [listOf('first', 'u2')], L2: [listOf('second', 'u1', 'u4')], CONFIRM: [listOf('all', 'u3')] }
  const template = { ...formsOf(server.tenant()).templates.get('t2'), recipients }
  const { id } = (await flow<FormTemplate>('u1', 'template', 'POST', template)).data
  const form = await start('u5', id)
  await step('u5', form, { actionType: 'FORWARD', recipientIds: ['first'] })
  await step('u2', form, { actionType: 'FORWARD', recipientIds: ['second'] })
  await step('u1', form, { actionType: 'ACCEPT' })
  // The flag in the form and the result of the real call are checked one after the other, so the
  // app can't offer a deletion that the server would refuse.
  expect((await flow(userId, `form/${form.id}`)).data.currentUserHasPermissionToDelete).toBe(isAllowed)
  expect((await flow(userId, `form/${form.id}`, 'DELETE')).status).toBe(isAllowed ? 204 : 400)
  expect((await flow('u5', `form/${form.id}`)).status).toBe(isAllowed ? 404 : 200)
})

/**
 * Three ways of not being there. The first does nothing, since the person was merely invited and
 * hasn't registered; in the last, enabled refers to the lock and not to the account.
 */
const leavings = {
  away: () => undefined,
  deleted: (userId: string) => call('u1', `user/v1/${userId}/profile`, 'DELETE'),
  deactivated: (userId: string) => call('u1', `user/v1/${userId}/lock`, 'PUT', { enabled: true }),
}
it.each(Object.entries(leavings))(
  'a form that waits for somebody who is %s goes to whom the template has got in their place',
  async (leaving, leave) => {
    const invitation = { lastname: 'Leaver', custom2: '2' }
    const { userId } = (await call<{ userId: string }>('u1', 'registration/v1/appinvitation', 'POST', invitation)).data
    // The list keeps the id shop whoever is on it, which is how a waiting form finds its
    // successor.
    const processedBy = (person: string) => ({
      ...formsOf(server.tenant()).templates.get('t2'),
      recipients: { L1: [{ id: 'shop', title: { en: 'Shop' }, restriction: { userIds: [person], userGroupIds: [] } }] },
    })
    const { id } = (await flow<FormTemplate>('u1', 'template', 'POST', processedBy(userId))).data
    const forms = [await start('u5', id), await start('u5', id)] as const
    const send = (form: FormInstance) => step('u5', form, { actionType: 'FORWARD', recipientIds: ['shop'] })
    // Sent while the person can still be reached; the second form is held back until they have
    // left.
    await send(forms[0])
    await leave(userId)
    // Somebody who was only invited can still register, so the form may wait for them. Deleted or
    // deactivated people leave the list empty, and isReached refuses the step.
    expect((await send(forms[1])).status).toBe(leaving === 'away' ? 200 : 400) // else nobody would get it

    await flow('u1', `template/${id}`, 'PUT', processedBy('u2'))
    expect(await waiting('u2')).toContain(forms[0].id)
    expect((await badges('u2', id)).templateFormAssignment!.values).toContainEqual(
      expect.objectContaining({ id: forms[0].id }),
    )
  },
)

it.each([
  ['to their successor', [listOf('shop', 'u3')], 'u3'],
  ['to whom the only list names that was made anew', [listOf(undefined, 'u3')], 'u3'],
  ['to the administrator who has left nobody there', [], 'u1'],
  ['to nobody else when their list is one of several that is gone', [listOf('a', 'u3'), listOf('b', 'u4')], 'u1'],
])('what waits for somebody who is taken off a template’s list goes %s', async (_, L1, heir) => {
  // An empty list of lists is sent as null, so the third case stands for a template that names no
  // recipients at all.
  const processedBy = (lists: object[]) => ({
    ...formsOf(server.tenant()).templates.get('t2'),
    recipients: lists.length ? { L1: lists } : null,
  })
  const { id } = (await flow<FormTemplate>('u1', 'template', 'POST', processedBy([listOf('shop', 'u2')]))).data
  const form = await start('u5', id)
  await step('u5', form, { actionType: 'FORWARD', recipientIds: ['shop'] })
  // Whether somebody has a notice of this very form. It is false for people who have no assignment
  // news of the template at all.
  const tellsOf = async (userId: string) =>
    (await badges(userId, id)).templateFormAssignment?.values.some((entry) => entry.id === form.id) ?? false
  expect([(await waiting('u2')).includes(form.id), await tellsOf('u2')]).toEqual([true, true])

  await flow('u1', `template/${id}`, 'PUT', processedBy(L1))
  const having = ['u1', 'u2', 'u3', 'u4']
  const found = await Promise.all(having.map(async (userId) => (await waiting(userId)).includes(form.id)))
  // Asks all four people and expects exactly one, so a form that reached the right person and
  // somebody else as well would fail.
  expect(having.filter((_userId, index) => found[index])).toEqual([heir])
  expect([await tellsOf('u2'), await tellsOf(heir)]).toEqual([false, true])
  // The form no longer waits for u2, so they can't reject it, even though it is still in the state
  // in which they had it.
  expect((await step('u2', form, { actionType: 'ABORT' })).status).toBe(400)

  // An administrator who had to step in hands them over by naming somebody.
  await flow('u1', `template/${id}`, 'PUT', processedBy([listOf(undefined, 'u4')]))
  // This holds in all four cases, whoever had the form before: a single list without a known id
  // counts as the successor.
  expect((await waiting('u4')).includes(form.id)).toBe(true)
})

it('a template that loses a whole stage, or is saved without a change, takes no form from anybody', async () => {
  const { data: group } = await call<{ id: string }>('u1', 'user/v1/usergroup', 'POST', { additionalUserIds: ['u3'] })
  // The second stage has a group and no named person, so u3 has the form only as its member.
  const lists = {
    L1: [listOf('first', 'u2')],
    L2: [{ ...listOf('second'), restriction: { userIds: [], userGroupIds: [group.id] } }],
  }
  const template = { ...formsOf(server.tenant()).templates.get('t2'), recipients: lists }
  const { id } = (await flow<FormTemplate>('u1', 'template', 'POST', template)).data
  const form = await start('u5', id)
  await step('u5', form, { actionType: 'FORWARD', recipientIds: ['first'] })
  await step('u2', form, { actionType: 'FORWARD', recipientIds: ['second'] })
  await call('u1', `user/v1/usergroup/${group.id}`, 'DELETE') // its people keep what they have
  // The first round saves the same template again, the second drops L2 altogether while the form
  // is in it. In neither may the form move to the administrator, though its group no longer
  // exists.
  for (const change of [{}, { flowType: 'LEVEL_ONE', recipients: { L1: lists.L1 } }]) {
    expect((await flow('u1', `template/${id}`, 'PUT', { ...template, ...change })).status).toBe(200)
    expect([(await waiting('u3')).includes(form.id), (await waiting('u1')).includes(form.id)]).toEqual([true, false])
  }
})

it.each([
  ['deleted', 'DELETE', 'profile'],
  ['deactivated', 'PUT', 'lock'],
])('what waits for one person alone goes to the administrator by whom they are %s', async (_, method, path) => {
  const invitation = { lastname: 'Leaver', custom2: '2' }
  const { userId } = (await call<{ userId: string }>('u1', 'registration/v1/appinvitation', 'POST', invitation)).data
  const template = { ...formsOf(server.tenant()).templates.get('t2'), recipients: {} }
  const { id } = (await flow<FormTemplate>('u1', 'template', 'POST', template)).data
  // The first form waits for the leaving person alone, the second for them and u2. Only the first
  // is left without anybody.
  const forms = [await start('u5', id), await start('u5', id)] as const
  const sendTo = (form: FormInstance, ...userIds: string[]) =>
    step('u5', form, { actionType: 'FORWARD', restriction: { userIds, userGroupIds: [] } })
  await sendTo(forms[0], userId)
  await sendTo(forms[1], userId, 'u2')
  expect((await call('u1', `user/v1/${userId}/${path}`, method, { enabled: true })).status).toBe(204)
  // The second form must not turn up with u1, as u2 can still work on it. The list is filtered
  // because u1 has other forms waiting from earlier tests.
  expect((await waiting('u1')).filter((formId) => forms.some((form) => form.id === formId))).toEqual([forms[0].id])
  expect((await badges('u1', id)).templateFormAssignment!.values).toMatchObject([{ id: forms[0].id }])
})

it('who has a waiting form by a user group isn’t told of it again when their name comes on the list, too', async () => {
  const processedBy = (...userIds: string[]) => ({
    ...formsOf(server.tenant()).templates.get('t2'),
    recipients: { L1: [{ id: 'shop', title: { en: 'Shop' }, restriction: { userIds, userGroupIds: ['ug1'] } }] },
  })
  // Takes whoever comes first in the group instead of a fixed id, so the test doesn't depend on
  // who its members are.
  const [member] = userIdsOf(server.tenant(), { userIds: [], userGroupIds: ['ug1'] })
  const { id } = (await flow<FormTemplate>('u1', 'template', 'POST', processedBy())).data
  await step('u5', await start('u5', id), { actionType: 'FORWARD', recipientIds: ['shop'] })
  // Now the same person is reached in two ways, by the group and by name.
  await flow('u1', `template/${id}`, 'PUT', processedBy(member!))
  // One entry means that saving the list raised no second notice for somebody who already had the
  // form.
  expect((await badges(member!, id)).templateFormAssignment!.values).toHaveLength(1)
})
