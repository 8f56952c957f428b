// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { XlsxService, type SheetRow } from '@/document/spreadsheet/XlsxService'
import { tenant } from '@/tenant/tenantRecord'
import type { UserImportData, UserImportDefinition } from '@/user/data/UserImport'
import { UserSearchService } from '@/user/search/UserSearchService'
import { UserExportService } from './UserExportService'

const backend = useBackend()
// Signs in once for the whole file. The properties of the tenant are put in place by hand for the
// export to read.
beforeAll(async () => {
  await backend.signInHere('mara')
  tenant.value = { ...backend.tenant().properties }
})

/**
 * Filled by the replaced writeExcelFile with what would have gone into the last file written.
 */
let rows: SheetRow[]
let name: string
beforeEach(() => {
  vi.spyOn(XlsxService, 'writeExcelFile').mockImplementation(async (_columns, written, _sheet, fileName) => {
    rows = written
    name = fileName
  })
})

test('people as a table: names of options, how far they have come, and codes of those who are not in yet', async () => {
  await UserExportService.generateExportFile(await UserSearchService.serverExportSearch({}))
  const [head, ...people] = rows
  const columns = Object.entries(head!)
  const titles = columns.map(([, title]) => title)
  // The first row maps the keys of the columns to their titles. This finds the key that belongs to
  // a title and reads the row under it, so a title that is missing ends the test with an error.
  const cell = (row: SheetRow, title: string) => row[columns.find(([, each]) => each === title)![0]]
  expect(titles.slice(0, 9)).toEqual([
    'ID',
    'Language',
    'Login email',
    'Login phone number',
    'Given name',
    'Surname',
    'Personnel number',
    'Site',
    'Function',
  ])
  expect(titles.slice(-3)).toEqual(['Invitation code', 'Onboarding status', 'App role'])
  const mara = people.find((row) => cell(row, 'Surname') === 'Lindt')!
  expect(['Site', 'Invitation code', 'Onboarding status', 'App role'].map((title) => cell(mara, title))).toEqual([
    'Hamburg',
    '',
    'Registered',
    'App admin',
  ])
  // Street, number and town as plain text: the pattern allows no brace before the number, as the
  // text of an object would have.
  expect(cell(mara, 'Address')).toMatch(/^[^{]+ \d+, Hamburg$/)
  const invited = people.filter((row) => cell(row, 'Onboarding status') === 'Invited')
  // `every` is also true for an empty list, so there has to be somebody invited for the next check
  // to mean anything.
  expect(invited.length).toBeGreaterThan(0)
  expect(invited.every((row) => cell(row, 'Invitation code'))).toBe(true)
})

/**
 * `fieldName` is a filler: the titles expected in the report are those of the type or of the
 * profile field. The number in `fieldId` is matched by the records as a string.
 */
const column = (fieldId: number, type: UserImportDefinition['type'], customFieldId?: string) => ({
  fieldId,
  fieldName: 'any',
  type,
  customFieldId,
})

test('the report of an import stands in the place of its last column when that was left out', async () => {
  // The third column is mapped to nothing, so 'left out' must not appear, and the columns of the
  // report follow right after the site.
  await UserExportService.generateReportFile({
    filename: 'people.2026.csv',
    definitions: [column(0, 'LASTNAME'), column(1, 'CUSTOM_FIELD', '2'), column(2, 'NO_MAPPING')],
    records: [
      {
        data: [
          { fieldId: '0', value: 'Berg' },
          { fieldId: '1', value: '2,gone' },
          { fieldId: '2', value: 'left out' },
        ],
        code: 'AB12',
        state: 'ERROR',
        errors: [
          { value: 'taken', fieldNames: { en: 'Site' } },
          { value: 'too long' },
          { value: 'no_email', about: 'a@b' },
        ],
      },
      { data: [{ fieldId: '1', value: 'gone' }], state: 'CREATED' },
    ],
  } as unknown as UserImportData)
  expect(name).toBe('Report - people.2026.csv')
  // Of '2,gone' the known option becomes 'Berlin' and the unknown one is dropped, whereas 'gone'
  // alone is kept as it stands. The errors are numbered, with the field's name in front where
  // there is one. The second record has no surname and gets no cell for it, hence four values
  // instead of five, and its missing code is an empty text.
  expect(rows.map((row) => Object.values(row))).toEqual([
    ['Surname', 'Site', 'Invitation Code', 'Import State', 'Import State Description'],
    ['Berg', 'Berlin', 'AB12', 'ERROR', '1) Site: taken 2) too long 3) “a@b” is not an email address'],
    ['gone', '', 'CREATED', ''],
  ])
})
