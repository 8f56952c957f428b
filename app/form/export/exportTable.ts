/*
 * Turns exported records into a table of headers and texts, for spreadsheets and PDF files alike.
 * tableOf first joins each column with its question, then headerOf names the columns and textOf
 * fills the cells according to the column's type. Cells are matched by column number and not by
 * their place in the record.
 */
import { t, type KeyUnder } from '@/shell/languages/texts'
import { dayjs } from '@/shell/languages/dates'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { nameOf } from '@/user/custom-fields/customFields'
import type { ExportCell, ExportColumnType, FormExportData, FormItem, FormOption } from '../data/Form'
import { stateNames } from '../editorStages'
import { otherText } from '../question/answering'
import { hasChoices } from '../template/questions'
import { filesText, titleOf } from './answerTexts'

export interface Column {
  type: ExportColumnType
  /**
   * Absent for columns about people, times and states, and for questions that none of the given
   * items knows.
   */
  item?: FormItem
  /** The row of a grid. */
  row?: FormOption
}
type Text = string | number

const statistic = (name: KeyUnder<'form-view-answers.label.statistic'>) => () =>
  t(`form-view-answers.label.statistic.${name}`)

/**
 * Functions and not texts, so that the language is the one in use when the table is made.
 */
const headers: Partial<Record<string, () => string>> = {
  USERID: () => 'User ID',
  LOGIN: () => `${t('common.label.email')} / ${t('common.label.mobile_phone_no')}`,
  USERNAME: () => t('common.label.name'),
  SUBMISSION_DATE: () => t('common.label.submission_date'),
  PROCESS_DATE: () => t('common.label.processing_date'),
  STATE: () => t('common.label.state'),
  STATE_UNREAD: statistic('sent_on'),
  STATE_READ: statistic('opened'),
  STATE_INWORK: statistic('campaign.inWork'),
  STATE_CONFIRM: statistic('campaign.confirm'),
  STATE_CANCEL: statistic('canceled'),
}
const people: Record<string, () => string> = {
  SUBMITTER: () => `${t('common.label.submitter')} - `,
  PROCESSOR_1: () => `${t('common.label.processor')} - `,
  PROCESSOR_2: () => `${t('common.label.second_processor')} - `,
}

function headerOf({ type, item, row }: Column) {
  if (item) return (nameOf(item.title) || t('common.label.no_title')) + (row ? ` [${nameOf(row.title)}]` : '')
  // SUBMISSION_DATE_SUBMITTER splits into the field SUBMISSION_DATE and the person SUBMITTER.
  // STATE_CONFIRM does not match, so the whole type is the field and no person is put before it.
  const [, field = type, person] = /^(.+?)_(SUBMITTER|PROCESSOR_[12])$/.exec(type) ?? []
  const header = headers[field]?.()
  return header === undefined ? 'unknown item' : (person ? people[person]!() : '') + header
}

function scaleText(value: Text) {
  // Gives a number and not a text, so that "7" arrives in the spreadsheet as 7. What does not
  // start with an integer is logged and marked in its cell.
  const number = Number.parseInt(String(value), 10)
  if (!Number.isNaN(number)) return number
  zvRemoteLogger.error(`FormExportService: Linear scale but not an int value: ${value}`)
  return 'error no int'
}

/** A choice or a column of a grid by its title, all else as it came. A question keeps those of an earlier type. */
function answerOf({ item }: Column, value: Text | null) {
  if (value === null) return ''
  if (item && hasChoices(item.type)) return titleOf(item.choices, value) ?? `unknown choice ${value}`
  if (item?.type === 'GRID') return titleOf(item.columns, value) ?? `unknown column ${value}`
  // Typed text rarely equals the id of a choice and then stays as it is; an id left from the time
  // when the question had choices becomes its title.
  return titleOf(item?.choices, value) ?? String(value)
}

function textOf(column: Column, { value, values, otherValue }: ExportCell, isAnonymous: boolean): Text {
  const { type } = column
  // Not a test for truth, as 0 is a valid answer.
  const hasValue = value !== undefined && value !== null && value !== ''
  if (type === 'STATE') {
    const label = stateNames[value as keyof typeof stateNames]
    // A state without a name, such as INIT, is shown as it came.
    return label ? t(`form-view-answers.label.${label}`) : String(value ?? '')
  }
  // The underscores on both sides keep questions of type DATE out of this branch; their answers go
  // through answerOf.
  if (type.startsWith('STATE_') || type.includes('_DATE_')) {
    const moment = hasValue ? dayjs(String(value)).format('YYYY-MM-DD HH:mm') : ''
    return isAnonymous ? moment.slice(0, 'YYYY-MM-DD'.length) : moment // the minute could tell who it was
  }
  if (type === 'SCALE') return hasValue ? scaleText(value) : ''
  if (type === 'UPLOAD_DOCUMENT' || type === 'UPLOAD_IMAGE')
    return hasValue ? filesText(Number(value), type === 'UPLOAD_IMAGE' ? 'images' : 'files') : ''
  const answers = hasValue ? [value] : (values ?? [])
  // For questions with choices an empty text still means that "Other" was chosen, so otherText has
  // to see it before the filter below drops empty texts.
  const other = hasChoices(type) ? otherText(otherValue) : otherValue
  return [...answers.map((entry) => answerOf(column, entry)), other].filter(Boolean).join(', ')
}

/**
 * The columns with their headers, and a row of texts for each form. Of several versions of a question the first that fits
 * counts; the others know the choices that it has lost.
 */
export function tableOf(
  { definitions, records }: FormExportData,
  items: FormItem[],
  isAnonymous: (type: ExportColumnType) => boolean = () => false,
) {
  const columns = definitions
    .toSorted((a, b) => a.column - b.column)
    .map(({ column, type, itemId, rowId }) => {
      // The check for undefined keeps columns without a question from matching items that have no
      // id.
      const versions = items.filter(({ id }) => itemId !== undefined && id === itemId)
      const fits = (version: FormItem) =>
        version.type === type && (!rowId || version.rows?.some(({ id }) => id === rowId))
      // If no version fits, the first still lends its title to the header. Callers therefore put
      // the current template's items before those of older forms.
      const newest = versions.find(fits) ?? versions[0]
      // Choices of all versions are joined in order, and titleOf takes the first match: the title
      // in the earliest version given wins, while a lost choice is still found further on.
      const all = (name: 'choices' | 'columns') => versions.flatMap((version) => version[name] ?? [])
      const item = newest && { ...newest, choices: all('choices'), columns: all('columns') }
      return { column, type, item, row: item?.rows?.find(({ id }) => id === rowId) }
    })
  // Lets a name column find its id column, as USERNAME_SUBMITTER finds USERID_SUBMITTER. Question
  // types may repeat and overwrite each other here, but they are not looked up.
  const numbers = new Map<string, number>(columns.map(({ type, column }) => [type, column]))
  const rows = records.map(({ data }) => {
    const cells = new Map(data.map((cell) => [cell.column, cell]))
    /** Of deleted people only the id is left. */
    const isDeleted = ({ type, column }: (typeof columns)[number]) =>
      type.startsWith('USERNAME') &&
      !cells.get(column)?.value &&
      Boolean(cells.get(numbers.get(type.replace('NAME', 'ID'))!)?.value)
    // Goes through the columns and not the cells, so a record with gaps still gives a row as long
    // as the header.
    return columns.map((column) =>
      isDeleted(column)
        ? t('common.label.deleted_user_name')
        : textOf(column, cells.get(column.column) ?? { column: column.column }, isAnonymous(column.type)),
    )
  })
  return { columns, header: columns.map(headerOf), rows }
}
