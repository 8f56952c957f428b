import { t } from '@/shell/languages/texts'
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

type Refusal =
  | 'no_email'
  | 'address_not_allowed'
  | 'no_phone_number'
  | 'no_language'
  | 'lost_letters'
  | 'named_before'
  | 'same_number'
/** Programs write "?" for letters that an encoding lacks: whoever is there already would lose their name. */
const lostLetters = (value: string) => (/\p{L}\?|\?\p{L}/u.test(value) ? 'lost_letters' : undefined)
/** Why the server won't take a value, or shouldn't. */
const refusals: Partial<Record<UserImportPossibleField['type'], (value: string) => Refusal | undefined>> = {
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

/** Whether a column holds what nobody else has: a second row with it would change what the first has written. */
const isOfOne = ({ type, isRefId }: NonNullable<UserImportColumn['matched']>) =>
  isRefId || type === 'ID' || type === 'LOGIN_EMAIL_ADDRESS' || type === 'LOGIN_MOBILE_PHONE_NUMBER'

/** The rows that will be refused for their value in a column, by the reason. Those that only name people aren't. */
function refusedIn({ fieldId, matched }: UserImportColumn, { cols, data }: UserImportTable) {
  const columnOf = (type: string) => cols.find((column) => column.matched?.type === type)?.fieldId ?? ''
  const [action, address] = [columnOf('ACTION'), columnOf('LOGIN_EMAIL_ADDRESS')]
  const refused = new Map<Refusal, UserImportRow[]>()
  const repeated = matched?.type.startsWith('LOGIN_') ? 'named_before' : 'same_number'
  const met = new Set<string>()
  for (const row of matched ? data : []) {
    const wanted = row[action]?.value.toLowerCase()
    const value = row[fieldId]?.value
    if (!value || (wanted && wanted !== 'create' && wanted !== 'update')) continue
    const key = withoutLink(value).toLowerCase()
    // Couples have one landline, and come in by their addresses.
    const isShared = matched!.type === 'LOGIN_MOBILE_PHONE_NUMBER' && row[address]
    const isRepeated = isOfOne(matched!) && wanted !== 'update' && met.has(key) && !isShared
    met.add(key)
    const reason = refusals[matched!.type]?.(value) ?? (isRepeated ? repeated : undefined)
    if (reason && !refused.get(reason)?.push(row)) refused.set(reason, [row])
  }
  return refused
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
    const open = values.filter(({ matchedValue }) => !matchedValue)
    for (const [reason, entries] of [
      ['no_automatic_matching_of_some_multi_attributes', open.filter((value) => !value.isUnclear)],
      ['several_options_with_this_name', open.filter((value) => value.isUnclear)],
    ] as const) {
      const names = entries.map(({ valueFromImport }) => valueFromImport)
      if (names.length) warnings.push([`${t(`users.label.mapping_warnings.${reason}`)}:`, ...names].join(' '))
    }
    if (open.some((value) => hasCommas(value, column)))
      warnings.push(t('users.label.mapping_warnings.separate_by_semicolon'))
    const isLeftOut = !matched?.value && fieldsNamed(column, table).some(({ value }) => !taken.has(value))
    if (isLeftOut && isUnclear(column, table)) warnings.push(t('users.label.mapping_warnings.several_with_this_name'))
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
    for (const [reason, rows] of refusedIn(column, table))
      warnings.push(about(t(`users.label.mapping_warnings.${reason}`), rows))
    const leavers = /austritt|abgang|entlass|kündigung|termination/.test(plainTitle(column.fieldName))
      ? data.filter((row) => /\d\D+\d/.test(row[fieldId]?.value ?? '')) // a date, not "3 Monate"
      : []
    if (leavers.length) warnings.push(about(t('users.label.mapping_warnings.leavers'), leavers))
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
  const isFirstPersonLost = cols.some(({ fieldName }) => ZvEmailService.isValidEmailAddress(fieldName))
  const recommended = isFirstPersonLost ? [t('users.helptext.user-import-step1-select-file-1')] : says('recommended')
  return { required, recommended, blocked: required.length > 0 || cols.some(({ error }) => error) }
}
