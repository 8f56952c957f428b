// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { effectScope } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { appEvents } from '@/shell/events'
import { http } from '@/shell/http/http'
import { NavigationService } from '@/navigation/NavigationService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { UserCacheService } from '@/user/data/UserCacheService'
import { PermissionService } from '@/user/roles/PermissionService'
import { formsOf } from '../../../backend/form/forms'
import { FormCacheService } from '../data/FormCacheService'
import { FormDataService } from '../data/FormDataService'
import type { EditTemplateParameters } from '../dialogs'
import { editSettings } from './editSettings'
import { isUnfinished, newOption } from './questions'
import { prepareFlow } from './settings'
import { useEditTemplateController } from './EditTemplateController'

/**
 * Drives the template editor without its dialog, from a new draft through saving, publishing and
 * duplicating to two administrators who change the same template. The tests open an editor with
 * edit or editStored, change its template directly as the inputs would, and compare it with what
 * stored finds on the test backend. The spies for closing and for the question before saving are
 * shared by the whole file, so the setup before each test clears their calls. That question is
 * agreed to unless a test queues another answer.
 */
const backend = useBackend(() => {
  UserCacheService.start()
  FormCacheService.start()
})
const closeModal = vi.fn<() => void>()
const askFirst = vi.spyOn(PermissionService, 'showReallySaveDialogWithRestrictionWarningFormCampaignSurvey')
beforeEach(async () => {
  await backend.cause('reset')
  await backend.signInHere('mara')
  // Comes after the sign-in, so that calls made until then don't count either. Tests that look at
  // the last call or at the number of calls depend on it.
  vi.clearAllMocks()
  vi.spyOn(NotificationFactory, 'unexpectedError').mockReturnValue()
  // The standing answer. A refusal queued with mockReturnValueOnce is used up by one question, and
  // the next is agreed to again.
  askFirst.mockReturnValue(Promise.resolve(true) as never)
})

/**
 * The scope gives the watchers and listeners of the editor an owner, as a component would. Its run
 * returns undefined only once the scope is stopped, hence the assertion.
 */
const edit = (parameters: EditTemplateParameters) =>
  effectScope().run(() => useEditTemplateController(parameters, closeModal, async () => undefined))!
const stored = (id: string) => formsOf(backend.tenant()).templates.get(id)!
async function editStored(id: string) {
  // Two calls in a row give two editors that start from the same stored state, which the tests
  // with a colleague rely on.
  const all = await FormCacheService.loadFormTemplatesForAdminRealm()
  return edit({ formTemplate: all.find((template) => template.id === id) })
}

test('a new survey is a draft at once; after a refused save every word is still there', async () => {
  const editor = edit({ type: 'survey' })
  await editor.start()
  const { template } = editor
  expect(stored(template.id!)).toMatchObject({
    published: false,
    items: [{ choices: [{ title: { en: 'Option 1' } }] }],
  })
  expect(editor.openKey).toBe(template.items[0]!.id)

  // A blank text counts as a missing translation: the alert has to name German.
  template.title = { en: 'Shifts', de: ' ' }
  template.items[0]!.choices![0]!.title.en = 'Early'
  const alert = vi.spyOn(ZvPopupService, 'alert').mockReturnValue(Promise.resolve(true) as never)
  await editor.publish()
  // The empty list shows that publishing stops at the missing text before it asks anything.
  expect([alert.mock.lastCall![0], askFirst.mock.calls]).toEqual([expect.stringContaining('German'), []])

  template.title.de = 'Schichten'
  await backend.cause('fail', { status: 500, match: `template/${template.id}` })
  await editor.publish()
  // After the refusal the dialog stays open, and published is false again although publishing was
  // tried.
  expect([closeModal.mock.calls, template.title.en, template.published]).toEqual([[], 'Shifts', false])
  await editor.publish()
  expect(closeModal).toHaveBeenCalledWith('form_template_updated_or_created')
  expect(askFirst.mock.lastCall![3]).toBeUndefined() // nothing has been sent that could stay as it is
  expect(stored(template.id!)).toMatchObject({ published: true, title: { en: 'Shifts', de: 'Schichten' } })
})

test('whoever writes before the server has the new form keeps the words', async () => {
  const editor = edit({ type: 'form' })
  // Not awaited yet, so the title is written while the request for the new form is still running.
  const start = editor.start()
  editor.template.title.en = 'Inspection'
  await start
  const { id, title, items } = editor.template
  // The answer must not overwrite the title, but the items have to be those of the server, with
  // their ids.
  expect([title.en, items]).toEqual(['Inspection', stored(id!).items])
  await editor.save()
  expect(stored(id!).title.en).toBe('Inspection')
})

test('words written into a new form that the server has refused or not yet answered are saved with it', async () => {
  const editor = edit({ type: 'form' })
  await backend.cause('fail', { status: 500, match: 'flow/v1/template' })
  const start = editor.start()
  editor.template.title.en = 'Inspection'
  await start
  expect([editor.template.id, closeModal.mock.calls]).toEqual([undefined, []])
  const again = editor.start()
  // When save is called, the second start is still running and the template has no id. Both have
  // to end in one stored form and one closing.
  await Promise.all([again, editor.save()])
  expect(closeModal).toHaveBeenCalledExactlyOnceWith('form_template_updated_or_created')
  expect(stored(editor.template.id!).title.en).toBe('Inspection')
})

