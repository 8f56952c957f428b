import { nameOf } from '@/user/custom-fields/customFields'
import { addressIn } from '@/user/custom-fields/placeValue'
import { partsOf } from '@/user/data/UserImport'
import type { UserImportColumn, UserImportRow, UserImportTable } from './importTable'

const ROWS = 49

function textOf(
  { fieldId, matched, multiSelectAttributesFromImportFile: values }: UserImportColumn,
  row: UserImportRow,
) {
  const value = row[fieldId]?.value ?? ''
  if (!values) return addressIn(value) // an export holds places with all that belongs to them
  const ids = partsOf(value).map((part) => values.find(({ valueFromImport }) => valueFromImport === part)?.matchedValue)
  const options = ids.flatMap(
    (id) => matched!.multiSelectAttributes!.find((option) => option.multiSelectAttributeId === id) ?? [],
  )
  return options.map(({ names }) => nameOf(names)).join('; ')
}

/** The first people as they will be imported. Of two columns for one field the later one counts where it holds something. */
export function previewOf({ cols, data }: Pick<UserImportTable, 'cols' | 'data'>) {
  const columns = cols.filter(({ matched }) => matched?.value)
  const fields = [...new Map(columns.map(({ matched }) => [matched!.value, matched!.description]))]
  const textIn = (row: UserImportRow, field: string) => {
    const texts = columns.filter(({ matched }) => matched!.value === field).map((column) => textOf(column, row))
    return texts.filter(Boolean).at(-1) ?? ''
  }
  const rows = data.slice(0, ROWS).map((row) => fields.map(([field]) => textIn(row, field)))
  if (data.length > ROWS) rows.push(fields.map(() => '...'))
  return { titles: fields.map(([, title]) => title), rows }
}
