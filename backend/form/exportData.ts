/*
 * Turns stored forms into a table: one definition for each column and one record for each form,
 * either for a template or for one sending. A column carries its own read function, which takes a
 * form and gives a cell, so the two exported functions only have to choose columns and forms and
 * hand both to tableOf. Forms pass through asShown before a column reads them, and people pass
 * through userFor, so what is held back there can't come out in a cell. Where a step is anonymous,
 * the columns about its person are empty or left out, and its time is cut to the day.
 */
import type { ExportCell, ExportColumnType, FormExportData, FormItem, GridAnswer } from '@/form/data/Form'
import type { Id, Iso } from '@/shell/records'
import type { User } from '@/user/data/User'
import type { Tenant } from '../frame/tenant'
import { shownDayOf } from '../frame/wallClock'
import { displayName, userFor } from '../user/users'
import { asShown, isAnonymous, type Sending, type StoredForm, type StoredTemplate } from './forms'
import { countedIn, recipientOf, unregisteredIn } from './sendings'

/**
 * A cell as a column's read gives it. The column number is missing here because tableOf adds it
 * from the column's place in the list.
 */
type Cell = Omit<ExportCell, 'column'>
interface Column {
  type: ExportColumnType
  itemId?: Id
  rowId?: Id
  read(form: StoredForm): Cell
}

/**
 * The place in the columns array ties a cell to its definition: both get the same index. A read
 * that gives an empty object still leaves a cell with its number, so all records have the same
 * length.
 */
const tableOf = (columns: Column[], forms: StoredForm[]): FormExportData => ({
  definitions: columns.map(({ type, itemId, rowId }, column) => ({ column, type, itemId, rowId })),
  records: forms.map((form) => ({ data: columns.map(({ read }, column) => ({ column, ...read(form) })) })),
})

/** The columns about a person. What people sign in with is for administrators, as the app tells them. */
function personColumns(tenant: Tenant, me: User, idOf: (form: StoredForm) => Id | undefined, suffix = ''): Column[] {
  // The suffix makes one set of columns serve several stages: LOGIN with _SUBMITTER becomes
  // LOGIN_SUBMITTER, and without a suffix it stays LOGIN. The cast is needed because a joined
  // string is wider than the union of column types.
  const column = (name: string, read: (user: User) => string | undefined): Column => ({
    type: `${name}${suffix}` as ExportColumnType,
    // When idOf gives nothing, or an id that the tenant doesn't have, the cell's value is
    // undefined and the row stays.
    read(form) {
      const user = tenant.users.get(idOf(form) ?? '')
      return { value: user && read(userFor(tenant, me, user)) }
    },
  })
  const login = column('LOGIN', ({ username, mobilePhoneNumber }) => username ?? mobilePhoneNumber)
  return [
    column('USERID', ({ id }) => id),
    ...(me.admin ? [login] : []),
    column('USERNAME', ({ alias, firstname, lastname }) => alias || displayName(firstname, lastname)),
  ]
}

const alike: Partial<Record<ExportColumnType, ExportColumnType>> = {
  PARAGRAPH_TEXT: 'TEXT',
  CHECKBOXES: 'MULTIPLE_CHOICE',
  DROP_DOWN: 'MULTIPLE_CHOICE',
}
/** The kind of a column: answers of one kind can stand in one. */
const kindOf = (type: ExportColumnType) => alike[type] ?? type

/** A question's column; a grid has one for each row. */
function itemColumns({ id, type, rows = [] }: FormItem): Column[] {
  // The id alone isn't enough, since a question can have changed its type. A TEXT answer still
  // counts for what is now PARAGRAPH_TEXT, but not for what is now a DATE.
  const answer = (form: StoredForm) => form.items.find((item) => item.id === id && kindOf(item.type) === kindOf(type))
  if (type === 'GRID')
    return rows.map(({ id: rowId }) => ({
      type,
      itemId: id,
      rowId,
      // The list of grid answers can hold null, hence the optional access to each entry. The cell
      // gets the id of the chosen column, or undefined for a row without an answer.
      read: (form) => ({
        value: (answer(form)?.values as (GridAnswer | null)[] | undefined)?.find((entry) => entry?.rowId === rowId)
          ?.columnId,
      }),
    }))
  return [{ type, itemId: id, read: (form) => cellOf(answer(form)) }]
}

const two = (number: number | null | undefined) => String(number ?? 0).padStart(2, '0')

/**
 * Reduces an item to what a table can show. A form that lacks the question gives an empty cell.
 */
function cellOf(item: FormItem | undefined): Cell {
  if (!item) return {}
  const { type, value, values, otherValue, year, month, day, hour, minute } = item
  // Months count from zero: year 2024, month 1, day 5 becomes 2024-02-05. Without a year there is
  // no date, while a missing day is written as 00.
  if (type === 'DATE') return { value: year ? `${year}-${two((month ?? 0) + 1)}-${two(day)}` : undefined }
  // Hour 0 is a real answer, so the type is tested and not the truth of the value: hour 0 with
  // minute 5 becomes 00:05.
  if (type === 'TIME') return { value: typeof hour === 'number' ? `${two(hour)}:${two(minute)}` : undefined }
  // An upload shows how many files it has, not their ids; an empty list counts as no answer.
  if (type.startsWith('UPLOAD')) return { value: values?.length ? String(values.length) : undefined }
  const ids = values?.filter((entry): entry is Id => typeof entry === 'string')
  return { value: value === undefined || value === null ? undefined : String(value), values: ids, otherValue }
}

