// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { effectScope } from 'vue'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { transport } from '@/shell/http/transport'
import { zvStorage } from '@/shell/storage/zvStorage'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { UserCacheService } from '@/user/data/UserCacheService'
import { formsOf } from '../../../backend/form/forms'
import type { FormOption } from '../data/Form'
import * as formAssignments from '../data/formAssignments'
import { FormCacheService } from '../data/FormCacheService'
import { FormDataService } from '../data/FormDataService'
import { chooseColumn, chosenColumn } from '../question/answering'
import { useNewForm } from './useNewForm'

const backend = useBackend(() => {
  UserCacheService.start()
  FormCacheService.start()
})
// The tests change forms and templates in the backend's own maps, so each begins with a reset and
// a new sign-in. The mocked unexpectedError keeps quiet and can be asserted on where a request is
// made to fail.
beforeEach(async () => {
  await backend.cause('reset')
  await backend.signInHere('tom')
  await vi.waitUntil(() => FormCacheService.getCachedFormTemplateWrapper('t2')) // visitors' templates are there before
  vi.spyOn(NotificationFactory, 'unexpectedError').mockReturnValue()
})

/**
 * Runs useNewForm in a scope of its own and stops it when the test ends, also after a failure. A
 * second call for the same template gives a separate page, like one opened later. The callback
 * that the page would pass does nothing here.
 */
function onPage(templateId: string) {
  const page = effectScope()
  onTestFinished(() => page.stop())
  return page.run(() => useNewForm(templateId, () => undefined))!
}
/**
 * Reads the backend, not the page: the ids of a template's forms that still stand at INIT. A
 * second draft made by mistake would show here as a second id.
 */
const drafts = (templateId: string) =>
  [...formsOf(backend.tenant()).forms.values()]
    .filter((form) => form.templateId === templateId && form.flowState === 'INIT')
    .map(({ id }) => id)

test('who comes back goes on with their draft, and a failed look-up makes no second one', async () => {
  const page = onPage('t2')
  // Lets the look-up of an existing draft fail. The page must stay shut and create nothing, or f22
  // would have a rival at the next attempt.
  await backend.cause('fail', { status: 500, match: '/state/init' })
  await page.open()
  expect([page.isOpen.value, drafts('t2')]).toEqual([false, ['f22']])
  expect(NotificationFactory.unexpectedError).toHaveBeenCalled()
  await page.open()
  expect([page.isOpen.value, page.draft.value?.form.id]).toEqual([true, 'f22'])
})

test('without a line people go on with their draft, also in the next run, but not with one that was sent', async () => {
  const { send } = transport
  // The transport is shared with the other tests, so its send is put back even if an assertion
  // fails on the way.
  onTestFinished(() => void (transport.send = send))
  const place = (page: ReturnType<typeof onPage>) => page.draft.value?.form.items.find(({ id }) => id === 't2place')
  const first = onPage('t2')
  await first.open()
  place(first)!.value = 'Lift 3'
  // Saves the words while requests still get through; from the next line on each is answered with
  // status 0, as without a connection.
  await first.draft.value!.flush()
  transport.send = () => Promise.resolve({ status: 0, headers: {} })
  formAssignments.restore() // as the next run does
  const next = onPage('t2')
  await next.open()
  expect([next.isOpen.value, place(next)?.value, next.draft.value!.wasSaved]).toEqual([true, 'Lift 3', true])

  transport.send = send
  // The form is passed on over the real transport, which is then cut off again. A draft kept in
  // the browser is out of date by now, so the page must stay shut rather than offer a sent form
  // for writing.
  await next.draft.value!.passOn({
    formId: 'f22',
    flowState: 'INIT',
    actionType: 'FORWARD',
    recipientIds: ['t2first'],
  })
  transport.send = () => Promise.resolve({ status: 0, headers: {} })
  const last = onPage('t2')
  await last.open()
  expect(last.isOpen.value).toBe(false)
})

