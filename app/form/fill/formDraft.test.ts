// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { nextTick } from 'vue'
import { afterEach, beforeEach, expect, it, onTestFinished, test, vi } from 'vitest'
import { draftOf, formsOf } from '../../../backend/form/forms'
import { appEvents } from '@/shell/events'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { UserService } from '@/shell/session/UserService'
import { notice } from '@/ui/modal/notice'
import { popups } from '@/ui/modal/popups'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { toasts } from '@/ui/notices/toasts'
import type { FormInstance } from '../data/Form'
import { FormCacheService } from '../data/FormCacheService'
import { FormDataService } from '../data/FormDataService'
import { openFormDraft, type FormDraft } from './formDraft'

/**
 * Requests in these tests go to this backend. A test can hold one, let it fail, or act as another
 * person, so a draft meets real answers in a chosen order.
 */
const backend = useBackend()
/**
 * The spy passes calls on to the real method until a test gives it another answer. `mockClear`
 * before each test forgets the calls but keeps such an answer, so a test that sets a lasting one
 * has to take it back with `mockReset`.
 */
const update = vi.spyOn(FormDataService, 'updateForm')
const SAVE = 'PUT /service/flow/v1/form/f22'

beforeEach(async () => {
  await backend.cause('reset')
  // Both lists belong to their modules and outlive a test. They are emptied in place because an
  // import can't be assigned anew, and the counts of toasts and popups further down start from
  // zero.
  for (const shown of [toasts, popups]) shown.splice(0)
  update.mockClear()
  await backend.signInHere('tom')
})
afterEach(() => backend.signOutHere())

/**
 * Loads past any open draft, so `stored` gives what the server has, not what is on the screen.
 */
const load = () => FormDataService.loadForm('f22')
const place = (form: FormInstance) => form.items.find(({ id }) => id === 't2place')!
/**
 * Assigns as an input field would and tells the draft nothing. Noticing the change is part of what
 * is tested, and where that has to happen before the next step a test waits for `nextTick`.
 */
const write = (draft: FormDraft, value: string) => (place(draft.form).value = value)
const stored = async () => place(await load()).value

it('what is written while a save runs is saved too, and until then nobody reads "saved"', async () => {
  const draft = openFormDraft(await load())
  const first = await backend.hold(SAVE)
  write(draft, 'Hall')
  void draft.flush()
  // Without this wait 'Hall 3' could still get into the first request, and no word would be
  // written during a save.
  await first.asked()
  write(draft, 'Hall 3')
  // Awaited after the release, as the held save has to end before this one can.
  const left = draft.flush() // as when the dialog closes
  await first.release()
  // The first save has ended by now and the second one runs. Someone who looked at the first alone
  // would read "saved" here although 'Hall 3' is still on its way.
  await vi.waitFor(() => expect(draft.isSaving && draft.isChanged).toBe(true))
  await left
  expect([await stored(), draft.isChanged, draft.wasSaved]).toEqual(['Hall 3', false, true])
})