test('words written while the answer to a new form was lost stay when the server gives the form as it first came', async () => {
  const { post } = http
  let made: unknown
  // The first request reaches the backend, but its answer is kept and an error thrown instead.
  // Each later post gets that kept answer without reaching the backend, so the title cannot arrive
  // with a repeated post.
  const sending = vi.spyOn(http, 'post').mockImplementation(async (...request) => {
    if (made) return made as never
    made = await post(...request)
    throw new Error('lost')
  })
  const editor = edit({ type: 'form' })
  const start = editor.start()
  editor.template.title.en = 'Inspection'
  await start
  await editor.save()
  sending.mockRestore()
  expect(stored(editor.template.id!).title.en).toBe('Inspection')
})

test('a new template that nobody has touched closes without a question', async () => {
  const editor = edit({ type: 'form' })
  // What start fills in by itself, such as a first option, must not count as a change.
  await editor.start()
  await editor.cancel()
  expect(closeModal).toHaveBeenCalledOnce()
})

test('a duplicate is a draft whose parts are all its own; when it fails, the original is edited on', async () => {
  const editor = await editStored('t7')
  const original = stored('t7')
  editor.template.title.en = 'Lunch'
  await backend.cause('fail', { status: 500, match: 'flow/v1/template' })
  await editor.duplicate()
  // The failed attempt leaves the editor on t7, with the title that isn't saved yet.
  expect([editor.template.id, editor.template.title.en, closeModal.mock.calls]).toEqual(['t7', 'Lunch', []])

  await editor.duplicate()
  const { id } = editor.template
  // The editor has moved on to the copy, which takes the unsaved title along, while t7 stays as it
  // was.
  expect([stored('t7'), stored(id!).title.en, stored(id!).published]).toEqual([original, '[Copy] Lunch', false])
  // Collects the ids at any depth of the items and recipients by searching their JSON, so nested
  // choices are covered too.
  const idsOf = (templateId: string) =>
    [...JSON.stringify([stored(templateId).items, stored(templateId).recipients]).matchAll(/"id":"(\w+)"/g)].map(
      ([, partId]) => partId,
    )
  // Without this the next check would also pass for a copy whose parts have no ids at all.
  expect(idsOf(id!)).toHaveLength(idsOf('t7').length)
  expect(idsOf(id!).filter((partId) => idsOf('t7').includes(partId))).toEqual([])
})

test('what the server has stored is saved, also when the lists cannot be loaded after it', async () => {
  const editor = await editStored('t7')
  // Queued after the template was opened, so that the rejection is left for the loading that
  // follows the save.
  vi.spyOn(FormDataService, 'loadFormTemplates').mockRejectedValueOnce(new Error('offline'))
  await editor.save()
  expect(closeModal).toHaveBeenCalledWith('form_template_updated_or_created')
})

test('what another administrator has saved meanwhile stays, unless it was changed here too', async () => {
  const [editor, other] = [await editStored('t7'), await editStored('t7')]
  other.template.title.en = 'Lunch'
  other.template.items[0]!.title.en = 'How often?'
  await other.save()
  // Taken before reverse, which changes the array in place: afterwards the first question is the
  // last one.
  const [first, second] = editor.template.items
  editor.template.items.reverse()
  second!.title.en = 'How good?'
  await editor.save()
  const { title, items } = stored('t7')
  // The colleague's wording has to follow its question to the new place. Matched by position, it
  // would end up on another question.
  expect([title.en, items.at(-1)!.title.en, items.at(-2)!.title.en]).toEqual(['Lunch', 'How often?', 'How good?'])
  expect(items.at(-1)!.id).toBe(first!.id)

  const [mine, theirs] = [await editStored('t7'), await editStored('t7')]
  theirs.template.description.en = 'Theirs'
  await theirs.save()
  mine.template.description.en = 'Mine'
  // Both have changed the same text, so somebody has to decide. A refusal keeps the stored text
  // and the editor's own, and the next save asks again.
  const question = vi.spyOn(ZvPopupService, 'confirm').mockResolvedValueOnce(false)
  await mine.save()
  expect(stored('t7').description.en).toBe('Theirs')
  question.mockResolvedValueOnce(true)
  await mine.save()
  expect([stored('t7').description.en, question.mock.calls.length]).toEqual(['Mine', 2])
})

test('what was changed in a draft reaches nobody unasked when another administrator has published it meanwhile', async () => {
  const { id } = await FormCacheService.createFormTemplate({ ...stored('t7'), published: false })
  const [editor, other] = [await editStored(id), await editStored(id)]
  await other.publish()
  editor.template.title.en = 'Half written'
  // Queued only after the colleague has published, since publishing asks through the same spy and
  // would use up the refusal.
  askFirst.mockReturnValueOnce(Promise.resolve(false) as never)
  await editor.save()
  expect([stored(id).published, stored(id).title.en]).toEqual([true, stored('t7').title.en])
})

