import type { KeyUnder } from '@/shell/languages/texts'
import { areFew } from '../data/anonymity'
import type { FormInstance } from '../data/Form'
import { FormCacheService } from '../data/FormCacheService'

/** The main button of a form, as the key of its text: it says what comes next. */
export function sendButton(form: FormInstance) {
  const { type, flowType, flowState, anonymous } = form
  const isFirst = flowState === 'INIT'
  const isAnonymous = isFirst ? anonymous.INIT : anonymous.L1 && !areFew(form)
  const asks = FormCacheService.asksForRecipients(form)
  const goesOn = type === 'form' && flowType === 'LEVEL_TWO' && flowState === 'L1' && !isAnonymous && !asks
  const step = asks ? 'next' : isFirst ? 'send' : 'complete'
  const text: KeyUnder<'form-view-questions.label'> = goesOn
    ? 'form.complete_next_step'
    : `${type}.${step}${isAnonymous ? '_anonymous' : ''}`
  return { text: `form-view-questions.label.${text}` as const, isAnonymous, asks }
}

/** Nobody rejects a campaign: there is nothing to answer. */
export const rejectTexts = {
  form: 'common.label.reject',
  survey: 'form-view-questions.label.survey.reject',
  campaign: undefined,
} as const
