/*
 * Works out which notes belong to a form from its type, flow and state, each as a pair of text
 * keys. `stageNotes` lists every candidate behind its condition and drops those that come out as
 * false; `promise` chooses the wording for anonymous answers by how many people were reached.
 */
import type { PopupUnder, TextKey } from '@/shell/languages/texts'
import { areFew } from '../data/anonymity'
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

/** What whoever answers anonymously can rely on. */
function promise(form: FormInstance): Note {
  const isFew = areFew(form)
  // An unknown count isn't few, yet mustn't pass for enough, hence the check of its own. 5 gives
  // the full promise, 4 the text ending in `.few`, and no count the one without an ending.
  if (form.reachedCount !== undefined && !isFew) return anonymity('survey_your_answer_is_anonymous')
  return {
    title: 'form-view-questions.helptext.title.survey_your_answer_is_nameless',
    text: `form-view-questions.helptext.body.survey_your_answer_is_nameless${isFew ? '.few' : ''}`,
  }
}

/** What people should know about the state of a form, as keys of texts. */
export function stageNotes(form: FormInstance) {
  const { type, flowType, flowState, assignedToMe, anonymous } = form
  const isFirst = flowState === 'INIT'
  const isProcessed = type === 'form' && flowType === 'LEVEL_TWO' && assignedToMe
  const isAnswered = type === 'survey' && flowState === 'L1' && assignedToMe
  // The order here is the order of the notes. Only false is filtered out below, so a condition has
  // to be a real boolean: undefined would stay in the list as a note.
  return [
    isProcessed && flowState === 'L1' && twoStages(1),
    isProcessed && flowState === 'L2' && twoStages(2),
    isFirst && anonymous.INIT && anonymity(`${type}_will_be_sent_anonymous`),
    isFirst && anonymous.L1 && type === 'survey' && anonymity('survey_will_be_answered_anonymous'),
    isAnswered && (anonymous.L1 ? promise(form) : anonymous.INIT && anonymity('survey_your_answer_is_named')),
  ].filter((note) => note !== false)
}