test('nothing that others use is taken from them unasked, and the question says what goes with it', async () => {
  const editor = await editStored('t7')
  // The fourth argument of the question is the key of its body text.
  const bodies = () => askFirst.mock.calls.map(([, , , body]) => body)
  askFirst.mockReturnValueOnce(Promise.resolve(false) as never)
  await editor.save()
  askFirst.mockReturnValueOnce(Promise.resolve(false) as never)
  await editor.unpublish()
  const body = 'add-or-edit-form-template.popup.body'
  expect(bodies()).toEqual([`${body}.sent_ones_stay`, `${body}.unpublish-form-template`])
  expect(stored('t7').published).toBe(true)
  await editor.unpublish()
  expect(stored('t7').published).toBe(false)

  const trip = edit({})
  await trip.start()
  trip.template.title.en = 'Trip'
  askFirst.mockReturnValueOnce(Promise.resolve(false) as never)
  trip.template.items[0]!.title.en = 'Seats in your car'
  await trip.publish()
  // A second untouched choice makes the question count as finished, like Option 1 with Option 2 in
  // the table below. The next publish then gets as far as the missing recipients.
  trip.template.items[0]!.choices!.push(newOption('option', 1, 'en'))
  await trip.publish()
  expect(bodies().slice(-2)).toEqual([`${body}.publish-unfinished-question`, `${body}.publish-without-recipients`])
})

// A lone choice is unfinished, and so is a default name left among written ones. Its number
// needn't fit its place: Option 4 stands second in the third row. When all of several choices have
// default names, nothing is taken for forgotten.
test.each([
  [['Option 1'], true],
  [['Yes', 'No', 'Option 3'], true],
  [['Yes', 'Option 4', 'No', 'Option 5'], true],
  [['Yes', 'No'], false],
  [['Option 1', 'Option 2'], false],
])('a choice between %j is unfinished: %j', (names, expected) => {
  const choices = names.map((en, index) => ({ ...newOption('option', index, 'en'), title: { en } }))
  expect(isUnfinished({ type: 'DROP_DOWN', title: { en: 'Which?' }, choices })).toBe(expected)
})

test('what a colleague writes while the question before saving is open stays, unless the user agrees', async () => {
  const [mine, theirs] = [await editStored('t7'), await editStored('t7')]
  theirs.template.description.en = 'Theirs'
  mine.template.description.en = 'Mine'
  // The colleague saves after this save has begun and before its question is answered. A
  // comparison made only before the question would miss that change and overwrite it.
  askFirst.mockImplementationOnce((() => theirs.save().then(() => true)) as never)
  const question = vi.spyOn(ZvPopupService, 'confirm').mockResolvedValueOnce(false)
  await mine.save()
  expect([stored('t7').description.en, question.mock.calls.length]).toEqual(['Theirs', 1])
})

test('settings that are being changed when the session ends are there again', () => {
  // Every item starts readable in INIT alone, so that the L2 checked at the end must have been
  // added since.
  const items = stored('t1').items.map((item) => ({ ...item, readable: ['INIT' as const] }))
  const template = { ...stored('t1'), flowType: 'LEVEL_ONE' as const, items }
  const scope = effectScope()
  const { copy } = scope.run(() => editSettings(template, closeModal))!
  copy.flowType = 'LEVEL_TWO'
  // Has to follow the change of the flow type, and the next line already needs a first entry in
  // the recipients of L2.
  prepareFlow(copy)
  copy.recipients.L2![0]!.restriction.userIds = ['u2']
  copy.stateMessages.CONFIRM.en = 'Thank you'
  // Sent before the scope stops, while the settings can still react to it.
  appEvents.send('close-all-modals', { automaticSignOut: true })
  scope.stop()

  const again = effectScope().run(() => editSettings(template, closeModal))!
  expect(again.copy).toMatchObject({
    flowType: 'LEVEL_TWO',
    recipients: { L2: [{ restriction: { userIds: ['u2'] } }] },
    stateMessages: { CONFIRM: { en: 'Thank you' } },
  })
  expect(again.copy.items.every(({ readable }) => readable.includes('L2'))).toBe(true)
})

test.each([
  ['survey', true],
  ['campaign', true],
  ['form', false], // others fill it in
] as const)('publishing a %s leads on to sending it: %s', async (type, isSent) => {
  const question = vi.spyOn(ZvPopupService, 'confirm').mockResolvedValue(true)
  const leave = vi.spyOn(NavigationService, 'navigateToNewForm').mockReturnValue()
  const editor = edit({ type })
  await editor.start()
  // Has no German entry at all, which can be published, unlike the blank one in the first test.
  editor.template.title = { en: 'Shifts' }
  await editor.save()
  expect(question).not.toHaveBeenCalled()
  await editor.publish()
  // Leaves one more microtask for what follows the agreed question, in case publish resolves
  // before it.
  await Promise.resolve()
  expect(leave.mock.calls).toEqual(isSent ? [[editor.template.id]] : [])
})
