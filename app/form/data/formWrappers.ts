import { reactive } from 'vue'
import { UserCacheService } from '@/user/data/UserCacheService'
import { nameOf } from '@/user/custom-fields/customFields'
import type { Id, Iso } from '@/shell/records'
import { shortName } from '@/ui/utilities/shortened'
import type { FormInstance, FormWrapper, MultipleIdValue, MultipleIdValueWrapper, SendingStatistic } from './Form'
import { formTemplates, sortItems } from './formTemplates'
import * as unlistedTemplates from './unlistedTemplates'

const timeOf = (date: Iso | undefined) => (date ? Date.parse(date) : Infinity)
/** Sorts by date; what has none stands before all others. */
export const newestFirst = (a: Iso | undefined, b: Iso | undefined) => timeOf(b) - timeOf(a) || 0

const stageNames = ['formStart', 'formL1', 'formDone', 'formCancel'] as const
type StageName = (typeof stageNames)[number]

/** Which stages of a form a step of its history tells of. */
function stagesOf({ from, to }: { from: string; to: string }, { flowType }: FormInstance): StageName[] {
  const isEnd = to === 'CONFIRM' || to === 'CANCEL'
  return [
    ...(from === 'INIT' && to === 'L1' ? (['formStart'] as const) : []),
    ...(flowType === 'LEVEL_TWO' && from === 'L1' && to !== 'CONFIRM' ? (['formL1'] as const) : []),
    ...(isEnd ? (['formDone'] as const) : []),
    ...(to === 'CANCEL' ? (['formCancel'] as const) : []),
  ]
}

function readHistory(wrapper: FormWrapper) {
  for (const entry of wrapper.form.histories)
    for (const stage of stagesOf(entry, wrapper.form)) {
      wrapper[`${stage}At`] = entry.createdAt
      wrapper[`${stage}Anonymous`] = !entry.userId
      wrapper[`${stage}UserId`] = entry.userId
    }
}

async function loadUser(userId: Id | undefined) {
  const user = userId ? await UserCacheService.getUser(userId).catch(() => undefined) : undefined // the reader has left
  return typeof user === 'object' ? user : undefined
}

/** Names who has sent and processed a form; who has ended it only when that is asked for, or has sent it by e-mail. */
export async function initHistoryUsers(wrapper: FormWrapper, loadDoneAndCancelUsers = false) {
  readHistory(wrapper)
  const withEnd = loadDoneAndCancelUsers || wrapper.form.flowType === 'LEVEL_ZERO'
  const wanted = stageNames.filter((stage) => withEnd || stage === 'formStart' || stage === 'formL1')
  await Promise.all(
    wanted.map(async (stage) => void (wrapper[`${stage}UserWrapper`] = await loadUser(wrapper[`${stage}UserId`]))),
  )
}

/** What the badges of a template say of one of its forms; nothing when the template isn't held. */
export function newsOf(templateId: Id, formId: Id | undefined) {
  const template = formTemplates.find(templateId) ?? unlistedTemplates.find(templateId)
  if (!template) return {}
  const { formAssignmentList = [], formConfirmList = [], formCancelList = [] } = template.badges ?? {}
  const isForm = ({ id }: { id: Id }) => id === formId
  return {
    formWasReportedAsNew: formAssignmentList.some(isForm),
    formWasReportedAsNewlyCompleted: [...formConfirmList, ...formCancelList].some(isForm),
  }
}

/**
 * Wraps a form without its people, for long lists: their rows call `initHistoryUsers`. A wrapper that is there already
 * stays the same.
 */
export function wrapForm(form: FormInstance, held?: FormWrapper): FormWrapper {
  const wrapper = held ?? (reactive({}) as FormWrapper)
  wrapper.form = sortItems(form)
  wrapper.formDisplayName = shortName(nameOf(form.title))
  Object.assign(wrapper, newsOf(form.templateId, form.id))
  readHistory(wrapper)
  return wrapper
}

/** Wraps a form. Its people follow. */
export function initForm(form: FormInstance, loadDoneAndCancelUsers = false, held?: FormWrapper) {
  const wrapper = wrapForm(form, held)
  void initHistoryUsers(wrapper, loadDoneAndCancelUsers)
  return wrapper
}

function countsOf({ unread, read, inWork, confirm, cancel, unregistered = [] }: SendingStatistic) {
  const openedCount = read.length + inWork.length + confirm.length
  return {
    allCount: unread.length + openedCount + cancel.length + unregistered.length,
    unopenedCount: unread.length,
    openedCount,
    inWorkCount: inWork.length + confirm.length,
    notConfirmedCount: unread.length + read.length + inWork.length,
    confirmedCount: confirm.length,
    canceledCount: cancel.length,
    unregisteredCount: unregistered.length,
  }
}

/** Wraps a sending. Its sender follows. */
export function initMultipleIdValue(value: MultipleIdValue): MultipleIdValueWrapper {
  const wrapper: MultipleIdValueWrapper = reactive({
    multipleIdValue: sortItems(value),
    statistic: value.statistic && countsOf(value.statistic),
  })
  void loadUser(value.sentBy).then((user) => (wrapper.sentBySmallProfile = user?.smallProfile))
  return wrapper
}