test('a draft of an older version gives way to a new one with its answers when its author agrees, or has written nothing', async () => {
  const { forms } = formsOf(backend.tenant())
  // Version 0 makes f22 older than the template. A refusal keeps f22 open; agreement leaves a
  // single draft with a new id and version 1, into which 'Halle 2' has come along.
  forms.set('f22', { ...forms.get('f22')!, templateVersion: 0 })
  const confirm = vi.spyOn(ZvPopupService, 'confirm').mockResolvedValueOnce(false)
  const page = onPage('t2')
  await page.open()
  expect(page.draft.value?.form.id).toBe('f22')
  confirm.mockResolvedValueOnce(true)
  await page.open()
  expect(drafts('t2')).toEqual([page.draft.value?.form.id])
  expect(page.draft.value?.form).toMatchObject({ templateVersion: 1, items: [{ value: 'Halle 2' }, {}, {}, {}, {}] })

  const [empty] = drafts('t2') as [string]
  const { items } = forms.get(empty)!
  // Makes the new draft outdated as well, this time without any answers: it is replaced with no
  // question, so the count of confirm stays at 2.
  forms.set(empty, {
    ...forms.get(empty)!,
    templateVersion: 0,
    items: items.map(({ value: _value, ...item }) => item),
  })
  await page.open()
  expect(confirm).toHaveBeenCalledTimes(2)
  expect(drafts('t2')).not.toContain(empty)
})

test('a draft of an older version is not taken for an empty one when only this browser has its words', async () => {
  const { forms } = formsOf(backend.tenant())
  const empty = forms.get('f22')!.items.map(({ value: _value, ...item }) => item)
  forms.set('f22', { ...forms.get('f22')!, templateVersion: 0, items: empty })
  // The backend's copy of f22 has no values, but the browser's store has one. Going by the backend
  // alone, the draft would be replaced unasked and 'Hall 3' lost.
  zvStorage.set('writtenForm/form/f22/INIT', { edited: { 'item/t2place': { value: 'Hall 3' } }, before: {} })
  const confirm = vi.spyOn(ZvPopupService, 'confirm').mockClear().mockResolvedValue(false)
  const page = onPage('t2')
  await page.open()
  expect([drafts('t2'), confirm.mock.calls.length]).toEqual([['f22'], 1])
  expect(page.draft.value!.form.items).toContainEqual(expect.objectContaining({ id: 't2place', value: 'Hall 3' }))
})

test('whoever writes while questions are changed is told before it is sent, and goes on with all answers', async () => {
  const { templates } = formsOf(backend.tenant())
  const told = vi.spyOn(ZvPopupService, 'alert').mockClear().mockResolvedValue(true)
  const page = onPage('t2')
  await page.open()
  const answer = (id: string) => page.draft.value!.form.items.find((item) => item.id === id)
  Object.assign(answer('t2place')!, { value: 'Quay 1' })
  Object.assign(answer('t2what')!, { values: [null, 't2what2'] })
  Object.assign(answer('t2urgent')!, { value: 4 })
  const report = templates.get('t2')!
  // Only the version rises while the questions stay the same, so isCurrent gives true without an
  // alert.
  templates.set('t2', { ...report, version: 2 }) // other processors, say
  expect([await page.isCurrent(), told.mock.calls]).toEqual([true, []])

  const [place, what, ...others] = report.items
  const added = { ...place!, id: 't2who', title: { en: 'Who has seen it?' } }
  const cranes = ['t2what8', 't2what9'].map((id) => ({ id, index: 0, title: { en: 'Crane' } }))
  // The option t2what2 moves from place 1 to place 2: the first old choice goes, and two cranes
  // come before the rest. The values expected below therefore have four places, with its id in the
  // third.
  const choices = [...cranes, ...what!.choices!.slice(1)]
  const items = [place!, added, { ...what!, choices }, ...others.filter(({ id }) => id !== 't2urgent')]
  templates.set('t2', { ...report, version: 3, items })
  expect(await page.isCurrent()).toBe(false)
  expect(told.mock.calls[0]![1]).toContain('Who has seen it?')
  expect([answer('t2place')!.value, answer('t2who')!.value]).toEqual(['Quay 1', undefined])
  expect(answer('t2what')!.values).toEqual([null, null, 't2what2', null])
  expect(page.draft.value!.leftAnswers.map(({ id, value }) => [id, value])).toEqual([['t2urgent', 4]])
  // The call before has already put the draft on the new version, so asking again finds nothing to
  // tell. The old draft may leave the backend a little later, hence the wait below.
  expect(await page.isCurrent()).toBe(true)
  await vi.waitFor(() => expect(drafts('t2')).toEqual([page.draft.value!.form.id]))
})