it('saves by itself after the first word, then every five seconds, and what was refused only once it is changed', async () => {
  const draft = openFormDraft(await load())
  // Comes after the draft was opened, which needs the real method. From here on neither loading
  // nor saving uses the network, whose answers would not keep to the faked clock.
  vi.spyOn(FormDataService, 'loadForm').mockRejectedValue({ status: 0 })
  update.mockImplementation(async (form) => form)
  vi.useFakeTimers()
  onTestFinished(() => {
    vi.useRealTimers()
    update.mockReset()
    vi.mocked(FormDataService.loadForm).mockRestore()
  })
  /** What was saved at a moment, in milliseconds after the last one. */
  async function savedAfter(time: number) {
    update.mockClear()
    // The async form also lets promises settle between the timers, so that the end of one save can
    // set the timer of the next.
    await vi.advanceTimersByTimeAsync(time)
    return update.mock.calls.map(([form]) => place(form).value)
  }
  write(draft, 'Ha')
  // 400 ms are less than the 500 ms of SETTLE, so nothing is saved yet.
  expect([await savedAfter(400), await savedAfter(0)]).toEqual([[], []])
  write(draft, 'Hall')
  // Now 600 ms after 'Ha'. The second word has not started the wait again: the save came at 500 ms
  // and took the text as it was then, 'Hall'.
  expect(await savedAfter(200)).toEqual(['Hall'])
  write(draft, 'Hall 3')
  // The save at 500 ms puts the next one at 5500 ms. The clock stands at 600: 4800 more make 5400,
  // which is too early, and another 200 make 5600.
  expect([await savedAfter(4800), await savedAfter(200)]).toEqual([[], ['Hall 3']])

  update.mockRejectedValueOnce({ status: 400 })
  write(draft, 'Hall 4')
  // The refusal comes at about 10500 ms, after the usual pause. Status 400 means that the same
  // content would be refused again, so a whole minute brings no second attempt, and the draft
  // still counts as changed.
  expect([await savedAfter(5100), await savedAfter(60_000), draft.isChanged]).toEqual([['Hall 4'], [], true])
  write(draft, 'Hall 5')
  // The pause is long over, so only the 500 ms of SETTLE are left to wait.
  expect([await savedAfter(600), draft.isChanged]).toEqual([['Hall 5'], false])
})

it('who opens a form again before it is saved goes on with the same words', async () => {
  const old = await load()
  const draft = openFormDraft(old)
  const save = await backend.hold(SAVE)
  write(draft, 'Hall 4')
  const left = draft.flush()
  await save.asked()
  // The save is still held, so the server can't have given these words: they come from the draft
  // that was opened first. `old` itself was loaded before they were written.
  expect(place(openFormDraft(old).form).value).toBe('Hall 4')
  await save.release()
  await left
  expect(place(openFormDraft(await load()).form).value).toBe('Hall 4')
})

it('answers from another device stay, and come here with the next save, step or look', async () => {
  const draft = openFormDraft(await load())
  // Saves the whole form with one answer replaced, past the draft, as a second device would. The
  // draft learns of it when it next asks the server.
  const answerElsewhere = async (index: number, answer: object) => {
    const { items, ...form } = await load()
    await FormDataService.updateForm({
      ...form,
      items: items.map((item, at) => (at === index ? { ...item, ...answer } : item)),
    })
  }
  await answerElsewhere(1, { values: ['t2what1', null, null] })
  write(draft, 'Hall 10')
  await draft.flush()
  // The save from here has changed the place and kept the choice made elsewhere. Each empty object
  // fits any item, but the number of items has to be right.
  expect((await load()).items).toMatchObject([{ value: 'Hall 10' }, { values: ['t2what1', null, null] }, {}, {}, {}])
  expect(draft.form.items[1]!.values).toEqual(['t2what1', null, null])

  await answerElsewhere(0, { value: 'Hall 11' })
  await draft.refresh()
  // An answer that was taken over is no change of the user's own, so there is nothing to save.
  expect([place(draft.form).value, draft.isChanged]).toEqual(['Hall 11', false])

  await answerElsewhere(0, { value: 'Hall 12' })
  const news = await backend.hold('GET /service/flow/v1/form/f22')
  // The step gives the place as it is when the step runs. 'Hall 12' therefore shows that the news
  // was brought in before it, not after.
  const answer = draft.send(async () => place(draft.form).value)
  await news.asked()
  expect(notice.value?.kind).toBe('spinner') // on a slow line the button would seem to do nothing
  await news.release()
  expect([await answer, notice.value]).toEqual(['Hall 12', undefined])
})

