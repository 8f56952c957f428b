import { visibleText } from '@/ui/utilities/visibleText'
import type { FormAnswer, FormInstance, FormItem, GridAnswer } from './Form'

/** What the answering screen keeps for a row of a grid. */
export const gridAnswerText = ({ rowId, columnId }: GridAnswer) => JSON.stringify({ rowId, columnId })

const isSet = (value: unknown) =>
  typeof value === 'string' ? visibleText(value) !== '' : value !== undefined && value !== null

/** Whether a question has an answer: 0 and 00:00 are some, blanks are none. */
export const hasAnswer = ({ type, value, values, valuesAsString, otherValue, year, hour }: FormItem) => {
  if (type === 'DATE') return isSet(year)
  if (type === 'TIME') return isSet(hour)
  return [value, otherValue, ...(valuesAsString ?? values ?? [])].some(isSet)
}

/** The day that was chosen as an answer. */
export const chosenDay = ({ year, month, day }: FormAnswer) =>
  isSet(year) ? new Date(year!, month ?? 0, day ?? 1) : undefined

/** The form as it is saved: the rows of a grid keep their places, those without an answer are null. */
export const withGridAnswers = (form: FormInstance): FormInstance => ({
  ...form,
  items: form.items.map(({ valuesAsString, ...item }) =>
    valuesAsString
      ? { ...item, values: Array.from(valuesAsString, (text) => (text ? (JSON.parse(text) as GridAnswer) : null)) }
      : item,
  ),
})
