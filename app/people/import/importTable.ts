import type { Id, Iso } from '@/shell/records'
import type { MultiSelectAttribute } from '@/tenant/TenantProperties'
import type { UserImportDefinition } from '@/user/data/UserImport'

/** A field of users to which a column can be assigned. */
export interface UserImportPossibleField {
  /** Nothing for columns that aren't imported, the id of a profile field as text. */
  value: string
  description: string
  type: UserImportDefinition['type']
  /** Titles by which a column finds its field itself. */
  searchValues: string[]
  /** What is said of cells that are empty. */
  emptyCells?: 'error' | 'warning'
  required?: boolean
  recommended?: boolean
  /** When the profile field was created. */
  createdAt?: Iso
  /** The profile field that identifies people. */
  isRefId?: boolean
  /** The options of a profile field that has some, in their order. */
  multiSelectAttributes?: MultiSelectAttribute[]
}

/** A value of the file, and the option for which it stands. */
export interface ImportedValue {
  valueFromImport: string
  /** The id of the option; without one the value isn't imported. */
  matchedValue?: string
  /** How many options have this name. With several, people keep the one that they have. */
  named: number
}

export interface UserImportColumn {
  /** The column's place in the sheet, from 0. */
  fieldId: number
  fieldName: string
  exampleData: string
  /** The field that the column is assigned to. */
  matched?: UserImportPossibleField
  error?: string
  warning?: string
  /** Only in a column of options. */
  multiSelectAttributesFromImportFile?: ImportedValue[]
}

/** The cells that hold something, by the place of their column. */
export type UserImportRow = Record<string, { value: string }>

/**
 * Under this number, which no sheet has a column for, a cell keeps the row's own number in the file: all servers give cells back
 * that belong to no column.
 */
const LINE = 100_000
export const withLine = (row: UserImportRow, line: number) => ({ ...row, [LINE]: { value: String(line) } })
/** Imports of earlier versions don't know it. */
export const lineOf = (row: UserImportRow) => row[LINE]?.value

/** The email address in a cell: spreadsheets make links of them, and mail programs write "Tom Keller <tom@…>;". */
export const withoutLink = (value: string) =>
  value.replace(/^(?:mailto:|[^<@]*<)?([^\s<>@,;?]+@[^\s<>@,;?]+)(?:\?.*|>?[\s,;]*)$/i, '$1')

/** What the wizard works on. The rows are many and never change. */
export interface UserImportTable {
  /** The id of the stored import. */
  id?: Id
  filename: string
  possibleFields: UserImportPossibleField[]
  cols: UserImportColumn[]
  data: UserImportRow[]
}
