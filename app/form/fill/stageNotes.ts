import type { PopupUnder, TextKey } from '@/shell/languages/texts'
import type { FormInstance } from '../data/Form'

interface Note {
  title: TextKey
  text: TextKey
}

const twoStages = (step: 1 | 2): Note => ({
  title: 'form-template-settings.label.two-stage-process',
  text: `form-view-questions.helptext.l2_step_${step}_of_2`,
})
const anonymity = (what: PopupUnder<'form-view-questions.helptext'>): Note => ({
  title: `form-view-questions.helptext.title.${what}`,
  text: `form-view-questions.helptext.body.${what}`,
})

/** What people should know about the state of a form, as keys of texts. */
export function stageNotes({ type, flowType, flowState, assignedToMe, anonymous }: FormInstance) {
  const isFirst = flowState === 'INIT'
  const isProcessed = type === 'form' && flowType === 'LEVEL_TWO' && assignedToMe
  const isAnswered = type === 'survey' && flowState === 'L1' && assignedToMe
  return [
    isProcessed && flowState === 'L1' && twoStages(1),
    isProcessed && flowState === 'L2' && twoStages(2),
    isFirst && anonymous.INIT && anonymity(`${type}_will_be_sent_anonymous`),
    isFirst && anonymous.L1 && type === 'survey' && anonymity('survey_will_be_answered_anonymous'),
    isAnswered && anonymous.L1 && anonymity('survey_your_answer_is_anonymous'),
  ].filter((note) => note !== false)
}
