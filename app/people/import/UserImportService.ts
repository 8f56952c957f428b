/*
 * Turns a sheet of people into a table whose columns are assigned to fields, and such a table into
 * what the server stores. A file and a stored import both pass through newTable; the columns of a
 * file are then matched by their titles, those of a stored import by their definitions. setMatched
 * and takeOverDefinitions change that table in place, and metaDataOf reads it when an import is
 * created or updated. startImport sends only an id, so changes to the table have to be stored
 * before it.
 */
import { markRaw } from 'vue'
import type { SheetReadResult } from '@/document/spreadsheet/sheet'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { AppSystemService } from '@/tenant/AppSystemService'
import type { UserImportData, UserImportDefinition, UserImportMetaData } from '@/user/data/UserImport'
import { UserDataService } from '@/user/data/UserDataService'
import { matchAsStored, matchColumnsAutomatically, setMatched, takeOverDefinitions } from './assignment'
import { withLine, withoutLink, type UserImportColumn, type UserImportRow, type UserImportTable } from './importTable'
import { buildPossibleFields } from './possibleFields'

const EXAMPLES = 5

const emptyMarker = () => `<${t('common.label.empty')}>`

function exampleOf(fieldId: number, rows: UserImportRow[]) {
  // Takes the first five rows, not the first five values, so gaps show up as the marker. For a
  // cell "P-1" and an empty one the result is 'P-1' '<empty>'.
  const values = rows.slice(0, EXAMPLES).map((row) => `'${row[fieldId]?.value ?? emptyMarker()}' `)
  return `${t('users.label.example_data')}: ${values.join('')}`
}

/**
 * Copies only id and title of a column, so nothing else of a stored definition gets into the
 * table. markRaw keeps Vue from making every row reactive, which also means that a change inside
 * the rows updates no view.
 */
const newTable = (
  filename: string,
  cols: Pick<UserImportColumn, 'fieldId' | 'fieldName'>[],
  data: UserImportRow[],
  id?: Id,
): UserImportTable => ({
  id,
  filename,
  possibleFields: buildPossibleFields(),
  cols: cols.map(({ fieldId, fieldName }) => ({ fieldId, fieldName, exampleData: exampleOf(fieldId, data) })),
  data: markRaw(data),
})

/** What was read from a file, with the columns that find their fields themselves. */
function transformExcelCsvData({ cols, data, lines }: SheetReadResult, filename: string) {
  const named = cols.map(({ fieldId, fieldName }) => ({ fieldId, fieldName: fieldName.trim() || emptyMarker() }))
  // Ties each row to its line in the file, which the warnings name. Rows and lines must have the
  // same order.
  const numbered = data.map((row, index) => withLine(row, lines[index]!))
  const table = newTable(filename, named, numbered)
  matchColumnsAutomatically(table)
  return table
}

/** A stored import, assigned as it was stored. */
function transformServerData({ id, filename, definitions, records }: UserImportData) {
  // These rows get no line numbers, so warnings about a stored import don't say where a value
  // stands.
  const rows = records.map(({ data }) => Object.fromEntries(data.map(({ fieldId, value }) => [fieldId, { value }])))
  const named = definitions.map((each) => ({ ...each, fieldName: each.fieldName || '<missing field name>' }))
  const table = newTable(filename, named, rows, id)
  matchAsStored(table, definitions)
  return table
}

function definitionOf(column: UserImportColumn): UserImportDefinition {
  const { fieldId, fieldName, matched, multiSelectAttributesFromImportFile: values } = column
  const { type = 'NO_MAPPING', value: customFieldId, createdAt: fieldCreatedAt, isRefId: refId } = matched ?? {}
  // A value without one option of its name isn't noted: it finds that once it is made.
  const multiAttributeMappings = values
    ?.filter(({ matchedValue, named }) => matchedValue || named === 1)
    .map(({ valueFromImport: original, matchedValue }) => ({ original, id: matchedValue || undefined }))
  const ofField = { customFieldId, fieldCreatedAt, refId, multiAttributeMappings }
  // Number, creation time and options are stored only for the organisation's own fields; the type
  // says enough about the others.
  return { fieldId, fieldName, type, ...(type === 'CUSTOM_FIELD' ? ofField : {}) }
}

const holdsAddress = ({ matched }: UserImportColumn) =>
  matched?.type === 'LOGIN_EMAIL_ADDRESS' ||
  AppSystemService.getUserProfileCustomFields().some(
    ({ customFieldId, type }) => type === 'email' && String(customFieldId) === matched?.value,
  )

type Content = Pick<UserImportTable, 'cols' | 'data' | 'filename'>

function metaDataOf({ cols, data, filename }: Content): UserImportMetaData {
  // Ids are compared as strings because Object.entries gives the keys of a row as strings; a
  // number in the set would never be found.
  const addresses = new Set(cols.filter(holdsAddress).map(({ fieldId }) => String(fieldId)))
  return {
    filename,
    definitions: cols.map(definitionOf),
    records: data.map((row) => ({
      data: Object.entries(row).map(([fieldId, { value }]) => ({
        fieldId,
        value: addresses.has(fieldId) ? withoutLink(value) : value,
      })),
    })),
  }
}

/** Tables of people on their way from a file to the server. */
export const UserImportService = {
  transformExcelCsvData,
  transformServerData,
  takeOverDefinitions,
  definitionOf,
  setMatched,
  createImportMetaData: (table: Content) => UserDataService.createUserImportMetaData(metaDataOf(table)),
  updateImportMetaData: (id: Id, table: Content) => UserDataService.updateUserImportMetaData(id, metaDataOf(table)),
  startImport: (id: Id, invite: boolean) => UserDataService.processImport(id, invite ? 'RUN_AND_INVITE' : 'RUN'),
}
