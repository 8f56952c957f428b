import { ZvDateFormatService } from '@/shell/languages/ZvDateFormatService'
import { chosenDay } from '../data/answers'
import type { FormInstance, FormItem, FormWrapper, MultipleIdValueWrapper } from '../data/Form'
import { percentOf } from '@/ui/utilities/percentOf'
import { nameOf } from '@/user/custom-fields/customFields'

const isShort = ({ type }: FormItem) => type === 'TEXT' || type === 'PARAGRAPH_TEXT' || type === 'DATE'

function textOf(item: FormItem) {
  if (item.type !== 'DATE') return String(item.value ?? '')
  const day = chosenDay(item)
  return day && ZvDateFormatService.format(day, 'll')
}

/** The answer to the first short question, by which people know a form again; nothing when there is none. */
export function firstShortAnswer({ items }: FormInstance) {
  const item = items.find(isShort)
  const answer = item && textOf(item)
  return item && answer ? { question: nameOf(item.title), answer } : undefined
}

/** Who has sent a form or sending, and when. Somebody signed out who sends an e-mail ends the form at once. */
export function senderOf(form?: FormWrapper, sending?: MultipleIdValueWrapper, actionRequired = false) {
  if (sending) {
    const { sentAt, sentBy } = sending.multipleIdValue
    return { at: sentAt, isAnonymous: !sentBy, profile: sending.sentBySmallProfile }
  }
  const stage = form?.form.flowType === 'LEVEL_ZERO' && !actionRequired ? 'formDone' : 'formStart'
  return {
    at: form?.[`${stage}At`],
    isAnonymous: form?.[`${stage}Anonymous`] ?? true,
    profile: form?.[`${stage}UserWrapper`]?.smallProfile,
  }
}

/** The share of the recipients who have confirmed or filled it in; nothing when nobody was asked. */
export const shareText = ({ confirmedCount, allCount }: { confirmedCount: number; allCount: number }) =>
  allCount ? `${percentOf(confirmedCount, allCount)} %` : ''