it('a text from another device takes away no picture that is on its way into the one here', async () => {
  const { templates, forms } = formsOf(backend.tenant())
  forms.set('survey', draftOf(templates.get('t7')!, 'survey', 'u4'))
  const form = await FormDataService.loadForm('survey')
  const draft = openFormDraft(form)
  const written = draft.form.description
  // Counts as a file on its way. While it is, the description here must not be exchanged for the
  // one from the server, or the picture would have no text to arrive in.
  draft.uploads++
  await FormDataService.updateForm({ ...form, description: { en: 'Elsewhere' } })
  await draft.refresh()
  expect(draft.form.description).toEqual(written)
})

it('photos that were added or removed on two devices stay so', async () => {
  const token = await backend.signIn('tom')
  const upload = async (name: string) => {
    const body = new FormData()
    body.append('file', new Blob([name], { type: 'image/png' }), name)
    const address = `${backend.origin}/service/document/v1/template/t2/form/f22/item/t2photo/multipart`
    const headers = { 'X-TENANT-KEY': 'tellimora', 'X-AUTH-TOKEN': token }
    const answer = await fetch(address, { method: 'POST', headers, body })
    return ((await answer.json()) as { documentMetadata: { galleryId: string } }).documentMetadata.galleryId
  }
  const photos = ({ items }: FormInstance) => items.find(({ id }) => id === 't2photo')!
  const [one, two, three] = [await upload('1.png'), await upload('2.png'), await upload('3.png')]
  const [draft, elsewhere] = [openFormDraft(await load()), await load()]
  // The other device saves first, then the draft, which has not heard of it. The result is
  // compared as a set, since the order of the photos doesn't matter here, but the draft has to
  // show the same order as the server.
  const save = async (here: string[], there: string[]) => {
    photos(elsewhere).values = there
    await FormDataService.updateForm(elsewhere)
    photos(draft.form).values = here
    await draft.flush()
    const stored = photos(await load()).values
    expect(photos(draft.form).values).toEqual(stored)
    return new Set(stored)
  }
  expect(await save([one], [two])).toEqual(new Set([one, two]))
  // Both sides start from one and two. Here three was added, there two was removed, and both hold:
  // one and three are left. Taking either list whole would lose a photo or bring one back.
  expect(await save([one, two, three], [one])).toEqual(new Set([one, three]))
})

it('an answer that was taken back stays away, though the server had saved it without being heard', async () => {
  const draft = openFormDraft(await load())
  const before = place(draft.form).value as string
  write(draft, 'Hall 13')
  // The inner call reaches the real method, because the single replacement is used up by the outer
  // one. So the server has 'Hall 13' while the draft sees a failure.
  update.mockImplementationOnce(async (form) => {
    await FormDataService.updateForm(form)
    throw new Error('lost')
  })
  await draft.flush()
  // The text is again what the draft loaded at first, so it looks unchanged, yet the server holds
  // 'Hall 13'. The look before the step must not take that for news from elsewhere.
  write(draft, before)
  expect(await draft.send(async () => place(draft.form).value)).toBe(before)
})

it('a file that arrives after the form was opened again belongs to what is written there', async () => {
  const old = await load()
  const draft = openFormDraft(old)
  draft.uploads++
  // Gives the draft a moment to notice the upload before the same form is opened a second time.
  await nextTick()
  const again = openFormDraft(old)
  write(again, 'Hall 8')
  draft.form.items.find(({ id }) => id === 't2what')!.values = ['t2what1', null, null] // as a file does that is there now
  draft.uploads--
  await nextTick()
  await Promise.all([draft.flush(), again.flush()])
  const { items } = await load()
  expect(items).toMatchObject([{ value: 'Hall 8' }, { values: ['t2what1', null, null] }, {}, {}, {}])
})

