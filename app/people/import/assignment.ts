import type { Id, Iso } from '@/shell/records'
import type { MultiSelectAttribute } from '@/tenant/TenantProperties'
import { nameInCell, partsOf, type UserImportDefinition } from '@/user/data/UserImport'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type {
  ImportedValue,
  UserImportColumn,
  UserImportPossibleField,
  UserImportRow,
  UserImportTable,
} from './importTable'
import { checkColumns, fieldsNamed, isUnclear } from './checkColumns'
import { plainTitle } from './possibleFields'

type Mappings = UserImportDefinition['multiAttributeMappings']

function optionsNamed(value: string, options: MultiSelectAttribute[]) {
  const languages = [ZvLanguageService.getLanguage(), ZvLanguageService.getFallbackLanguage()]
  return options.filter(({ names }) => value && languages.some((language) => nameInCell(names[language]) === value))
}

/** The values of a column with the options for which they stand: as they were stored, else by name. */
function valuesIn(
  { fieldId }: UserImportColumn,
  options: MultiSelectAttribute[],
  rows: UserImportRow[],
  stored: Mappings = [],
) {
  const isThere = (id: Id) => options.some(({ multiSelectAttributeId }) => multiSelectAttributeId === id)
  const values = new Set(rows.flatMap((row) => (row[fieldId] ? partsOf(row[fieldId].value) : [])))
  return [...values].toSorted().map((valueFromImport): ImportedValue => {
    const named = optionsNamed(valueFromImport, options)
    const known = stored.find(({ original, id }) => original === valueFromImport && (!id || isThere(id)))
    const found = named.length === 1 ? named[0]!.multiSelectAttributeId : undefined
    return { valueFromImport, matchedValue: known ? known.id : found, named: named.length }
  })
}

function assign(column: UserImportColumn, field: UserImportPossibleField, rows: UserImportRow[], mappings?: Mappings) {
  const options = field.multiSelectAttributes
  column.matched = field
  column.multiSelectAttributesFromImportFile = options && valuesIn(column, options, rows, mappings)
}

/** Assigns a column to a field and says what is wrong now. Its values find their options by name. */
export function setMatched(table: UserImportTable, column: UserImportColumn, field: UserImportPossibleField) {
  assign(column, field, table.data)
  checkColumns(table)
}

/** The field that a stored column is assigned to, unless it has been deleted. */
const fieldOf = (fields: UserImportPossibleField[], { type, customFieldId, fieldCreatedAt }: UserImportDefinition) => {
  const isSame = ({ value, createdAt }: UserImportPossibleField) =>
    value === String(customFieldId) && (!fieldCreatedAt || createdAt === fieldCreatedAt)
  return fields.find((field) => field.type === type && (type !== 'CUSTOM_FIELD' || isSame(field)))
}

/** Assigns all columns as they were stored, in the same order. */
export function matchAsStored(table: UserImportTable, definitions: (UserImportDefinition | undefined)[]) {
  for (const [index, definition] of definitions.entries()) {
    const field = definition && fieldOf(table.possibleFields, definition)
    if (field) assign(table.cols[index]!, field, table.data, definition.multiAttributeMappings)
  }
  checkColumns(table)
}

/**
 * Assigns the columns as those with the same titles were in an earlier import, in their order, or to a newer field. Gives back
 * the fields whose column isn't there any more: it can have a new title.
 */
export function takeOverDefinitions(table: UserImportTable, earlier: UserImportDefinition[], since?: Iso) {
  const left = [...earlier]
  const before = table.cols.map((column) => {
    const place = left.findIndex(({ fieldName }) => fieldName === column.fieldName)
    return place < 0 ? undefined : left.splice(place, 1)[0]
  })
  matchAsStored(table, before)
  if (since) matchColumnsAutomatically(table, since)
  const taken = new Set(['', ...table.cols.map(({ matched }) => matched?.value)])
  const lost = new Set(left.map((column) => fieldOf(table.possibleFields, column)))
  return table.possibleFields.filter((field) => lost.has(field) && !taken.has(field.value))
}

/** Beside "Handy", a column "Telefon" holds landlines, and beside "Mail" the directory's names are often no addresses. */
const isSecondChoice = ({ fieldName }: UserImportColumn) =>
  /^(phone|telefon(?!mobil))|prin[cz]ipal/.test(plainTitle(fieldName))

/**
 * Assigns columns by their titles. A field of the organisation's own gets the column before another one with the same
 * title. With a time, only columns without a field get one that was made after it.
 */
export function matchColumnsAutomatically(table: UserImportTable, since?: Iso) {
  const fieldFor = (column: UserImportColumn) =>
    isUnclear(column, table) ? undefined : fieldsNamed(column, table).at(-1)
  const firstChoices = table.cols.filter((column) => !isSecondChoice(column)).map((column) => fieldFor(column)?.type)
  for (const column of table.cols) {
    const field = fieldFor(column)
    const isLeftOut = field?.type.startsWith('LOGIN_') && isSecondChoice(column) && firstChoices.includes(field.type)
    // Outlook writes a column for the language, in which nothing stands.
    const isInTheWay = field?.emptyCells === 'error' && !table.data.some((row) => row[column.fieldId])
    const isOpen = !since || (!column.matched?.value && (field?.createdAt ?? '') > since)
    if (field && isOpen && !isLeftOut && !isInTheWay) assign(column, field, table.data)
  }
  checkColumns(table)
}
