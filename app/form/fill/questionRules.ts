import { visibleText } from '@/ui/utilities/visibleText'
import { hasAnswer } from '../data/answers'
import type { FormInstance, FormItem } from '../data/Form'
import { chosenColumn, controlName } from '../question/answering'
import { hasFileOnItsWay } from '../question/FilesAnswerController'

type Stage = Pick<FormInstance, 'flowState' | 'assignedToMe'>

/** Whether a question is shown in a state: nobody sees one that isn't made for it. */
export const isReadable = (item: FormItem, { flowState }: Stage) => Boolean(item.readable?.includes(flowState))

const isWritable = (item: FormItem, { flowState }: Stage) => item.writable?.includes(flowState) ?? true

export const isReadOnly = (item: FormItem, form: Stage) =>
  !isWritable(item, form) || (form.flowState !== 'INIT' && !form.assignedToMe)

/**
 * Whether a question has its answer: "other" is one, whether something was written beside it or not, and so is a file for which
 * the form will wait.
 */
const isAnswered = (item: FormItem) => hasAnswer(item) || typeof item.otherValue === 'string' || hasFileOnItsWay(item)

function missingIn(item: FormItem) {
  if (item.type !== 'GRID') return isAnswered(item) ? [] : [controlName(item)]
  return (item.rows ?? []).flatMap((row, index) => (chosenColumn(item, row) ? [] : [controlName(item, index)]))
}

export const TITLE = 'inputFormFieldTitle'

/** A campaign or survey that its sender is writing. */
export const isComposed = ({ config, flowState }: Pick<FormInstance, 'config' | 'flowState'>) =>
  config.multiple && flowState === 'INIT'

/** The names of the controls that still need an answer. */
export function missingAnswers(form: FormInstance, title: string | undefined) {
  const asked = form.items.filter((item) => item.required && isReadable(item, form) && !isReadOnly(item, form))
  return new Set([...(isComposed(form) && !visibleText(title) ? [TITLE] : []), ...asked.flatMap(missingIn)])
}