it('saves nothing on its own while the form is sent, and goes on when it was not', async () => {
  const draft = openFormDraft(await load())
  const cancelled = await draft.send(async () => {
    write(draft, 'Hall 5')
    await draft.flush()
    // A save during the step could overtake the sending or follow it. The step gives undefined, as
    // when the user cancels, so the draft stays open and the next `flush` saves 'Hall 5'.
    expect(update).not.toHaveBeenCalled()
    return undefined
  })
  expect(cancelled).toBeUndefined()
  await draft.flush()
  expect(await stored()).toBe('Hall 5')

  // Any result other than undefined closes the draft, and what is written after that is not saved.
  await draft.send(async () => 'sent')
  write(draft, 'Too late')
  await draft.flush()
  expect(await stored()).toBe('Hall 5')
})

it('a failed save is told and tried again; a form that has gone is left alone', async () => {
  const draft = openFormDraft(await load())
  await backend.cause('fail', { status: 500, match: SAVE })
  write(draft, 'Hall 6')
  await draft.flush()
  expect([toasts.length, draft.isChanged]).toEqual([1, true])
  await draft.flush()
  expect([toasts.length, await stored()]).toEqual([0, 'Hall 6'])

  // Sends the form without the draft, which still takes it for open.
  await FormDataService.processForm({
    formId: 'f22',
    flowState: 'INIT',
    actionType: 'FORWARD',
    recipientIds: ['t2first'],
  })
  write(draft, 'Hall 7')
  const refusal = await backend.hold(SAVE)
  void draft.flush()
  await refusal.asked()
  // Begun while the save is under way whose refusal will show that the form has gone. The step
  // would give a text, so undefined proves that it did not run.
  const answer = draft.send(async () => 'sent a second time')
  await refusal.release()
  expect(await answer).toBeUndefined()
  expect([toasts.length, draft.isChanged, await stored()]).toEqual([0, false, 'Hall 6'])
})

it('of a server out of reach people are told once, and the form is saved as soon as it is there', async () => {
  const draft = openFormDraft(await load())
  // Holds for each call until `mockReset`, unlike the failure in the test before, which struck
  // once.
  update.mockRejectedValue({ status: 0 })
  write(draft, 'Hall 14')
  await draft.flush()
  expect(toasts).toHaveLength(1)
  expect(await draft.send(() => FormCacheService.doNextStepForForm(draft.form))).toBeUndefined()
  await draft.flush()
  // The toast about the failed save has given way to the popup of the failed step, and another
  // failed save adds nothing to it.
  expect([toasts.length, popups.length]).toEqual([0, 1])
  popups[0]!.answer()
  await draft.flush()
  expect([toasts.length, popups.length]).toEqual([0, 0])
  update.mockReset()
  await draft.flush()
  expect([await stored(), draft.wasSaved]).toEqual(['Hall 14', true])
})

it('who comes back to a form that was sent elsewhere is told before writing on', async () => {
  const heard: string[] = []
  const stop = appEvents.on('form_probably_already_sent', ({ formId }) => heard.push(formId))
  const draft = openFormDraft(await load())
  await draft.refresh()
  expect(heard).toEqual([])
  await FormDataService.processForm({
    formId: 'f22',
    flowState: 'INIT',
    actionType: 'FORWARD',
    recipientIds: ['t2first'],
  })
  await draft.refresh()
  expect(heard).toEqual(['f22'])
  stop()
})

it('what is typed in the moment in which a session ends is there after the next sign-in', async () => {
  const draft = openFormDraft(await load())
  // Not awaited yet: the word has to be written between the beginning and the end of the sign-out.
  const ended = UserService.signOut('expired')
  write(draft, 'Hall 9')
  await nextTick()
  await ended
  await backend.signInHere('tom')
  expect(place(openFormDraft(await load()).form).value).toBe('Hall 9')
})

