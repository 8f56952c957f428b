import { t, type KeyUnder } from '@/shell/languages/texts'
import { nameOf } from '@/user/custom-fields/customFields'
import { ZvEmailService } from '@/ui/utilities/ZvEmailService'
import {
  lineOf,
  withoutLink,
  type ImportedValue,
  type UserImportColumn,
  type UserImportPossibleField,
  type UserImportRow,
  type UserImportTable,
} from './importTable'
import { plainTitle } from './possibleFields'

const actions = ['SKIP', 'CREATE', 'UPDATE', 'DEACTIVATE', 'ACTIVATE', 'DELETE', 'INVITE']

/** The first value in the column of actions that says nothing about what to do. */
const invalidAction = ({ fieldId }: UserImportColumn, rows: UserImportRow[]) =>
  rows.find((row) => row[fieldId] && !actions.includes(row[fieldId].value.toUpperCase()))?.[fieldId]!.value

/** The fields that the title of a column can mean. */
export const fieldsNamed = (column: UserImportColumn, { possibleFields, data }: UserImportTable) =>
  possibleFields.filter(
    ({ searchValues, type }) =>
      searchValues.includes(plainTitle(column.fieldName)) && !(type === 'ACTION' && invalidAction(column, data)),
  )

/** Whether the title of a column is also that of another column, or of several of the organisation's own fields. */
export function isUnclear(column: UserImportColumn, table: UserImportTable) {
  const fields = fieldsNamed(column, table)
  if (!fields.length) return false
  const title = plainTitle(column.fieldName)
  const namesakes = table.cols.filter(
    (other) => plainTitle(other.fieldName) === title && fieldsNamed(other, table).length,
  )
  return namesakes.length > 1 || fields.filter(({ type }) => type === 'CUSTOM_FIELD').length > 1
}

const MOST_LINES = 20
/** Adds to a text which rows of the file it is about. */
function about(text: string, rows: UserImportRow[]) {
  const lines = rows.flatMap((row) => lineOf(row) ?? [])
  if (!lines.length) return text
  const more = lines.length > MOST_LINES ? ` … (${lines.length})` : ''
  return `${text} ${t('users.label.rows', { rows: lines.slice(0, MOST_LINES).join(', ') + more })}`
}

/** What lists say of people who are only kept in the books. */
const hasLeft = /^(verstorben|ausgetreten|ausgeschieden|gekündigt|inaktiv|deceased|resigned|inactive)/i

type Fault = KeyUnder<'users.label.mapping_warnings'>
/** Programs write "?" for letters that an encoding lacks: whoever is there already would lose their name. */
const lostLetters = (value: string) => (/\p{L}\?|\?\p{L}/u.test(value) ? 'lost_letters' : undefined)
/** Why the server won't take a value, or shouldn't. */
const refusals: Partial<Record<UserImportPossibleField['type'], (value: string) => Fault | undefined>> = {
  LOGIN_EMAIL_ADDRESS(value) {
    const address = withoutLink(value)
    if (!ZvEmailService.isValidEmailAddress(address)) return 'no_email'
    return ZvEmailService.isEmailAddressInWhitelist(address) ? undefined : 'address_not_allowed'
  },
  // A spreadsheet that is saved as text makes "4,91716E+11" of a number.
  LOGIN_MOBILE_PHONE_NUMBER: (value) =>
    /^\+?\d{5,15}$/.test(value.replace(/[^+\d]/g, '')) ? undefined : 'no_phone_number',
  LANGUAGE: (value) => (/^[a-z]{2}$/i.test(value) ? undefined : 'no_language'),
  FIRSTNAME: lostLetters,
  LASTNAME: lostLetters,
}

/** The rows with something wrong in a column, by what it is. Those that only name people aren't among them. */
function faultsIn({ fieldId, fieldName, matched }: UserImportColumn, { cols, data }: UserImportTable) {
  const columnOf = (type: string) => cols.find((column) => column.matched?.type === type)?.fieldId ?? ''
  const [action, address] = [columnOf('ACTION'), columnOf('LOGIN_EMAIL_ADDRESS')]
  const { type = 'NO_MAPPING', isRefId } = matched ?? {}
  const isLogin = type.startsWith('LOGIN_')
  const isOfEnd = /austritt|abgang|entlass|kündig|termination|leaving|leaver?date|dateleft/.test(plainTitle(fieldName))
  const faults = new Map<Fault, UserImportRow[]>()
  const met = new Set<string>()
  for (const row of data) {
    const wanted = row[action]?.value.toLowerCase()
    const value = row[fieldId]?.value
    if (!value || (wanted && wanted !== 'create' && wanted !== 'update')) continue
    const key = withoutLink(value).toLowerCase()
    // A second row would change what the first has written. Couples have one landline, and come in by their addresses.
    const isOfOne = isLogin ? type === 'LOGIN_EMAIL_ADDRESS' || !row[address] : isRefId || type === 'ID'
    const isRepeated = isOfOne && wanted !== 'update' && met.has(key)
    met.add(key)
    const isLeaver = isOfEnd ? /\d\D+\d/.test(value) : hasLeft.test(value) // not "3 Monate"
    const repeated = isLogin ? 'named_before' : 'same_number'
    const fault = isLeaver ? 'leavers' : (refusals[type]?.(value) ?? (isRepeated ? repeated : undefined))
    if (fault && !faults.get(fault)?.push(row)) faults.set(fault, [row])
  }
  return faults
}

