/*
 * Puts the answer to one question into words. answerText decides whether there is anything to
 * tell, givenText picks the form by the question's type, and valueText turns each single value
 * into text. Ids that no longer match an option are shown as unknown instead of being dropped.
 */
import { counted } from '@/shell/languages/counted'
import { t } from '@/shell/languages/texts'
import { ZvDateFormatService } from '@/shell/languages/ZvDateFormatService'
import type { Id } from '@/shell/records'
import { nameOf } from '@/user/custom-fields/customFields'
import { chosenDay, hasAnswer } from '../data/answers'
import type { FormItem, FormOption, GridAnswer } from '../data/Form'
import { isOther, otherText } from '../question/answering'
import { hasChoices } from '../template/questions'

type Value = string | number | GridAnswer | null | undefined

/**
 * Undefined means that no option has this id, which lets callers put their own fallback after it
 * with ??.
 */
export const titleOf = (options: FormOption[] | undefined, id: unknown) => {
  const option = options?.find((entry) => entry.id === id)
  return option && nameOf(option.title)
}

/** "1 file", "3 images". */
export const filesText = (count: number, kind: 'files' | 'images') =>
  counted(`form-view-answers.label.count_${kind}`, count)

/** One choice, one row of a grid, or what was typed. */
function valueText({ type, choices, rows, columns }: FormItem, value: Value) {
  // Lists may hold null between answers; the empty text is filtered out by givenText, so "Monday,
  // null, Friday" reads "Monday, Friday".
  if (value === null || value === undefined) return ''
  if (hasChoices(type)) return titleOf(choices, value) ?? `unknown choice ${String(value as Id)}`
  if (typeof value !== 'object') return String(value)
  const [row, column] = [titleOf(rows, value.rowId), titleOf(columns, value.columnId)]
  if (row !== undefined && column !== undefined) return `[${row}] [${column}]`
  return `unknown row and/or column: ${JSON.stringify(value, undefined, 2)}`
}

function givenText(item: FormItem) {
  const { type, value, values, hour, minute } = item
  if (type === 'DATE') return ZvDateFormatService.formatDate(chosenDay(item)!, true)
  // Hour 0 and minute 7 give "0:07"; an absent minute counts as 0.
  if (type === 'TIME') return `${hour}:${String(minute ?? 0).padStart(2, '0')}`
  if (type === 'UPLOAD_DOCUMENT' || type === 'UPLOAD_IMAGE')
    return filesText(values?.length ?? 0, type === 'UPLOAD_IMAGE' ? 'images' : 'files')
  // Compared with each empty value by name, because a 0 on a scale is an answer. It becomes the
  // text "0", which also passes the filter below.
  const all = value === null || value === undefined || value === '' ? (values ?? []) : [value]
  return [...all.map((entry) => valueText(item, entry)), otherText(item.otherValue)].filter(Boolean).join(', ')
}

/** What was answered, in words. */
export const answerText = (item: FormItem) =>
  hasAnswer(item) || (hasChoices(item.type) && isOther(item)) ? givenText(item) : `[${t('common.label.empty')}]`