/** A damage report that Tom and Jonas process in both stages: the costs only in the first one. Gives the way to the second. */
async function processTogether() {
  // Replaces template and form in the backend's own store, so it has to run before the draft is
  // loaded. The returned function passes the form on as u2, while Tom, who is u4, stays signed in
  // here.
  const { forms, templates } = formsOf(backend.tenant())
  const both = { userIds: ['u2', 'u4'], userGroupIds: [] }
  const report = forms.get('f22')!
  const recipients = { ...report.recipients, L2: [{ id: 'both', restriction: both }] }
  templates.set('t2', { ...templates.get('t2')!, recipients })
  const items = report.items.map((item) => ({
    ...item,
    writable: item.id === 't2cost' ? ['L1' as const] : ['L1' as const, 'L2' as const],
  }))
  forms.set('f22', { ...report, flowState: 'L1', startedBy: 'u5', receivers: { L1: both }, recipients, items })
  const body = { formId: 'f22', actionType: 'FORWARD', recipientIds: ['both'] }
  return () => backend.cause('act', { userId: 'u2', action: 'call', method: 'PUT', path: 'flow/v1/form/action', body })
}
const cost = (form: FormInstance) => form.items.find(({ id }) => id === 't2cost')!

// Each row gives the draft to look at afterwards: the same one after a save, or a new one after a
// sign-out and sign-in, when the first had no chance to save.
test.each([
  ['while it is open', (draft: FormDraft) => draft.flush().then(() => draft)],
  [
    'while nobody could save',
    async () => {
      await UserService.signOut('expired')
      await backend.signInHere('tom')
      return openFormDraft(await load())
    },
  ],
])('what was written in a form that goes on %s goes along, or can be copied', async (_when, meanwhile) => {
  const passOn = await processTogether()
  const draft = openFormDraft(await load())
  write(draft, 'Hall 14')
  cost(draft.form).value = '450 EUR'
  await nextTick()
  await passOn()
  const now = await meanwhile(draft)
  // The second stage may write the place but not the costs. So 'Hall 14' goes along, and the 450
  // EUR leave the form for `leftAnswers`, from where they can be copied.
  expect([now.form.flowState, place(now.form).value, cost(now.form).value]).toEqual(['L2', 'Hall 14', undefined])
  expect(now.leftAnswers).toMatchObject([{ id: 't2cost', value: '450 EUR' }])
  await now.flush()
  expect(await stored()).toBe('Hall 14')
})

test.each([
  ['u2', 'ABORT', 'Öztürk, Jonas has rejected the form in the meantime. Your last changes were not sent.'],
  ['u2', 'ACCEPT', 'Öztürk, Jonas has completed the form in the meantime. Your last changes were not sent.'],
  ['u4', 'ABORT', 'The form has been rejected in the meantime. Your last changes were not sent.'],
])(
  'who writes in a form that %s ends elsewhere (%s) learns what has happened',
  async (userId, actionType, expected) => {
    await ZvLanguageService.setLanguage('en')
    await processTogether()
    const { forms } = formsOf(backend.tenant())
    // With one stage, ACCEPT ends the form instead of passing it on.
    forms.set('f22', { ...forms.get('f22')!, flowType: 'LEVEL_ONE' })
    const draft = openFormDraft(await load())
    // The spy of an earlier test may still be in place with its calls, so they are cleared before
    // counting.
    const told = vi.spyOn(ZvPopupService, 'alert').mockClear()
    const body = { formId: 'f22', actionType }
    await backend.cause('act', { userId, action: 'call', method: 'PUT', path: 'flow/v1/form/action', body })
    write(draft, 'Hall 17')
    await draft.flush()
    expect(told.mock.calls.map(([, text]) => text)).toEqual([expect.stringContaining(expected)])
    expect(draft.leftAnswers).toMatchObject([{ id: 't2place', value: 'Hall 17' }])
  },
)