/** Whether an unknown value names several options with commas between them, which can be a part of names. */
const hasCommas = ({ valueFromImport: value }: ImportedValue, { matched }: UserImportColumn) =>
  value.includes(',') &&
  value.split(',').some((part) => matched!.multiSelectAttributes!.some(({ names }) => nameOf(names) === part.trim()))

/** Says of every column what is wrong with its values. */
export function checkColumns(table: UserImportTable) {
  const { cols, possibleFields, data } = table
  const id = cols.find(({ matched }) => matched?.type === 'ID')?.fieldId
  const taken = new Set(cols.map(({ matched }) => matched?.value))
  const actionTitles = possibleFields.find(({ type }) => type === 'ACTION')!.searchValues
  for (const column of cols) {
    const { fieldId, matched, multiSelectAttributesFromImportFile: values = [] } = column
    const errors: string[] = []
    const warnings: string[] = []
    const warn = (fault: Fault, rows: UserImportRow[] = []) =>
      warnings.push(about(t(`users.label.mapping_warnings.${fault}`), rows))
    const open = values.filter(({ matchedValue }) => !matchedValue)
    if (open.some((value) => hasCommas(value, column))) warn('separate_by_semicolon')
    for (const unclear of [false, true]) {
      const names = open.filter(({ named }) => named > 1 === unclear).map(({ valueFromImport }) => valueFromImport)
      const fault = unclear ? 'several_options_with_this_name' : 'no_automatic_matching_of_some_multi_attributes'
      if (names.length) warnings.push([`${t(`users.label.mapping_warnings.${fault}`)}:`, ...names].join(' '))
    }
    const isLeftOut = !matched?.value && fieldsNamed(column, table).some(({ value }) => !taken.has(value))
    if (isLeftOut && isUnclear(column, table)) warn('several_with_this_name')
    // Also where its title has found no field because of that: people who should be deleted would stay without a word.
    const isAction = matched?.value ? matched.type === 'ACTION' : actionTitles.includes(plainTitle(column.fieldName))
    const invalid = isAction && invalidAction(column, data)
    if (invalid) (matched?.value ? errors : warnings).push(`${t('users.label.invalid_action')}: ${invalid}`)
    const empty = data.filter((row) => !row[fieldId])
    // Somebody who is there already keeps what the file doesn't say: an export can hold people without a surname.
    const missing = empty.filter((row) => id === undefined || !row[id])
    if (matched?.emptyCells === 'error' && missing.length) {
      const text = `${t('users.label.mapping_errors')}: ${t('users.label.mapping_errors.no_empty_values')}`
      errors.push(about(text, missing))
    }
    if (matched?.emptyCells === 'warning' && empty.length) {
      const text = `${t('users.label.mapping_warnings')}: ${t('users.label.mapping_warnings.no_empty_values_recommend')}`
      warnings.push(about(text, empty))
    }
    for (const [fault, rows] of faultsIn(column, table)) warn(fault, rows)
    column.error = errors.join(' ') || undefined
    column.warning = warnings.join(' ') || undefined
  }
}

/** What still stands in the way of an import, and what would make it better. */
export function problemsOf({ cols, possibleFields, data }: UserImportTable) {
  const taken = new Set(cols.map(({ matched }) => matched?.value))
  const unused = cols.filter(({ matched }) => !matched?.value)
  const hasAddresses = data.some((row) => unused.some(({ fieldId }) => row[fieldId]?.value.includes('@')))
  // A file that names people by their numbers can bring a single new value, and later ones their addresses.
  const needsNone = !hasAddresses && cols.some(({ matched }) => matched?.isRefId)
  const missing = possibleFields.filter(
    ({ value, type }) => !taken.has(value) && !(needsNone && type === 'LOGIN_EMAIL_ADDRESS'),
  )
  const says = (kind: 'required' | 'recommended') =>
    missing.filter((field) => field[kind]).map(({ description: name }) => t(`users.label.field_is_${kind}`, { name }))
  const required = says('required')
  const isFirstPersonLost = cols.some(({ fieldName }) => ZvEmailService.isValidEmailAddress(withoutLink(fieldName)))
  const recommended = isFirstPersonLost ? [t('users.helptext.user-import-step1-select-file-1')] : says('recommended')
  // These can stand far below.
  const names = cols.flatMap(({ error, warning, fieldName }) => (error || warning ? fieldName : [])).join(', ')
  if (names) recommended.push(t('users.label.noted_columns', { names }))
  return { required, recommended, blocked: required.length > 0 || cols.some(({ error }) => error) }
}
