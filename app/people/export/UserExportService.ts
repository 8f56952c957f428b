import dayjs from 'dayjs'
import { XlsxService, type SheetRow } from '@/document/spreadsheet/XlsxService'
import { additions } from '@/shell/http/additions'
import { t, textOfWord, type TextKey } from '@/shell/languages/texts'
import { AppSystemService } from '@/tenant/AppSystemService'
import { nameOf, splitIds } from '@/user/custom-fields/customFields'
import { addressIn } from '@/user/custom-fields/placeValue'
import {
  nameInCell,
  type ImportError,
  type UserImportData,
  type UserImportDefinition,
  type UserImportRecord,
} from '@/user/data/UserImport'

type Table = Pick<UserImportData, 'filename' | 'definitions' | 'records'>

/** A column that stands behind those of the table itself. */
interface FurtherColumn {
  title: string
  textOf(record: UserImportRecord): string | undefined
}

/** The import finds its fields by these titles. */
const titles: Partial<Record<UserImportDefinition['type'], TextKey>> = {
  ACTION: 'common.label.action',
  LANGUAGE: 'common.label.language',
  LOGIN_EMAIL_ADDRESS: 'userprofile.label.useremail',
  LOGIN_MOBILE_PHONE_NUMBER: 'userprofile.label.userphone',
  FIRSTNAME: 'common.label.givenname',
  LASTNAME: 'common.label.surname',
}

const fieldOf = (id?: string) =>
  AppSystemService.getUserProfileCustomFields().find(({ customFieldId }) => String(customFieldId) === id)

function titleOf({ type, customFieldId }: UserImportDefinition) {
  if (type === 'ID') return 'ID'
  if (type === 'CUSTOM_FIELD') return nameOf(fieldOf(customFieldId)?.names ?? {})
  return titles[type] ? t(titles[type]) : ''
}

/**
 * What people read of a field's values, and so does the import: the names of options, of which ids stay where none is known, and
 * the text of a place. Other servers would take that for a new address, without its place on the map.
 */
function readerOf(definition: UserImportDefinition) {
  const field = definition.type === 'CUSTOM_FIELD' ? fieldOf(definition.customFieldId) : undefined
  if (field?.type === 'longitude-latitude' && additions.areTaken) return addressIn
  if (field?.type !== 'multi-select') return undefined
  const names = new Map(
    field.multiSelectAttributes?.map((option) => [option.multiSelectAttributeId, nameInCell(nameOf(option.names))]),
  )
  return (value: string) =>
    splitIds(value)
      .flatMap((id) => names.get(id) ?? [])
      .join('; ') || value
}

/** The rows of the sheet, the titles first; cells by the number of their column. */
function sheetRows({ definitions, records }: Table, further: FurtherColumn[]): SheetRow[] {
  const used = definitions.filter(({ type }) => type !== 'NO_MAPPING').map(({ fieldId }) => fieldId)
  const next = Math.max(0, ...used) + 1
  const readers = new Map(definitions.map((definition) => [String(definition.fieldId), readerOf(definition)]))
  const furtherCells = (textOf: (column: FurtherColumn) => string | undefined) =>
    Object.fromEntries(further.map((column, index) => [next + index, textOf(column) ?? '']))

  return [
    {
      ...Object.fromEntries(definitions.map((definition) => [definition.fieldId, titleOf(definition)])),
      ...furtherCells(({ title }) => title),
    },
    ...records.map((record) => ({
      ...Object.fromEntries(record.data.map(({ fieldId, value }) => [fieldId, readers.get(fieldId)?.(value) ?? value])),
      ...furtherCells(({ textOf }) => textOf(record)),
    })),
  ]
}

const onboardingState = ({ userEnabled, userState, userInvitationSent }: UserImportRecord) => {
  if (!userEnabled) return t('common.label.deactivated')
  if (userState === 'CONFIRMED') return t('common.label.registered')
  if (userState !== 'INVITED') return '?'
  return t(userInvitationSent ? 'common.label.invited' : 'common.label.user_created')
}

const roles: Record<string, TextKey> = { ADMIN: 'common.label.app_admin', SUPERIOR: 'common.label.app_superior' }

const ofExport = (): FurtherColumn[] => [
  {
    title: t('common.label.invitation_code'),
    textOf: ({ userState, userInvitationCode }) => (userState === 'CONFIRMED' ? '' : userInvitationCode),
  },
  { title: t('common.label.user_invitation_status'), textOf: onboardingState },
  {
    title: t('common.label.user_app_role'),
    textOf: ({ userRole }) => t(roles[userRole ?? ''] ?? 'common.label.normal_user'),
  },
]

const reasonOf = ({ value, about }: ImportError) => textOfWord('users.import_error', value, { about })

function errorText({ errors = [] }: UserImportRecord) {
  const texts = errors
    .map((error) => [error.fieldNames && (nameOf(error.fieldNames) || 'unknown field'), reasonOf(error)])
    .map((parts) => parts.filter(Boolean).join(': '))
  // Families share both address and phone.
  return [...new Set(texts)].map((text, index) => `${index + 1}) ${text}`).join(' ')
}

const ofReport: FurtherColumn[] = [
  { title: 'Invitation Code', textOf: ({ code }) => code },
  { title: 'Import State', textOf: ({ state }) => state },
  { title: 'Import State Description', textOf: errorText },
]

function save(rows: SheetRow[], sheetName: string, fileName: string) {
  return XlsxService.writeExcelFile(rows[0]!, rows, sheetName, fileName)
}

/** Lets administrators save people as a spreadsheet. */
export const UserExportService = {
  /** What `UserSearchService.serverExportSearch` has found, in a form that can be imported again. */
  generateExportFile: (found: Table) =>
    save(sheetRows(found, ofExport()), 'User Export', `Export ${dayjs().format()}.xlsx`),
  /** What an import has done with each of its rows, in a file like the one that was imported. */
  generateReportFile: (table: Table) =>
    save(sheetRows(table, ofReport), 'User Import Report', `Report - ${table.filename}`),
}
