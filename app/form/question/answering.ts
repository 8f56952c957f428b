import { t } from '@/shell/languages/texts'
import { visibleText } from '@/ui/utilities/visibleText'
import { gridAnswerText } from '../data/answers'
import type { FormItem, FormOption, GridAnswer } from '../data/Form'
import type { Multilingual } from '@/shell/records'

/** What every kind of question gets. Answers are written into `item`. */
export interface AnswerProps {
  item: FormItem
  /** A text of the form in the language that is shown. */
  text(names: Multilingual | undefined): string
  readonly?: boolean
  /** Decides how a missing answer is named: it is still to come, or only the editor of a template shows the question. */
  stage?: 'draft' | 'sketch'
  /** The names of the controls that lack an answer, of this question and others. */
  missing?: ReadonlySet<string>
  /** The id of the question's title. */
  labelId: string
}

/** The name of a question's control; each row of a grid has one of its own. */
export const controlName = ({ id, notPersistedClientId }: FormItem, row?: number) =>
  `inputFormField_${id ?? notPersistedClientId}${row === undefined ? '' : `_${row}`}`

export const isTicked = ({ values }: FormItem, { id }: FormOption) => Boolean(values?.some((value) => value === id))

/** Each choice has its place in the list, empty when it isn't ticked. */
export function tick(item: FormItem, choice: FormOption, isOn: boolean) {
  item.values = (item.choices ?? []).map((other) => {
    const isChosen = other.id === choice.id ? isOn : isTicked(item, other)
    return isChosen ? other.id! : null
  })
}

/** The answers in a grid: stored ones are records, new ones their texts until the next save. */
export const gridAnswers = ({ values, valuesAsString }: FormItem) =>
  (valuesAsString ?? values ?? []).map((entry) =>
    typeof entry === 'string' ? (JSON.parse(entry) as GridAnswer) : entry,
  )

/** The column that was chosen in a row of a grid. */
export const chosenColumn = (item: FormItem, row: FormOption) =>
  gridAnswers(item).find((answer) => answer?.rowId === row.id)?.columnId

type Identity = Pick<FormOption, 'id'>
/** Answers a row of a grid: each has its place in the list. */
export function chooseColumn(item: FormItem, row: Identity, column?: Identity) {
  item.valuesAsString = (item.rows ?? []).map((other) => {
    const columnId = other.id === row.id ? column?.id : chosenColumn(item, other)
    return columnId ? gridAnswerText({ rowId: other.id!, columnId }) : null
  })
}

/** An answer beside the choices: an empty text until something is written. */
export const isOther = ({ otherValue }: FormItem) => typeof otherValue === 'string'

/** What reads as that answer: "other" itself when nothing is written beside it. */
export const otherText = (otherValue: FormItem['otherValue']) =>
  typeof otherValue === 'string' && !visibleText(otherValue)
    ? t('form-template-view.label.input.other_option')
    : otherValue

/** The one choice, "other", or neither of them. */
export function choose(item: FormItem, choice: Pick<FormOption, 'id'> | 'other' | undefined) {
  if (choice === 'other') {
    item.value = null
    item.otherValue ??= ''
  } else {
    item.value = choice?.id ?? null
    item.otherValue = null
  }
}
