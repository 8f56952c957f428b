import { t } from '@/shell/languages/texts'
import type { UserImportColumn, UserImportRow, UserImportTable } from './importTable'
import { plainTitle } from './possibleFields'

const actions = ['SKIP', 'CREATE', 'UPDATE', 'DEACTIVATE', 'ACTIVATE', 'DELETE', 'INVITE']

/** The first value in the column of actions that says nothing about what to do. */
export const invalidAction = ({ fieldId }: UserImportColumn, rows: UserImportRow[]) =>
  rows.find((row) => row[fieldId] && !actions.includes(row[fieldId].value.toUpperCase()))?.[fieldId]!.value

/** Says of every column what is wrong with its values. */
export function checkColumns({ cols, possibleFields, data }: UserImportTable) {
  const id = cols.find(({ matched }) => matched?.type === 'ID')?.fieldId
  const actionTitles = possibleFields.find(({ type }) => type === 'ACTION')!.searchValues
  const says = (kind: string, reason: string) => `${t(`users.label.${kind}`)}: ${t(`users.label.${kind}.${reason}`)}`
  for (const column of cols) {
    const { fieldId, matched, unknownValues = [] } = column
    const restrictions = possibleFields.find(({ value }) => value === matched?.value)?.restrictions ?? []
    const errors: string[] = []
    const warnings: string[] = []
    if (unknownValues.length) {
      const text = t('users.label.mapping_warnings.no_automatic_matching_of_some_multi_attributes')
      warnings.push([`${text}:`, ...unknownValues].join(' '))
    }
    for (const restriction of restrictions) {
      if (restriction === 'RESTRICTION_ONLY_ACTION_VALUES_ALLOWED') {
        const value = invalidAction(column, data)
        if (value) errors.push(`${t('users.label.invalid_action')}: ${value}`)
      } else if (restriction === 'RESTRICTION_NO_EMPTY_VALUES') {
        // Somebody who is there already keeps what the file doesn't say: an export can hold people without a surname.
        const isMissing = data.some((row) => !row[fieldId] && !(id !== undefined && row[id]))
        if (isMissing) errors.push(says('mapping_errors', 'no_empty_values'))
      } else if (data.some((row) => !row[fieldId])) {
        warnings.push(says('mapping_warnings', 'no_empty_values_recommend'))
      }
    }
    // A column of actions has found no field by its title: people who should be deleted would stay without a word.
    const isIgnoredAction = !matched?.value && actionTitles.includes(plainTitle(column.fieldName))
    const ignored = isIgnoredAction && invalidAction(column, data)
    if (ignored) warnings.push(`${t('users.label.invalid_action')}: ${ignored}`)
    column.error = errors.join(' ') || undefined
    column.warning = warnings.join(' ') || undefined
  }
}

/** What still stands in the way of an import, and what would make it better. */
export function problemsOf({ cols, possibleFields }: UserImportTable) {
  const taken = new Set(cols.map(({ matched }) => matched?.value))
  const missing = possibleFields.filter(({ value }) => !taken.has(value))
  const says = (kind: 'required' | 'recommended') =>
    missing.filter((field) => field[kind]).map(({ description: name }) => t(`users.label.field_is_${kind}`, { name }))
  const [required, recommended] = [says('required'), says('recommended')]
  return { required, recommended, blocked: required.length > 0 || cols.some(({ error }) => error) }
}
