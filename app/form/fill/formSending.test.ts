// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { beforeEach, expect, test, vi } from 'vitest'
import { formsOf } from '../../../backend/form/forms'
import type { FormAction } from '../data/Form'

const backend = useBackend()
// The tests change f22 and even unpublish its template, so none may begin with what another has
// left at the backend.
beforeEach(() => backend.cause('reset'))

const SAVE = 'PUT /service/flow/v1/form/f22'
const STEP = 'PUT /service/flow/v1/form/action'
const action: FormAction = { formId: 'f22', flowState: 'INIT', actionType: 'FORWARD', recipientIds: ['t2first'] }

/**
 * The modules are imported in here, not at the top: drafts, waiting forms and the outbox live in
 * module state, which thus isn't created before a client starts.
 */
async function start() {
  const { FormCacheService } = await import('../data/FormCacheService')
  const { FormDataService } = await import('../data/FormDataService')
  const { unsentForms } = await import('../data/unsentForms')
  const { openFormDraft } = await import('./formDraft')
  const { formSending } = await import('./formSending')
  const { toasts } = await import('@/ui/notices/toasts')
  const { popups } = await import('@/ui/modal/popups')
  FormCacheService.start()
  formSending.start()
  return {
    formSending,
    unsent: () => unsentForms.find('f22'),
    open: async () => openFormDraft(await FormDataService.loadForm('f22')),
    // A copy of what is shown at the moment of the call; later notices need another call.
    told: () => [...toasts, ...popups],
  }
}
/** Tom's damage report, in a browser of its own. */
async function openBrowser(stored?: Record<string, unknown>) {
  const browser = await backend.openClient('tom', start, stored)
  const write = (draft: Awaited<ReturnType<typeof browser.open>>, place: string) => {
    // Writes into the shared reactive form as an editor would, so the draft's own watcher notices
    // it.
    draft.form.items.find(({ id }) => id === 't2place')!.value = place
  }
  return { ...browser, write }
}

/**
 * Read from the backend's own data, past the client: state, number of steps taken, and place. An
 * untouched report gives ['INIT', 0, 'Halle 2'].
 */
const atServer = () => {
  const { flowState, histories, items } = formsOf(backend.tenant()).forms.get('f22')!
  return [flowState, histories.length, items.find(({ id }) => id === 't2place')!.value]
}

test.each([
  ['the form', SAVE],
  ['its step', STEP],
])('a form goes out once and with its last words when the app ends while %s is on its way', async (_, match) => {
  const { forms } = formsOf(backend.tenant())
  const report = forms.get('f22')!
  forms.set('f22', { ...report, stateMessages: { ...report.stateMessages, L1: { en: 'Please print it.' } } })
  const { open, write, formSending, stored } = await openBrowser()
  const draft = await open()
  write(draft, 'Hall 3')
  const answer = await backend.hold(match)
  void formSending.send(draft, action)
  await answer.asked()
  // Must come before the next two calls: takeBack() removes the waiting form and finish() forgets
  // the kept words, which would leave the next browser nothing to go on with.
  const left = stored()
  formSending.takeBack('f22') // this run has ended, and writes nothing more into later tests
  draft.finish()

  // Nobody opens the form here: starting the outbox with the stored entries has to be enough.
  const next = await openBrowser(left)
  const rest = () => Object.keys(next.stored()).filter((key) => /unsentForms|writtenForm/.test(key))
  await vi.waitFor(() => expect(rest()).toEqual([]))
  expect([atServer(), next.told()]).toMatchObject([['L1', 1, 'Hall 3'], [{ title: 'The form has been sent' }]])
  // Let go only after the expectations, so the second run had to manage without this answer.
  await answer.release()
})

test('who has waited in vain for news of a form doesn’t wait again when it is sent', async () => {
  const { open, formSending } = await openBrowser()
  const draft = await open()
  const answer = await backend.hold('GET /service/flow/v1/form/f22')
  // If sending still waits after two seconds, 'waits' wins the race and the expectation of nothing
  // fails.
  const waiting = new Promise<string>((resolve) => setTimeout(resolve, 2000, 'waits'))
  expect(await draft.send(() => Promise.race([formSending.send(draft, action), waiting]))).toBeUndefined()
  await answer.release()
  await vi.waitFor(() => expect(atServer().slice(0, 2)).toEqual(['L1', 1]))
})

test('a form that is taken back stays with its writer, though it is on its way', async () => {
  const { open, write, formSending, unsent } = await openBrowser()
  const draft = await open()
  write(draft, 'Hall 3')
  const answer = await backend.hold(SAVE)
  const sending = formSending.send(draft, action)
  await answer.asked()
  // Without its entry the step isn't wanted any more, so passOn() gives nothing although the save
  // is already under way.
  formSending.takeBack('f22')
  write(draft, 'Hall 4')
  await answer.release()
  expect(await sending).toBeUndefined()
  // With the entry gone canSave() allows autosaving again: the later words arrive, but no step is
  // taken.
  await vi.waitFor(() => expect(atServer()).toEqual(['INIT', 0, 'Hall 4']))
  await formSending.send(draft, action)
  expect([atServer(), unsent()]).toEqual([['L1', 1, 'Hall 4'], undefined])
})

test('what the server refuses while its writer is elsewhere keeps all answers, and nobody is disturbed', async () => {
  const { open, write, formSending, unsent, told } = await openBrowser()
  const draft = await open()
  write(draft, 'Hall 3')
  const news = await backend.hold('GET /service/flow/v1/form/f22')
  const sending = formSending.send(draft, action)
  await news.asked()
  formsOf(backend.tenant()).templates.get('t2')!.published = false
  await news.release()
  await expect(sending).rejects.toThrow('400')
  // 'Hall 3' with state INIT means that the answers were saved and only the step was refused. The
  // entry stays, marked as failed.
  expect([unsent(), told(), atServer()]).toMatchObject([{ hasFailed: true }, [], ['INIT', 0, 'Hall 3']])
  expect(await open()).toMatchObject({ form: { flowState: 'INIT' } })
})

test.each([
  ['goes out with its file', false, ['L1', 1, 'Hall 3']],
  ['does not go out without it when that is lost', true, ['INIT', 0, 'Halle 2']],
])('a form whose file is still on its way %s', async (_, isLost, expected) => {
  const { open, write, formSending } = await openBrowser()
  const draft = await open()
  // Counts as a file on its way; back at 0, filesArrived() resolves.
  draft.uploads++
  write(draft, 'Hall 3')
  const sending = formSending.send(draft, action).catch(() => 'refused')
  draft.hasLostFile = isLost
  draft.uploads--
  // With a lost file not even 'Hall 3' arrives, since canSave() is false while the form has an
  // entry in unsentForms.
  expect([(await sending) === 'refused', atServer()]).toEqual([isLost, expected])
})