/**
 * Values are strings by now, so an answered 0 or false counts as filled. An otherValue counts even
 * when it is empty, since the string is there at all.
 */
const isFilled = ({ value, values, otherValue }: Cell) =>
  Boolean(value || values?.length) || typeof otherValue === 'string'

/** The template's questions, then what was answered to those that have gone or have become another kind since. */
function answerColumns(template: StoredTemplate, forms: StoredForm[]) {
  // Two questions share a column when id, kind and grid row agree, so a form that still has
  // DROP_DOWN falls under the template's MULTIPLE_CHOICE.
  const keyOf = ({ itemId, type, rowId }: Column) => `${itemId} ${kindOf(type)} ${rowId}`
  // A Map keeps the order of insertion: the template's columns come first and in its order, and
  // older questions follow as the forms bring them up.
  const columns = new Map(template.items.flatMap(itemColumns).map((column) => [keyOf(column), column]))
  for (const form of forms)
    for (const column of form.items.flatMap(itemColumns))
      if (!columns.has(keyOf(column)) && isFilled(column.read(form))) columns.set(keyOf(column), column)
  return [...columns.values()]
}

type Entry = StoredForm['histories'][number]
/**
 * For an anonymous step the exact moment gives way to its day. A step that the form hasn't taken
 * gives undefined.
 */
const timeOf = (tenant: Tenant, form: StoredForm, entry: Entry | undefined) =>
  entry && isAnonymous(form, entry.from) ? shownDayOf(tenant, entry.createdAt) : entry?.createdAt

/** Exports all forms of a template that the user sees. */
export function exportForms(tenant: Tenant, me: User, template: StoredTemplate, stored: StoredForm[]) {
  const forms = stored.map(asShown)
  // Builds the person and date columns of one step. The first history entry that matches counts,
  // and idOf gives no id for an anonymous one, which leaves the person's cells empty.
  const stage = (suffix: string, date: ExportColumnType, isStep: (entry: Entry) => boolean): Column[] => {
    const entryOf = ({ histories }: StoredForm) => histories.find(isStep)
    const idOf = (form: StoredForm) => {
      const entry = entryOf(form)
      return entry && !isAnonymous(form, entry.from) ? entry.userId : undefined
    }
    return [
      ...personColumns(tenant, me, idOf, suffix),
      { type: date, read: (form) => ({ value: timeOf(tenant, form, entryOf(form)) }) },
    ]
  }
  // Forms keep the flow with which they began.
  const flows = new Set([template, ...forms].map(({ flowType }) => flowType))
  // A processor's columns appear when the template or at least one form has a flow with that
  // stage. LEVEL_ONE alone brings processor 1, LEVEL_TWO brings both, and without either of them
  // just the submitter is listed.
  const columns: Column[] = [
    ...stage('_SUBMITTER', 'SUBMISSION_DATE_SUBMITTER', ({ from }) => from === 'INIT'),
    ...(flows.has('LEVEL_ONE') || flows.has('LEVEL_TWO')
      ? stage('_PROCESSOR_1', 'PROCESS_DATE_PROCESSOR_1', ({ from }) => from === 'L1')
      : []),
    ...(flows.has('LEVEL_TWO') ? stage('_PROCESSOR_2', 'PROCESS_DATE_PROCESSOR_2', ({ from }) => from === 'L2') : []),
    { type: 'STATE', read: ({ flowState }) => ({ value: flowState }) },
    ...answerColumns(template, forms),
  ]
  return tableOf(columns, forms)
}

/** Exports the answers to one campaign or survey, and how far everybody has come. */
export function exportSending(tenant: Tenant, me: User, sending: Sending) {
  const { original } = sending
  const isHidden = isAnonymous(original, 'L1')
  const state = (type: ExportColumnType, dateOf: (form: StoredForm) => Iso | undefined): Column => ({
    type,
    read(form) {
      const at = dateOf(form)
      return { value: at && isHidden ? shownDayOf(tenant, at) : at }
    },
  })
  // Gives the time at which a form first entered a state, or undefined when it never did.
  const reached = (state: string) => (form: StoredForm) => form.histories.find(({ to }) => to === state)?.createdAt
  const columns: Column[] = [
    ...(isHidden ? [] : personColumns(tenant, me, recipientOf)),
    state('STATE_UNREAD', ({ histories }) => histories[0]!.createdAt),
    state('STATE_READ', ({ openedAt }) => openedAt),
    state('STATE_INWORK', ({ workedAt }) => workedAt),
    state('STATE_CONFIRM', reached('CONFIRM')),
    state('STATE_CANCEL', reached('CANCEL')),
    ...original.items
      .filter(({ writable }) => writable.includes('L1'))
      .flatMap(itemColumns)
      .map(({ read, ...column }) => ({
        ...column,
        // An answer counts once its form is confirmed. Until then the cell stays empty, though the
        // row and its state columns are there.
        read: (form: StoredForm) => (form.flowState === 'CONFIRM' ? read(form) : {}),
      })),
  ]
  // Unregistered people are added just where names are shown. In an anonymous table, extra rows
  // for them would make it differ from the survey's figures.
  const forms = [...countedIn(tenant, sending), ...(isHidden ? [] : unregisteredIn(tenant, sending))]
  return tableOf(columns, forms.map(asShown))
}
