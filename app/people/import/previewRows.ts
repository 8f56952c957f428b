import { addressIn } from '@/user/custom-fields/placeValue'
import { partsOf } from '@/user/data/UserImport'
import type { UserImportColumn, UserImportRow, UserImportTable } from './importTable'

const ROWS = 49

function textOf({ fieldId, multiSelectAttributesFromImportFile: options }: UserImportColumn, row: UserImportRow) {
  const value = row[fieldId]?.value ?? ''
  if (!options) return addressIn(value) // an export holds places with all that belongs to them
  const names = partsOf(value).map(
    (part) => options.find(({ valueFromImport }) => valueFromImport === part)?.matchedDescription,
  )
  return names.filter(Boolean).join('; ')
}

/** The first people as they will be imported. Of two columns for one field the later one shows. */
export function previewOf({ cols, data }: Pick<UserImportTable, 'cols' | 'data'>) {
  const byField = new Map(cols.flatMap((column) => (column.matched?.value ? [[column.matched.value, column]] : [])))
  const columns = [...byField.values()]
  const rows = data.slice(0, ROWS).map((row) => columns.map((column) => textOf(column, row)))
  if (data.length > ROWS) rows.push(columns.map(() => '...'))
  return { titles: columns.map(({ matched }) => matched!.description), rows }
}