test('the answers in a grid come along to a new version with other rows, unless one of them has none any more', async () => {
  const { templates } = formsOf(backend.tenant())
  const page = onPage('t3')
  await page.open()
  const grid = () => page.draft.value!.form.items.find(({ id }) => id === 't3grid')!
  const [ships, cranes, history] = grid().rows!
  chooseColumn(grid(), cranes!, grid().columns![1])
  // Gives the grid other rows and raises the version, so that each call leaves the open draft
  // outdated once more.
  const change = (rows: FormOption[]) => {
    const contact = templates.get('t3')!
    const items = contact.items.map((item) => (item.id === 't3grid' ? { ...item, rows } : item))
    templates.set('t3', { ...contact, version: contact.version + 1, items })
  }
  // The row of cranes keeps its id but goes from place 1 to place 2. The expected entry lies at 2
  // and not at 9: the place in the list decides, not the index field.
  change([{ ...ships!, id: 't3tugs' }, history!, { ...cranes!, index: 9 }])
  expect([await page.isCurrent(), chosenColumn(grid(), cranes!)]).toEqual([false, 't3gridc2'])
  expect(grid().values).toEqual([null, null, { rowId: 't3gridr2', columnId: 't3gridc2' }])
  expect(page.draft.value!.leftAnswers).toEqual([])
  // Now the answered row itself is missing, so the grid is expected among leftAnswers, with no
  // column chosen.
  change([ships!, history!])
  expect([await page.isCurrent(), chosenColumn(grid(), cranes!)]).toEqual([false, undefined])
  expect(page.draft.value!.leftAnswers).toMatchObject([{ id: 't3grid' }])
})

test('a survey that has become anonymous while it was written goes out so, with the text of its sender', async () => {
  await backend.signOutHere()
  await backend.signInHere('lea')
  await vi.waitUntil(() => FormCacheService.getCachedFormTemplateWrapper('t7'))
  const { templates } = formsOf(backend.tenant())
  const page = onPage('t7')
  await page.open()
  page.draft.value!.form.title = { en: 'Lunch' }
  const survey = templates.get('t7')!
  templates.set('t7', { ...survey, version: survey.version + 1, anonymous: { ...survey.anonymous, L1: true } })
  // The two awaits run in order: the first meets the newer template and moves the draft over, the
  // second finds it current. The sender's title stays, while the anonymity comes from the
  // template.
  expect([await page.isCurrent(), await page.isCurrent()]).toEqual([false, true])
  expect(page.draft.value!.form).toMatchObject({ title: { en: 'Lunch' }, anonymous: { L1: true } })
})

