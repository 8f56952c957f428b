import { is } from 'quasar'
import { effectScope, reactive, toRaw, watch } from 'vue'
import { appEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import type { Id } from '@/shell/records'
import { sameSession, watchSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { tellIfImpossible } from '@/ui/modal/tellIfImpossible'
import { askBeforeReload } from '@/ui/utilities/leaveWarning'
import { hasAnswer } from '../data/answers'
import type { FormAction, FormInstance, FormItem } from '../data/Form'
import * as formAssignments from '../data/formAssignments'
import { FormCacheService } from '../data/FormCacheService'
import { FormDataService } from '../data/FormDataService'
import { ALREADY_SENT } from '../data/formInstances'
import * as formSteps from '../data/formSteps' // with what sends a form, whose line can be lost while it is open
import { isWaiting, unsentForms } from '../data/unsentForms'
import { filesOf, putFilesBack } from '../question/FilesAnswerController'
import { createAutosave } from './autosave'
import { passDraftOn, sendDraft, type DraftWork, type Phase } from './draftSteps'
import { keepWords } from './keptWords'
import { isComposed, isReadOnly } from './questionRules'
import { createSaveWarning } from './saveWarning'
import { followServer } from './serverContent'
import { tabCopy } from './tabCopy'
import { keptBy } from './tellStep'
import { tellWhatBecame } from './whatBecame'
import { contentOf, restoreContent, unansweredContentOf, type WrittenContent } from './writtenContent'

export interface FormDraft {
  /** The form as it is edited. Everything that shows or edits it shares this object and may write into it. */
  readonly form: FormInstance
  /** The server doesn't have everything yet; typed text that an editor still holds back counts as well. */
  readonly isChanged: boolean
  readonly isSaving: boolean
  /** It is being sent, and its writer doesn't wait for that: words from now on wouldn't go along. */
  readonly isOnItsWay: boolean
  /** Some answers of this stage were saved, also in an earlier visit to a form that isn't sent yet. */
  readonly wasSaved: boolean
  /** How many answers and texts have files on their way: the form goes out with them. */
  uploads: number
  /** A file couldn't be uploaded since the form was sent: it doesn't go out without it. */
  hasLostFile: boolean
  /** No answer has come a moment ago: nobody waits for the next one. */
  readonly isOutOfReach: boolean
  /** An editor has text that it will hand over in a moment. */
  isTyping: boolean
  /** Answers that found no place any more when the form had gone on meanwhile: people can copy them. */
  readonly leftAnswers: FormItem[]
  /** Waits for the files that are on their way. */
  filesArrived(): Promise<void>
  /** Saves at once what isn't saved yet, for whoever leaves the form. */
  flush(): Promise<void>
  /** Shows what was answered on another device meanwhile, for whoever comes back to the form. */
  refresh(): Promise<void>
  /**
   * For a step that sends the form: saves of its own would get in its way. With a result the form has gone, else it is
   * edited on.
   */
  send<Result>(step: () => Promise<Result | undefined>, isRejection?: boolean): Promise<Result | undefined>
  /**
   * Takes a step with all that is written, and gives the form after it. It can be called again after a lost answer: nothing
   * comes of that twice. Gives nothing once it isn't wanted any more. Tells nobody of a failure.
   */
  passOn(action: FormAction, isWanted?: () => boolean): Promise<FormInstance | undefined>
  /** A copy as the server has the form, without what it lacks. */
  stored(): FormInstance
  /** The form has left the user's hands: nothing of it is saved any more. */
  finish(): void
  /**
   * Shows a form that has gone on without the user as it is now, and tells what still keeps them there: its next step, or words
   * that didn't go along, of which they have been told.
   */
  catchUp(): Promise<'step' | 'words' | undefined>
}

interface DraftOptions {
  /** Forms of visitors are only saved when they are sent. */
  isPublic?: boolean
}

/** Drafts with work left, by their forms: who opens such a form again goes on with the same draft. */
const unfinished = new Map<Id, { draft: FormDraft; hasLeft(): boolean }>()

/**
 * What a visitor has written and not sent: the start page forgets the screens that were open, but not their words, and phones
 * load the whole page anew that was left for another app.
 */
export function findUnsentForm(templateId: Id) {
  const open = [...unfinished.values()].find(({ draft, hasLeft }) => draft.form.templateId === templateId && !hasLeft())
  if (open) return open.draft
  const copy = tabCopy.find(templateId)
  if (!copy) return undefined
  const draft = openFormDraft(copy.form, { isPublic: true })
  putFilesBack(draft.form.items, copy.files)
  tabCopy.keep(copy.form, copy.files) // the draft has begun without them
  return draft
}

/**
 * Opens a form for editing. Changes are saved by themselves; until the server has them they are kept in this browser, and are
 * there again when the form is opened after a crash or an ended session.
 */
export function openFormDraft(source: FormInstance, { isPublic = false }: DraftOptions = {}): FormDraft {
  const open = unfinished.get(source.id)
  if (open && !open.hasLeft()) {
    if (source.histories.length > open.draft.form.histories.length) void open.draft.catchUp()
    return open.draft
  }

  const hasLeft = watchSession()
  const copy = JSON.parse(JSON.stringify(toRaw(source))) as FormInstance
  // Visitors get no answers back from the server.
  const content = isPublic ? unansweredContentOf(copy) : contentOf(copy)
  const kept = isPublic || !copy.id ? undefined : keepWords(copy, content)
  const leftAnswers = kept?.restore() ?? []

  const form = reactive(copy) as FormInstance
  const server = followServer(form, content)
  const saves = createAutosave(canSave, save)
  const warning = createSaveWarning(!is.deepEqual(contentOf(copy), content))
  let phase: Phase = 'open'
  const isOver = () => phase !== 'open'
  /** Steps that are being taken: one can still be on its way when the next begins. */
  let steps = 0
  let catchingUp: ReturnType<FormDraft['catchUp']> | undefined
  /** The form as it was sent elsewhere. */
  let sentForm: FormInstance | undefined

  const draft = reactive<DraftWork['draft']>({
    form,
    isChanged: false,
    isSaving: false,
    isOnItsWay: false,
    wasSaved: !keptBy(copy) && copy.items.some((item) => !isReadOnly(item, copy) && hasAnswer(item)),
    uploads: 0,
    hasLostFile: false,
    isOutOfReach: false,
    isTyping: false,
    leftAnswers,
    filesArrived,
    flush,
    refresh,
    send: (step, isRejection) => undisturbed(() => sendDraft(work, step, isRejection)),
    passOn: (action, isWanted) => undisturbed(() => passDraftOn(work, action, isWanted)),
    stored,
    finish,
    catchUp,
  })
  const work: DraftWork = {
    draft,
    server,
    isPublic,
    phase: () => phase,
    async catchNews() {
      await saves.ended()
      await catchingUp
      return takeNews()
    },
    close,
    withdrawWarning: warning.withdraw,
  }

  // The server only has a visitor's answers when they are sent, whichever screen is open meanwhile.
  const stopAsking = isPublic ? askBeforeReload(() => draft.isChanged) : undefined

  function canSave() {
    const isFree = !isOver() && !steps && !catchingUp && !unsentForms.find(form.id)
    const hasTitle = () => Object.values(form.title).some((text) => text !== undefined && text !== null)
    return Boolean(kept) && draft.isChanged && isFree && !hasLeft() && hasTitle()
  }

  /** Compares the form with what the server has. */
  function look(now = contentOf(form)) {
    // The form stays on screen for a moment when a session ends by itself: what is typed then is kept too.
    if (isOver() || (hasLeft() && UserService.signedIn())) return
    const saved = server.saved()
    draft.isChanged = !is.deepEqual(now, saved)
    if (draft.isChanged || draft.isSaving || draft.uploads || isWaiting(form.id))
      unfinished.set(form.id, { draft, hasLeft })
    else unfinished.delete(form.id)
    if (isPublic && !draft.isChanged) tabCopy.forget(form.id)
    else if (isPublic && !hasLeft()) tabCopy.keep(form, filesOf(form.items))
    kept?.keep(now, saved)
  }

  function changed(now?: WrittenContent) {
    look(now)
    saves.changed()
  }

  async function save() {
    draft.isSaving = true
    try {
      // A page that is left has time for one request. Without an answer the save itself tells what is wrong.
      if (!globalThis.document?.hidden) await takeNews().catch(() => undefined)
      await server.save(async () => (await FormCacheService.updateForm(form)).form)
      draft.wasSaved = true
      warning.saved()
      return true
    } catch (error) {
      await notSaved(error)
      return !ServerErrorService.badRequest(error)
    } finally {
      draft.isSaving = false
      look()
    }
  }

  async function notSaved(error: unknown) {
    const isThere = () => !ServerErrorService.notFound(error) && formSteps.mayStillSend(form)
    if ((error as Error).message === ALREADY_SENT) await catchUp() // also when the form was closed, and nobody else tells
    else if (await tellIfImpossible(error, isThere)) finish()
    else if (!hasLeft() && !ServerErrorService.endsSession(error)) warning.show(error)
  }

  async function flush() {
    look()
    await saves.ended() // it may lack the last words
    await saves.saveNow()
  }

  /**
   * Takes over what was answered on another device, by the same user or a colleague. Gives the form when it has gone on to
   * another state meanwhile: it takes nothing any more for the old one.
   */
  async function takeNews() {
    if (!kept || isOver() || hasLeft()) return undefined
    const before = server.saved()
    const newest = await sameSession(FormDataService.loadForm(form.id))
    const isOld = server.saved() !== before // saved meanwhile: the answer can be older than that
    if (isOld || isOver()) return undefined
    formAssignments.take(newest)
    if (newest.flowState !== form.flowState) return newest
    server.takeNews(newest, draft.isTyping || draft.uploads > 0)
    return undefined
  }

  async function refresh() {
    if ((await takeNews().catch(() => undefined)) && !steps) appEvents.send(ALREADY_SENT, { formId: form.id })
  }

  async function filesArrived() {
    if (draft.uploads)
      await new Promise((arrived) => effectScope(true).run(() => watch(() => !draft.uploads, arrived, { once: true })))
  }

  function catchUp() {
    catchingUp ??= seeWhatBecame().finally(() => {
      catchingUp = undefined
      changed()
    })
    return catchingUp
  }

  async function seeWhatBecame() {
    await filesArrived() // they belong to what was written
    const newest = isOver() ? undefined : await FormDataService.loadForm(form.id).catch(() => undefined)
    if (hasLeft()) return 'words'
    if (newest) formAssignments.take(newest)
    sentForm = newest ?? sentForm
    // Of a campaign or survey everybody has a form of their own by now: its sender keeps the editor with what was written.
    const goesOn = newest && !isComposed(form)
    if (goesOn) goOn(newest)
    else if (draft.isTyping || !server.isAllIn(newest)) phase = 'left behind'
    if (!goesOn || !newest.assignedToMe) finish()
    if (phase !== 'left behind' && !draft.leftAnswers.length) return isOver() ? undefined : 'step'
    await tellWhatBecame(sentForm, 'last_words_left')
    return 'words'
  }

  /** Takes over the form's next stage. */
  function goOn(newest: FormInstance) {
    const { flowState } = form
    const left = server.goOn(newest)
    if (!left.length) kept?.forget([flowState]) // else they are there once more when the form is opened again
    draft.leftAnswers.push(...left)
    draft.wasSaved = false
    changed()
  }

  /** Saves would get in the way of a step that sends the form. */
  async function undisturbed<Result>(step: () => Promise<Result>) {
    steps++
    try {
      return await step()
    } finally {
      steps--
      changed()
    }
  }

  function stored() {
    const copy = JSON.parse(JSON.stringify(toRaw(form))) as FormInstance
    restoreContent(copy, server.saved())
    return copy
  }

  /** It was sent with everything: what was left over has been seen. */
  function close() {
    finish()
    kept?.forget()
  }

  function finish() {
    if (!isOver()) phase = 'over'
    saves.stop()
    warning.withdraw()
    stopAsking?.()
    unfinished.delete(form.id)
    if (isPublic) tabCopy.forget(form.id)
    kept?.forget([form.flowState])
    Object.assign(draft, { isChanged: false, wasSaved: false })
  }

  // The saving isn't bound to a screen: a file that arrives when the form was left already is saved too.
  effectScope(true).run(() =>
    watch([() => contentOf(form), () => draft.uploads, () => unsentForms.find(form.id)], ([now]) => changed(now)),
  )
  changed()
  return draft
}