it('who is left behind twice hears of the last step each time', async () => {
  await ZvLanguageService.setLanguage('en')
  const passOn = await processTogether()
  const draft = openFormDraft(await load())
  const told = vi.spyOn(ZvPopupService, 'alert').mockClear()
  cost(draft.form).value = '450 EUR'
  await passOn()
  await draft.flush()
  const body = { formId: 'f22', actionType: 'ACCEPT' }
  await backend.cause('act', { userId: 'u2', action: 'call', method: 'PUT', path: 'flow/v1/form/action', body })
  write(draft, 'Hall 19')
  await draft.flush()
  expect(told.mock.calls.map(([, text]) => text)).toEqual([
    expect.stringContaining('has passed the form on'),
    expect.stringContaining('has completed the form'),
  ])
})

it('a file that arrives after its form has gone on is kept with the other words', async () => {
  const passOn = await processTogether()
  const draft = openFormDraft(await load())
  draft.uploads++
  write(draft, 'Hall 18')
  await passOn()
  const left = draft.flush()
  // The save has to set out before the file arrives, so that the file comes into a form that has
  // already gone on. `left` can't be awaited here, as the upload is still open.
  await vi.waitFor(() => expect(update).toHaveBeenCalled())
  cost(draft.form).value = 'bill.pdf' // as a file does that is there now
  draft.uploads--
  await left
  expect([place(draft.form).value, draft.leftAnswers.map(({ value }) => value)]).toEqual(['Hall 18', ['bill.pdf']])
})

it('the words of a survey that was sent without them stay, and its button says so each time', async () => {
  const { templates, forms } = formsOf(backend.tenant())
  templates.set('t7', { ...templates.get('t7')!, startRestriction: null })
  forms.set('survey', draftOf(templates.get('t7')!, 'survey', 'u4'))
  const draft = openFormDraft(await FormDataService.loadForm('survey'))
  const restriction = { userIds: ['u2'], userGroupIds: [] }
  const step = { formId: 'survey', flowState: 'INIT', actionType: 'FORWARD', restriction } as const
  await FormDataService.processForm(step)
  const told = vi.spyOn(ZvPopupService, 'alert').mockClear()
  draft.form.title.en = 'Soup for all'
  await draft.flush()
  popups.splice(0)
  const again = vi.fn<() => Promise<string>>()
  // The draft is 'left behind' by now, so `send` tells the user again and returns before the step.
  // That makes two alerts, and `again` is not called.
  expect(await draft.send(again)).toBeUndefined()
  expect([told.mock.calls.length, again.mock.calls, draft.form.title.en]).toEqual([2, [], 'Soup for all'])
})

it('who no longer has a form that they are writing in is told so once', async () => {
  await processTogether()
  const draft = openFormDraft(await load())
  const { forms } = formsOf(backend.tenant())
  // Takes Tom off the receivers, so that the form is no longer his although it still exists.
  forms.set('f22', { ...forms.get('f22')!, receivers: { L1: { userIds: ['u2'], userGroupIds: [] } } })
  const told = vi.spyOn(ZvPopupService, 'alert').mockClear()
  for (const words of ['Hall 15', 'Hall 16']) {
    write(draft, words)
    await draft.flush()
  }
  expect([told.mock.calls.length, toasts.length, draft.isChanged]).toEqual([1, 0, false])
  expect(place(draft.form).value).toBe('Hall 16') // to be copied
})

it('a rejection only holds for the stage that the user has seen', async () => {
  const passOn = await processTogether()
  const heard: unknown[] = []
  const stop = appEvents.on('form_probably_already_sent', (form) => heard.push(form))
  // The other person passes the form on while the question is open. The user agrees to reject the
  // first stage, but the form is in the second when the answer comes.
  vi.spyOn(ZvPopupService, 'confirm').mockImplementationOnce(() => passOn().then(() => true) as never)
  const { form, send } = openFormDraft(await load())
  await send(() => FormCacheService.rejectForm(form), true).catch(() => undefined)
  expect((await load()).flowState).toBe('L2')
  // Overruled, since the user wanted to reject and the form went on to L2 instead of being
  // cancelled.
  expect(heard).toEqual([{ formId: 'f22', isOverruled: true }])
  stop()
})
