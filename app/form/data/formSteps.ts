import { appEvents } from '@/shell/events'
import { UnfitFile } from '@/document/upload/uploadFailures'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t, type TextKey } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { sameSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { openDialog } from '@/ui/modal/openDialog'
import { reportFailure } from '@/ui/modal/reportFailure'
import { tellIfImpossible, tellImpossible } from '@/ui/modal/tellIfImpossible'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { nameOf } from '@/user/custom-fields/customFields'
import type { AddUsersResult } from '@/user/picker/records'
import { withGridAnswers } from './answers'
import { confirmSending } from './confirmSending'
import type { FormAction, FormInstance, FormRecipientList } from './Form'
import * as formAssignments from './formAssignments'
import { FormDataService } from './FormDataService'
import * as formInstances from './formInstances'
import { ALREADY_SENT } from './formInstances'
import { nextStage } from './formStages'
import { formTemplates, templateCache } from './formTemplates'

type Recipients = Pick<FormAction, 'recipientIds' | 'restriction'>

async function chooseList(lists: FormRecipientList[]): Promise<Recipients | undefined> {
  const dialog = ZvModalService.showChooseElement({
    elementList: lists.map(({ id, title }) => ({ title: nameOf(title ?? {}), value: id })),
    dialogTitle: 'form-template-view.label.choose-recipients',
    dialogHelptext: 'form-template-view.helptext.choose-recipients',
    emptyTitleKey: 'form-template-view.label.choose-recipients.title_empty',
  })
  const id = await openDialog(dialog, 'FormCacheService, _create: Error choose element')
  return typeof id === 'string' ? { recipientIds: [id] } : undefined
}

/** The people picked for a form, until it is left: they are there for another try when it couldn't be sent. */
const lastPicked = new WeakMap<FormInstance, AddUsersResult>()

async function pickPeople(form: FormInstance): Promise<Recipients | undefined> {
  const dialog = ZvModalService.showAddUsersAndUserGroupsFromRight({
    selectUserGroupsEnabled: true,
    areRecipients: true,
    nextStepButtonKeyIfEmptyList: 'common.button.send',
    nextStepButtonKeyIfNotEmptyList: 'common.button.send',
    disableNextStepButtonIfEmptyList: true,
    titleKey: 'common.label.user_and_user_groups',
    canInviteHimself: true,
    pickedUsers: lastPicked.get(form)?.users,
    pickedUserGroups: lastPicked.get(form)?.userGroups,
  })
  const picked = await openDialog(dialog, 'FormCacheService: Close recipient selection with error')
  if (!picked) return undefined
  lastPicked.set(form, picked)
  const userIds = picked.users.map(({ userId }) => userId)
  return { restriction: { userIds, userGroupIds: picked.userGroups.map(({ id }) => id) } }
}

/** Who gets the form: a single list, the one that the user chooses of several, or the people picked without any. */
async function chooseRecipients(form: FormInstance, stage: 'L1' | 'L2' | 'CONFIRM') {
  const lists = form.recipients?.[stage] ?? []
  if (lists.length === 1) return { recipientIds: [lists[0]!.id!] }
  if (lists.length) return chooseList(lists)
  if (stage !== 'CONFIRM') return pickPeople(form)
  const text = `FormCacheService: No recipient ids are selected, can not process form, form id ${form.id}`
  zvRemoteLogger.error(text)
  NotificationFactory.unexpectedError()
  throw new Error(text)
}

/**
 * Whether a refused form can still be sent: its template can have been closed meanwhile, or its processor has left the
 * people who have it.
 */
export async function mayStillSend({ id, templateId, flowState }: FormInstance, publicArea = false) {
  if (flowState !== 'INIT') {
    await formAssignments.refreshAnew()
    return formAssignments.list().some(({ form }) => form.id === id)
  }
  await templateCache.refresh()
  const template = formTemplates.find(templateId)?.formTemplate
  const isOpen = publicArea || (template?.currentUserHasPermissionToStartProcess && !template.disabledForUser)
  return template && isOpen
}

/** Whether a form has taken the step: only the answer was lost, or a colleague has done the same. */
export function hasTaken(now: FormInstance, { actionType, flowState }: FormAction) {
  const wanted = actionType === 'ABORT' ? 'CANCEL' : (nextStage({ ...now, flowState }) ?? 'CONFIRM')
  return now.histories.some(({ from, to }) => from === flowState && to === wanted)
}

async function findTaken({ id }: FormInstance, action: FormAction) {
  const now = await FormDataService.loadForm(id).catch(() => undefined)
  return now && hasTaken(now, action) ? now : undefined
}

/** What visitors have written is kept for nobody, and they know no administrator. */
const noRecipients = (publicArea: boolean): [TextKey, TextKey] => [
  `form-view-questions.popup.body.no_recipients${publicArea ? '.visitor' : ''}`,
  'form-view-questions.popup.title.no_recipients',
]

/** Failures to save the form: its step wasn't asked for yet. */
const unsaved = new WeakSet<object>()

async function save(form: FormInstance, { actionType }: FormAction, publicArea: boolean) {
  // What was written last, often the reason, goes along with a rejection. Who declines a survey tells nothing.
  if (actionType === 'ABORT')
    return form.type === 'form' && sameSession(FormDataService.updateForm(withGridAnswers(form)))
  try {
    return await formInstances.updateForm(form, publicArea)
  } catch (error) {
    unsaved.add(error as object)
    throw error
  }
}

async function process(form: FormInstance, action: FormAction, publicArea: boolean) {
  try {
    return await FormDataService.processForm(action, publicArea)
  } catch (error) {
    const taken = !publicArea && ServerErrorService.unanswered(error) && (await findTaken(form, action))
    if (!taken) throw error
    return taken
  }
}

/** Saves a form and takes its step, unless that isn't wanted any more by then. Tells nobody of a failure. */
export async function passOn(form: FormInstance, action: FormAction, publicArea = false, isWanted = () => true) {
  await save(form, action, publicArea)
  if (!isWanted()) return undefined
  const sent = await sameSession(process(form, action, publicArea))
  if (publicArea) return sent
  formAssignments.take(sent)
  void templateCache.reload()
  return sent
}

/** Tells why a form couldn't be sent. */
async function explain(error: unknown, form: FormInstance, action: FormAction, publicArea: boolean) {
  const wasSaved = !unsaved.has(error as object)
  // Whoever shows the form tells that it was sent already, and the upload what is wrong with a file.
  if ((error as Error).message === ALREADY_SENT || error instanceof UnfitFile) return
  if (!publicArea && ServerErrorService.conflict(error))
    return appEvents.send(ALREADY_SENT, { formId: form.id, isOverruled: !(await findTaken(form, action)) })
  if (!wasSaved && ServerErrorService.notFound(error)) return tellImpossible()
  if (await tellIfImpossible(error, () => mayStillSend(form, publicArea))) return
  // The server refuses a form that is still open when nobody would get it, its user group being empty.
  const isForNobody = wasSaved && ServerErrorService.badRequest(error) && (action.recipientIds || action.restriction)
  const tell = isForNobody ? noRecipients(publicArea) : true
  reportFailure(error, 'FormCacheService: Error processing form', { tell })
}

/** Takes the step in another way than at once. Gives nothing when that takes longer than people wait. */
export type SendForm = (action: FormAction) => Promise<FormInstance | undefined>

async function take(
  form: FormInstance,
  action: FormAction,
  publicArea = false,
  send: SendForm = () => passOn(form, action, publicArea),
) {
  try {
    return await withSpinner(() => send(action))
  } catch (error) {
    await explain(error, form, action, publicArea)
    if (unsaved.has(error as object) && !ServerErrorService.notFound(error)) return undefined
    throw error
  }
}

function stepOf(form: FormInstance, isForwarded: boolean, recipients: Recipients, preview: boolean): FormAction {
  const { id: formId, flowType, flowState } = form
  if (!isForwarded) return { formId, flowState, actionType: 'ACCEPT' }
  if (flowType === 'LEVEL_ZERO') return { formId, flowState, actionType: 'ACCEPT', ...recipients, preview: false }
  return { formId, flowState, actionType: 'FORWARD', ...recipients, preview }
}

/**
 * Saves the form and sends it on its way. Gives the form after the step; nothing when the user has left a dialog or the
 * form couldn't be saved. Fails when the step was refused; the user knows in each case.
 */
export async function doNextStepForForm(form: FormInstance, preview = false, publicArea = false, send?: SendForm) {
  const stage = nextStage(form)
  const toMyself = { restriction: { userIds: [UserService.getUserId()!], userGroupIds: [] } }
  const recipients = !stage ? {} : preview ? toMyself : await chooseRecipients(form, stage)
  if (!recipients || !(preview || (await confirmSending(form, recipients)))) return undefined
  return take(form, stepOf(form, stage !== undefined, recipients, preview), publicArea, send)
}

/** Rejects a form, or the answer to a survey, once the user has confirmed it. */
export async function rejectForm(form: FormInstance, send?: SendForm) {
  const { id, type, flowState } = form
  if (!id) return undefined
  if (type === 'campaign') throw new Error(`FormCacheService, rejectForm: Unsupported type ${type}`)
  const isSure = await ZvPopupService.confirm(
    t(`form-view-questions.popup.title.reject_${type}`),
    t(`form-view-questions.popup.body.reject_${type}`),
    t('common.button.yes_reject'),
  )
  return isSure ? take(form, { formId: id, flowState, actionType: 'ABORT' }, false, send) : undefined
}
