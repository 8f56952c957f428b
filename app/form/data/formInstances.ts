import { appEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { popupTexts } from '@/shell/languages/popupTexts'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { inTime } from '@/shell/outbox/inTime'
import { sameSession } from '@/shell/session/sameSession'
import { reportFailure, reporting } from '@/ui/modal/reportFailure'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { hasAnswer, withGridAnswers } from './answers'
import type { FormInstance, FormTemplate, FormWrapper, MultipleIdValueWrapper } from './Form'
import * as formAssignments from './formAssignments'
import { FormDataService } from './FormDataService'
import { formTemplates, templateCache } from './formTemplates'
import * as formWrappers from './formWrappers'
import { newestFirst } from './formWrappers'
import { isWaiting, isWrittenHere } from './unsentForms'

declare module '@/shell/events' {
  interface AppEvents {
    'form:deleted': { formId: Id }
    /**
     * A form has gone on to another state without its editor, and takes nothing for the old one. `isOverruled`: whether something
     * else has become of it than the user wanted, who was just sending it.
     */
    form_probably_already_sent: { formId: Id; isOverruled?: boolean }
  }
}
/** The failure that goes with the event; nobody needs to be told twice. */
export const ALREADY_SENT = 'form_probably_already_sent'

/** Waits for an answer. Failures are logged, and told if `tell` is set, and go on to the caller. */
const request = <T>(answer: Promise<T>, failure: string, tell = false) =>
  reporting(sameSession(answer), `FormCacheService: ${failure}`, { tell })

/** As `request`, for lists: the server may say that there is nothing. */
async function requestList<T>(answer: Promise<T[]>, failure: string, tell = false): Promise<T[]> {
  const list = answer.catch((error) => {
    if (ServerErrorService.notFound(error)) return []
    throw error
  })
  return request(list, failure, tell)
}

/** Fails with the text of `ALREADY_SENT` when the form has left the user's hands. */
export async function updateForm(form: FormInstance, publicArea = false) {
  try {
    const saved = await sameSession(FormDataService.updateForm(withGridAnswers(form), publicArea))
    if (!publicArea) formAssignments.take(saved)
    return formWrappers.initForm(saved)
  } catch (error) {
    const hasLeft = ServerErrorService.conflict(error)
    if (ServerErrorService.notFound(error)) void templateCache.reload() // its template can be gone
    if (!hasLeft) {
      reportFailure(error, 'FormCacheService: Error updating form')
      throw error
    }
    appEvents.send(ALREADY_SENT, { formId: form.id })
    throw new Error(ALREADY_SENT, { cause: error })
  }
}

export async function loadForm(formId: Id) {
  try {
    return formWrappers.initForm(await sameSession(FormDataService.loadForm(formId)))
  } catch (error) {
    if (!ServerErrorService.notFound(error)) reportFailure(error, 'FormCacheService: Error loading form')
    throw error
  }
}

export async function deleteForm(formId: Id): Promise<'deleted'> {
  await request(FormDataService.deleteForm(formId), 'Error deleting form')
  void formAssignments.refreshAnew()
  appEvents.send('form:deleted', { formId })
  return 'deleted'
}

/**
 * Asks before a form is deleted; gives nothing when the user has said no. Also takes the `refId` of a sending. But for a preview,
 * which only its author has, others lose it too.
 */
export async function deleteFormWithPopup(formId: Id, isPreview: boolean) {
  const body = isPreview ? undefined : t('form-view-answers.popup.body.delete_for_everyone')
  if (!(await ZvPopupService.showReallyDeleteQuestion(body))) return undefined
  return withSpinner(() => deleteForm(formId))
}

const countAnswers = ({ items }: FormInstance) => items.filter(hasAnswer).length

/** The user's drafts of a template: on a line that doesn't answer, the one that was there last. */
async function findDrafts(templateId: Id) {
  const answer = FormDataService.loadMyInitForms(templateId)
  const last = formAssignments.draftOf(templateId)
  if (!last || isWaiting(last.id)) return answer
  const found = await inTime(answer).catch((error) => {
    if (!ServerErrorService.isPassing(error)) throw error
  })
  return found ?? [last] // what is new on the server comes before the next save
}

/**
 * The user's draft of a template. There should be one: of several the fullest stays, else the last. Users are told when it
 * can't be loaded.
 */
export async function loadMyInitForm(templateId: Id): Promise<FormWrapper | undefined> {
  const drafts = await requestList(findDrafts(templateId), 'Error loading my forms in state init', true)
  const [kept, ...others] = drafts.toReversed().toSorted((a, b) => countAnswers(b) - countAnswers(a))
  const emptier = others.filter((form) => !isWrittenHere(form))
  await Promise.allSettled(emptier.map(({ id }) => deleteForm(id))) // reported there; the next visit tries again
  if (kept) formAssignments.take(kept)
  return kept && formWrappers.initForm(kept)
}

/** The forms of a template, the newest first, without their people: rows load these by `initHistoryUsers`. */
export async function loadAllForms({ id, flowType }: FormTemplate) {
  const forms = await requestList(FormDataService.loadAllForms(id), 'Error loading all forms')
  const date = flowType === 'LEVEL_ZERO' ? 'formDoneAt' : 'formStartAt'
  return forms.map((form) => formWrappers.wrapForm(form)).toSorted((a, b) => newestFirst(a[date], b[date]))
}

/** The forms of a sending, without their people. */
export async function loadFormsWithMultipleId(templateId: Id, refId: Id) {
  const answer = FormDataService.loadFormsWithMultipleId(templateId, refId)
  const forms = await requestList(answer, 'Error loading forms with multiple id')
  return forms.map((form) => formWrappers.wrapForm(form))
}

/** The campaigns or surveys that were sent, the newest first. */
export async function loadFormTemplateMultipleIds(templateId: Id) {
  const answer = FormDataService.loadFormTemplateMultipleIds(templateId)
  const sendings = await requestList(answer, 'Error loading form template multiple ids')
  return sendings.toSorted((a, b) => newestFirst(a.sentAt, b.sentAt)).map(formWrappers.initMultipleIdValue)
}

/**
 * Brings how far the recipients of a sending have come by now: whoever shows it has it from a list. A failure has been
 * logged.
 */
export async function refreshStatistic(sending: MultipleIdValueWrapper) {
  const { templateId, refId } = sending.multipleIdValue
  const sendings = await loadFormTemplateMultipleIds(templateId).catch(() => [])
  const newest = sendings.find(({ multipleIdValue }) => multipleIdValue.refId.id === refId.id)
  if (!newest) return
  sending.statistic = newest.statistic
  sending.multipleIdValue.statistic = newest.multipleIdValue.statistic // the people behind the counts
}

/** Whether a refusal means that the user may no longer start the template; its page closes then. */
async function isClosed(error: unknown, templateId: Id) {
  if (!ServerErrorService.badRequest(error) && !ServerErrorService.notFound(error)) return false
  await templateCache.refresh()
  return !formTemplates.find(templateId)?.formTemplate.currentUserHasPermissionToStartProcess
}

export async function createForm(form: FormInstance, publicArea = false) {
  try {
    const created = await sameSession(FormDataService.createForm(withGridAnswers(form), publicArea))
    if (!publicArea) formAssignments.take(created)
    return formWrappers.initForm(created)
  } catch (error) {
    if (!publicArea && (await isClosed(error, form.templateId).catch(() => false)))
      void ZvPopupService.alert(...popupTexts('navigation.notification.error', 'no_access_to_this_entry'))
    else reportFailure(error, 'FormCacheService: Error creating form', { tell: !publicArea })
    throw error
  }
}

export const loadAllFormsExport = (templateId: Id) =>
  request(FormDataService.loadAllFormsExport(templateId), 'Error loading all forms export')
export const loadMultipleExport = (templateId: Id, refId: Id) =>
  request(FormDataService.loadMultipleExport(templateId, refId), 'Error loading multiple export')
