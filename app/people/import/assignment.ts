import { t } from '@/shell/languages/texts'
import type { MultiSelectAttribute } from '@/tenant/TenantProperties'
import type { UserImportDefinition } from '@/user/data/UserImport'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { nameOf } from '@/user/custom-fields/customFields'
import type {
  ImportedValue,
  UserImportColumn,
  UserImportPossibleField,
  UserImportRow,
  UserImportTable,
} from './importTable'
import { checkColumns, invalidAction } from './checkColumns'
import { plainTitle } from './possibleFields'

type Mappings = UserImportDefinition['multiAttributeMappings']

/** The options that a cell names: there can be several. */
export const partsOf = (value: string) => value.split(';').map((part) => part.trim())

function optionFor(value: string, options: MultiSelectAttribute[], mappings: Mappings) {
  if (mappings) {
    const id = mappings.find(({ original }) => original === value)?.id
    return options.find(({ multiSelectAttributeId }) => multiSelectAttributeId === id)
  }
  const languages = [ZvLanguageService.getLanguage(), ZvLanguageService.getFallbackLanguage()]
  return options.findLast(({ names }) => languages.some((language) => names[language]?.trim() === value))
}

function assignOptions(
  column: UserImportColumn,
  options: MultiSelectAttribute[],
  rows: UserImportRow[],
  mappings: Mappings,
) {
  const values = new Set(rows.flatMap((row) => (row[column.fieldId] ? partsOf(row[column.fieldId]!.value) : [])))
  const imported = [...values].toSorted().map((valueFromImport): ImportedValue => {
    const option = optionFor(valueFromImport, options, mappings)
    if (!option) return { valueFromImport }
    return { valueFromImport, matchedValue: option.multiSelectAttributeId, matchedDescription: nameOf(option.names) }
  })
  column.unknownValues = imported
    .filter(({ matchedValue }) => !matchedValue)
    .map(({ valueFromImport }) => valueFromImport)
  column.multiSelectAttributesFromImportFile = imported
  column.multiSelectAttributes = [
    { value: '', description: t('users.label.possible-fields.do_not_import') },
    ...options
      .toSorted((a, b) => a.position - b.position)
      .map(({ multiSelectAttributeId, names }) => ({ value: multiSelectAttributeId, description: nameOf(names) })),
  ]
}

function assign(column: UserImportColumn, field: UserImportPossibleField, rows: UserImportRow[], mappings?: Mappings) {
  const { type, value, description, isRefId, multiSelectAttributes } = field
  Object.assign(column, {
    matched: { type, value, description, isRefId },
    unknownValues: undefined,
    multiSelectAttributesFromImportFile: undefined,
    multiSelectAttributes: undefined,
  })
  if (multiSelectAttributes) assignOptions(column, multiSelectAttributes, rows, mappings)
}

/** Assigns a column to a field and says what is wrong now. Its values find their options by name. */
export function setMatched(table: UserImportTable, column: UserImportColumn, field: UserImportPossibleField) {
  assign(column, field, table.data)
  checkColumns(table)
}

/** The field that a stored column is assigned to, unless it has been deleted. */
const fieldOf = (fields: UserImportPossibleField[], { type, customFieldId }: UserImportDefinition) =>
  fields.find((field) => field.type === type && (type !== 'CUSTOM_FIELD' || field.value === String(customFieldId)))

/** Assigns all columns as they were stored, in the same order. */
export function matchAsStored(table: UserImportTable, definitions: UserImportDefinition[]) {
  for (const [index, definition] of definitions.entries()) {
    const field = fieldOf(table.possibleFields, definition)
    if (field) assign(table.cols[index]!, field, table.data, definition.multiAttributeMappings)
  }
  checkColumns(table)
}

/** Assigns the columns as those with the same titles were assigned in an earlier import. */
export function takeOverDefinitions(table: UserImportTable, earlier: UserImportDefinition[]) {
  const { cols, possibleFields, data } = table
  for (const column of cols) {
    const before = earlier.find(({ fieldName }) => fieldName === column.fieldName)
    const field = before && fieldOf(possibleFields, before)
    if (!field) continue
    assign(column, field, data)
    const values = column.multiSelectAttributesFromImportFile
    if (!values || !before.multiAttributeMappings) continue
    const byName = values.map(({ valueFromImport: original, matchedValue: id }) => ({ original, id }))
    assign(column, field, data, [...before.multiAttributeMappings, ...byName])
  }
  checkColumns(table)
}

/**
 * Assigns columns by their titles. Of several fields with the same title the last one gets the column: the
 * organisation's own ones.
 */
export function matchColumnsAutomatically(table: UserImportTable) {
  const { cols, possibleFields, data } = table
  for (const column of cols) {
    const title = plainTitle(column.fieldName)
    const field = possibleFields.findLast(
      ({ searchValues, type }) => searchValues.includes(title) && !(type === 'ACTION' && invalidAction(column, data)),
    )
    if (field) assign(column, field, data)
  }
  checkColumns(table)
}
