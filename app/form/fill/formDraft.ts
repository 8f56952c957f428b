import { is } from 'quasar'
import { effectScope, reactive, toRaw, watch } from 'vue'
import { InAppNotificationService } from '@/notification/InAppNotificationService'
import { appEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { inTime } from '@/shell/outbox/inTime'
import type { Id } from '@/shell/records'
import { sameSession, watchSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { withdrawToast } from '@/ui/notices/toasts'
import { keptForm } from '@/ui/modal/keptForm'
import { areMessagesShown } from '@/ui/modal/popups'
import { tellIfImpossible, tellImpossible } from '@/ui/modal/tellIfImpossible'
import { withSpinner } from '@/ui/modal/withSpinner'
import { UnfitFile } from '@/document/upload/uploadFailures'
import { askBeforeReload } from '@/ui/utilities/leaveWarning'
import { withGridAnswers } from '../data/answers'
import type { FlowState, FormAction, FormInstance, FormItem } from '../data/Form'
import { FormCacheService } from '../data/FormCacheService'
import { FormDataService } from '../data/FormDataService'
import { ALREADY_SENT } from '../data/formInstances'
import { formSteps } from '../data/formSteps' // with what sends a form, whose line can be lost while it is open
import { isWaiting, keptNameOf, unsentForms } from '../data/unsentForms'
import { isComposed } from './questionRules'
import { tellWhatBecame } from './whatBecame'
import {
  contentOf,
  mergeFiles,
  restoreContent,
  takeAlong,
  unansweredContentOf,
  type WrittenContent,
} from './writtenContent'

/** In milliseconds: the pause between the end of a save and the next one. */
const PAUSE = 5000
/** In milliseconds: a first save waits for the rest of the word. */
const SETTLE = 500
/** In milliseconds: so long people wait for news before they send a form. The step itself looks again. */
const LOOK = 1000

const warning = () => t('common.error.error_when_saving')
/** The states in which a form is written in, one after the other. */
const stages: FlowState[] = ['INIT', 'L1', 'L2']

/** Takes the warning back, which would stand beside the news that the form was sent. */
const withdrawWarning = () => withdrawToast(warning())

export interface FormDraft {
  /** The form as it is edited. Everything that shows or edits it shares this object and may write into it. */
  readonly form: FormInstance
  /** The server doesn't have everything yet; typed text that an editor still holds back counts as well. */
  readonly isChanged: boolean
  readonly isSaving: boolean
  /** It is being sent, and its writer doesn't wait for that: words from now on wouldn't go along. */
  readonly isOnItsWay: boolean
  /** Some of the form was saved since it was opened. */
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

/** What a visitor has written and not sent: the start page forgets the screens that were open, but not their words. */
export const findUnsentForm = (templateId: Id) =>
  [...unfinished.values()].find(({ draft, hasLeft }) => draft.form.templateId === templateId && !hasLeft())?.draft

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
  const form = JSON.parse(JSON.stringify(toRaw(source))) as FormInstance
  // Visitors get no answers back from the server.
  let saved = isPublic ? unansweredContentOf(form) : contentOf(form)
  /** The content of the server's last answer: what differs from it later was written elsewhere. */
  let known = saved
  const keptIn = (flowState: FlowState) =>
    keptForm<WrittenContent>({ name: keptNameOf({ id: form.id, flowState }), fields: Object.keys(saved) })
  const canKeep = !isPublic && Boolean(form.id)
  const leftAnswers = (canKeep ? stages : []).flatMap((stage) => {
    const kept = keptIn(stage).take(saved)
    if (kept && stage !== form.flowState) return takeAlong(form, kept.edited, kept.before)
    restoreContent(form, kept?.edited ?? {})
    return []
  })

  let running: Promise<void> | undefined
  let catchingUp: ReturnType<FormDraft['catchUp']> | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  let nextSave = 0
  /** Steps that are being taken. */
  let steps = 0
  let isOver = false
  /** The server doesn't take the form as it is: only a change can help. */
  let isRefused = false
  /** The server is out of reach, and the user knows. */
  let isCutOff = false
  /** The form was sent elsewhere without the last words. */
  let isLeftBehind = false
  /** The form as it was sent elsewhere. */
  let sentForm: FormInstance | undefined

  const draft = reactive({
    form,
    isChanged: false,
    isSaving: false,
    isOnItsWay: false,
    wasSaved: false,
    uploads: 0,
    hasLostFile: false,
    isOutOfReach: false,
    isTyping: false,
    leftAnswers,
    filesArrived,
    flush,
    refresh,
    send,
    passOn,
    stored,
    finish,
    catchUp,
  })

  // The server only has a visitor's answers when they are sent, whichever screen is open meanwhile.
  const stopAsking = isPublic ? askBeforeReload(() => draft.isChanged && !hasLeft()) : undefined

  const hasTitle = () => Object.values(draft.form.title).some((text) => text !== undefined && text !== null)
  const isFree = () => !isOver && !steps && !catchingUp && !unsentForms.find(form.id)
  const canSave = () => draft.isChanged && canKeep && isFree() && !hasLeft() && hasTitle()

  /** Compares the form with what the server has. */
  function look(content = contentOf(draft.form)) {
    // The form stays on screen for a moment when a session ends by itself: what is typed then is kept too.
    if (isOver || (hasLeft() && UserService.signedIn())) return
    draft.isChanged = !is.deepEqual(content, saved)
    if (draft.isChanged || draft.isSaving || draft.uploads || isWaiting(form.id))
      unfinished.set(form.id, { draft, hasLeft })
    else unfinished.delete(form.id)
    if (canKeep) keptIn(form.flowState).keep(content, saved, saved)
  }

  function changed(content?: WrittenContent) {
    look(content)
    if (timer || running || !canSave()) return
    timer = setTimeout(() => void save(), Math.max(SETTLE, nextSave - Date.now()))
  }

  function save() {
    clearTimeout(timer)
    timer = undefined
    if (canSave())
      running ??= sendChanges().finally(() => {
        running = undefined
        if (isRefused) look()
        else changed()
      })
    return running
  }

  /** What the server doesn't have, as it would store it. */
  function unsaved() {
    const [now, own] = [draft.form, withGridAnswers(draft.form)].map(contentOf) as [WrittenContent, WrittenContent]
    return Object.fromEntries(Object.entries(own).filter(([name]) => !is.deepEqual(now[name], saved[name])))
  }

  /** Takes over the form's next stage, and the words that can go along. */
  function goOn({ items, ...newest }: FormInstance) {
    const [written, before, kept] = [unsaved(), known, keptIn(form.flowState)]
    Object.assign(draft.form, newest)
    restoreContent(draft.form, contentOf({ ...newest, items }))
    known = saved = contentOf(draft.form)
    const left = takeAlong(draft.form, written, before)
    if (!left.length) kept.forget(saved) // else they are there once more when the form is opened again
    draft.leftAnswers.push(...left)
    draft.wasSaved = false
    changed()
  }

  const isIn = (now: FormInstance | undefined) => {
    const sent = now && contentOf(now)
    return Object.entries(unsaved()).every(([name, words]) => is.deepEqual(words, sent?.[name]))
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
    const newest = isOver ? undefined : await FormDataService.loadForm(form.id).catch(() => undefined)
    if (hasLeft()) return 'words'
    sentForm ??= newest
    // Of a campaign or survey everybody has a form of their own by now: its sender keeps the editor with what was written.
    const goesOn = newest && !isComposed(form)
    if (goesOn) goOn(newest)
    else isLeftBehind ||= draft.isTyping || !isIn(newest)
    if (!goesOn || !newest.assignedToMe) finish()
    if (!isLeftBehind && !draft.leftAnswers.length) return isOver ? undefined : 'step'
    await tellWhatBecame(sentForm, 'last_words_left')
    return 'words'
  }

  /**
   * Takes over what was answered on another device, by the same user or a colleague: a save sends the whole form, and
   * would undo it. Gives the form when it has gone on to another state meanwhile: it takes nothing any more for the old one.
   */
  async function takeNews() {
    const before = saved
    const newest = await sameSession(FormDataService.loadForm(form.id))
    if (saved !== before) return // saved meanwhile: the answer can be older than that
    if (isOver) return
    const [theirs, own] = [contentOf(newest), contentOf(draft.form)]
    if (newest.flowState !== form.flowState) return newest
    // Of the texts of a sending, an editor can hold newer words, or pictures that are on their way.
    const isWriting = draft.isTyping || draft.uploads > 0
    const isOld = (name: string) => is.deepEqual(own[name], saved[name]) && !(isWriting && name in newest)
    const written = Object.keys(theirs).filter((name) => !is.deepEqual(theirs[name], known[name]))
    const news = written.filter(isOld)
    const newsIn = (content: WrittenContent) => Object.fromEntries(news.map((name) => [name, content[name]]))
    const files = mergeFiles(
      form,
      written.filter((name) => !isOld(name)),
      [saved, own, theirs],
    )
    known = theirs
    restoreContent(draft.form, { ...newsIn(contentOf(newest)), ...files })
    const filesThere = Object.fromEntries(Object.keys(files).map((name) => [name, theirs[name]]))
    saved = { ...saved, ...newsIn(contentOf(draft.form)), ...filesThere }
  }

  /** Brings what is new. Without an answer the form goes on as it is: the save itself tells what is wrong. */
  const askForNews = async () => (canKeep && !isOver && !hasLeft() ? takeNews().catch(() => undefined) : undefined)
  async function refresh() {
    if ((await askForNews()) && !steps) appEvents.send(ALREADY_SENT, { formId: form.id })
  }

  async function sendChanges() {
    draft.isSaving = true
    isRefused = false
    let before = known
    try {
      if (!globalThis.document?.hidden) await askForNews() // a page that is left has time for one request
      before = known
      const content = contentOf(draft.form)
      known = content // also when the answer gets lost
      known = contentOf((await FormCacheService.updateForm(draft.form)).form)
      saved = content
      draft.wasSaved = true
      isCutOff = false
      withdrawWarning()
    } catch (error) {
      isRefused = ServerErrorService.badRequest(error)
      if ((error as Error).message === ALREADY_SENT) {
        known = before
        await catchUp() // also when the form was closed, and nobody else tells
      } else if (ServerErrorService.notFound(error)) {
        finish()
        tellImpossible()
      } else if (isRefused && (await tellIfImpossible(error, () => formSteps.mayStillSend(draft.form)))) {
        finish() // it was taken from the user
      } else if (!hasLeft() && !ServerErrorService.endsSession(error)) warn(error)
    } finally {
      draft.isSaving = false
      nextSave = Date.now() + PAUSE
    }
  }

  /** Of a server out of reach one message is enough, until it has saved something. */
  function warn(error: unknown) {
    const isKnown = isCutOff || areMessagesShown()
    isCutOff = ServerErrorService.unanswered(error)
    if (!isCutOff || !isKnown) InAppNotificationService.showInAppNotificationWarning(warning())
  }

  async function flush() {
    look()
    await running // it may lack the last words
    await save()
  }

  async function send<Result>(step: () => Promise<Result | undefined>, isRejection = false) {
    if (isLeftBehind) return void (await catchUp()) // tells it once more
    steps++
    draft.hasLostFile = false
    const stopListening = appEvents.on('spinner:left', () => void (draft.isOnItsWay = true))
    const [wasOver, { flowState }] = [isOver, form]
    try {
      const news = async () => {
        await running
        await catchingUp
        const newest = await askForNews()
        draft.isOutOfReach = false
        return newest
      }
      draft.isOutOfReach = true
      const reached = (await withSpinner(() => inTime(news(), LOOK)))?.flowState
      if (reached)
        appEvents.send(ALREADY_SENT, { formId: form.id, isOverruled: isRejection !== (reached === 'CANCEL') })
      if (reached || (isOver && !wasOver) || form.flowState !== flowState) return undefined // the user is told
      withdrawWarning() // the step tells how it ends
      const result = await step()
      if (result !== undefined) close()
      return result
    } catch (error) {
      if (canKeep && ServerErrorService.notFound(error)) finish()
      throw error
    } finally {
      stopListening()
      draft.isOnItsWay = false
      steps--
      changed()
    }
  }

  async function passOn(action: FormAction, isWanted = () => true) {
    steps++
    try {
      await filesArrived()
      if (draft.hasLostFile) throw new UnfitFile('A file of the form is lost')
      await running
      await catchingUp
      const reached = canKeep
        ? await takeNews().catch((error) => {
            if (ServerErrorService.isPassing(error)) throw error // else the step itself tells what is wrong
          })
        : undefined
      const tellsNothing = action.actionType === 'ABORT' && form.type !== 'form'
      if (reached && !(formSteps.hasTaken(reached, action) && (tellsNothing || isIn(reached))))
        throw Object.assign(new Error('The form has gone on without the step'), { status: 409 })
      if (!isWanted()) return undefined
      const words = (known = contentOf(draft.form)) // also when the answer gets lost
      const passed = reached ?? (await formSteps.passOn(draft.form, action, isPublic, isWanted))
      if (!passed) return undefined
      if (is.deepEqual(words, contentOf(draft.form))) {
        close()
        return passed
      }
      appEvents.send(ALREADY_SENT, { formId: form.id }) // its writer has taken it back, and written on
      return undefined
    } finally {
      steps--
      changed()
    }
  }

  function stored() {
    const copy = JSON.parse(JSON.stringify(toRaw(form))) as FormInstance
    restoreContent(copy, saved)
    return copy
  }

  /** It was sent with everything: what was left over has been seen. */
  function close() {
    finish()
    for (const stage of stages) keptIn(stage).forget(saved)
  }

  function finish() {
    isOver = true
    clearTimeout(timer)
    withdrawWarning()
    stopAsking?.()
    unfinished.delete(form.id)
    if (canKeep) keptIn(form.flowState).forget(saved)
    Object.assign(draft, { isChanged: false, wasSaved: false })
  }

  // The saving isn't bound to a screen: a file that arrives when the form was left already is saved too.
  effectScope(true).run(() =>
    watch([() => contentOf(draft.form), () => draft.uploads, () => unsentForms.find(form.id)], ([content]) =>
      changed(content),
    ),
  )
  changed()
  return draft
}