test('the answers of a preview are there again, also when the server was away meanwhile', async () => {
  const page = onPage('t3')
  await page.open()
  const { form, finish } = page.draft.value!
  form.items[0]!.value = 'More light'
  const grid = form.items.find(({ id }) => id === 't3grid')!
  chooseColumn(grid, grid.rows![1]!, grid.columns![0])
  finish()
  // With the sent preview deleted and a form request made to fail, the answers can't be read back
  // from the backend; they have to come from what the page has kept.
  formsOf(backend.tenant()).forms.delete(form.id)
  await backend.cause('fail', { status: 500, match: '/flow/v1/form' })
  page.sent({ formId: form.id, templateId: 't3', flowState: 'L1', isPreviewForm: true })
  expect([page.isOpen.value, page.isPreparing.value]).toEqual([false, false])
  await page.open() // at once, while the next form is still being created
  const { items } = page.draft.value!.form
  expect(items[0]!.value).toBe('More light')
  expect(
    chosenColumn(
      items.find(({ id }) => id === 't3grid')!,
      grid.rows![1]!,
    ),
  ).toBe('t3gridc1')
  // The preview is gone and the quick open has not led to a second draft beside the one being
  // created.
  expect(drafts('t3')).toEqual([page.draft.value?.form.id])
})

test('a campaign begins with the text that its template has by now, and is no older version when it is opened again', async () => {
  await FormCacheService.clearCache()
  const { templates } = formsOf(backend.tenant())
  const description = { en: '<p>Helmets everywhere</p>' }
  templates.set('t6', { ...templates.get('t6')!, version: 2, description, startRestriction: null })
  const confirm = vi.spyOn(ZvPopupService, 'confirm').mockClear().mockResolvedValue(false)
  const page = onPage('t6')
  await page.open()
  // Opening again would bring up the question about an older version if the draft carried another
  // one than the template's 2.
  await page.open()
  expect(page.draft.value?.form.description).toEqual(description)
  expect(confirm).not.toHaveBeenCalled()
})

test('no form opens that could not be sent, though the page did not know of the limit yet', async () => {
  await FormCacheService.clearCache()
  const { templates } = formsOf(backend.tenant())
  const holiday = templates.get('t1')! // Tom has asked before
  templates.set('t1', { ...holiday, config: { ...holiday.config, oncePerUser: true } })
  const page = onPage('t1')
  await page.open()
  // A refused form must not leave a draft behind in the backend either.
  expect([page.isOpen.value, drafts('t1')]).toEqual([false, []])
})

test.each([
  ['sent from another device without the last words stays open with them', 'Hall 9', ['Hall 9']],
  ['sent from another device as it is here closes', 'Hall 8', []],
])('a form that was %s, and no second one is offered where there may be only one', async (_, last, left) => {
  const { templates, forms } = formsOf(backend.tenant())
  const report = templates.get('t2')!
  templates.set('t2', { ...report, config: { ...report.config, oncePerUser: true } })
  // With f21 still there, Tom would have used up the one form that oncePerUser allows, and the
  // page would not open.
  forms.delete('f21') // Tom's first one
  const told = vi.spyOn(ZvPopupService, 'alert').mockClear().mockResolvedValue(true)
  const page = onPage('t2')
  await page.open()
  const draft = page.draft.value!
  // Plays the other device: a separate copy of f22 is given 'Hall 8', saved and passed on, while
  // the open draft still has the old words.
  const elsewhere = await FormDataService.loadForm('f22')
  elsewhere.items.find(({ id }) => id === 't2place')!.value = 'Hall 8'
  await FormDataService.updateForm(elsewhere)
  await FormDataService.processForm({
    formId: 'f22',
    flowState: 'INIT',
    actionType: 'FORWARD',
    recipientIds: ['t2first'],
  })
  const place = draft.form.items.find(({ id }) => id === 't2place')!
  place.value = last
  await draft.flush()
  // 'Hall 9' differs from what was sent, so the page stays open, an alert comes and the words are
  // kept in leftAnswers, while the field itself shows 'Hall 8'. With 'Hall 8' typed here too
  // nothing would be lost, and the page closes without a word.
  const isOpen = left.length > 0
  expect([page.isOpen.value, told.mock.calls.length > 0, place.value]).toEqual([isOpen, isOpen, 'Hall 8'])
  expect(draft.leftAnswers.map(({ value }) => value)).toEqual(left)
  const isOffered = () => !FormCacheService.getCachedFormTemplateWrapper('t2')!.formTemplate.disabledForUser
  await vi.waitFor(() => expect(isOffered()).toBe(false))
})
