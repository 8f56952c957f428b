import { extend } from 'quasar'
import { t } from '@/shell/languages/texts'
import type { FormItem, FormOption } from '../data/Form'

let lastNumber = 0
/** What a part of a template is known by until the server gives it an id. Parts of an earlier run can still be there. */
export const newNumber = () => (lastNumber = Math.max(lastNumber + 1, Date.now()))

/** The key of a part: ids are texts and numbers of new parts are numbers, so that they never meet. */
export const keyOf = ({ id, notPersistedClientId }: Pick<FormOption, 'id' | 'notPersistedClientId'>) =>
  id ?? notPersistedClientId!

export const hasChoices = (type: string) => ['MULTIPLE_CHOICE', 'CHECKBOXES', 'DROP_DOWN'].includes(type)

/** To be called after every change of a list: each part knows its place. */
export const renumber = (list: { index: number }[]) => list.forEach((entry, index) => (entry.index = index))

export type OptionKind = 'option' | 'row' | 'column'

/** What stands in an option, row or column that has no name of its own. */
export const defaultName = (kind: OptionKind, index: number) =>
  `${t(`add-or-edit-form-template.label.${kind}`)} ${index + 1}`

export const newOption = (kind: OptionKind, index: number, language: string): FormOption => ({
  notPersistedClientId: newNumber(),
  index,
  title: { [language]: defaultName(kind, index) },
})

/** Gives a question what its type needs. What it had for another type stays, and is there when that type comes back. */
export function prepareQuestion(item: FormItem, language: string) {
  if (hasChoices(item.type)) {
    item.choices ??= []
    if (!item.choices.length && !item.hasOtherOption) item.choices.push(newOption('option', 0, language))
  }
  if (item.type === 'GRID' && !item.rows?.length) {
    item.rows = [newOption('row', 0, language)]
    item.columns = [newOption('column', 0, language)]
  }
  if (item.type === 'SCALE') {
    if (!isScale(item)) Object.assign(item, { lowerBound: 1, upperBound: 5, leftLabel: {}, rightLabel: {} })
    item.leftLabel ??= {}
    item.rightLabel ??= {}
  }
}

const isScale = ({ lowerBound, upperBound }: FormItem) =>
  typeof lowerBound === 'number' && typeof upperBound === 'number' && upperBound > lowerBound

/** A copy that the server will take for something new. */
const asNew = <T extends FormOption>({ id: _id, ...entry }: T) => ({ ...entry, notPersistedClientId: newNumber() }) as T

export function duplicateQuestion(item: FormItem): FormItem {
  const copy = asNew(extend<FormItem>(true, {}, item))
  for (const list of ['choices', 'rows', 'columns'] as const) copy[list] = copy[list]?.map(asNew)
  return copy
}

/** A question with its options: each has texts in several languages. */
export const partsOf = (item: FormItem) => [
  item,
  ...(item.choices ?? []),
  ...(item.rows ?? []),
  ...(item.columns ?? []),
]

const isAsItCame = ({ title }: FormOption) =>
  Object.values(title).every((text) => text.replace(/\d+$/, '1') === defaultName('option', 0)) // others can have gone since

/** Whether people could make nothing of a question: it has no text, or an option that nobody has named beside others. */
export const isUnfinished = ({ type, title, choices }: Pick<FormItem, 'type' | 'title' | 'choices'>) =>
  hasChoices(type) && choices?.length
    ? choices.some(isAsItCame) && (choices.length === 1 || !choices.every(isAsItCame))
    : !Object.values(title).some(Boolean)
