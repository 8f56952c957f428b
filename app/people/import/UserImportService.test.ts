// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { beforeEach, expect, test, vi } from 'vitest'
import type { SheetReadResult } from '@/document/spreadsheet/sheet'
import { XlsxService } from '@/document/spreadsheet/XlsxService'
import { t } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { tenant } from '@/tenant/tenantRecord'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { UserDataService } from '@/user/data/UserDataService'
import { UserExportService } from '../export/UserExportService'
import { matchColumnsAutomatically } from './assignment'
import { problemsOf } from './checkColumns'
import type { UserImportTable } from './importTable'
import { previewOf } from './previewRows'
import { UserImportService } from './UserImportService'

/**
 * Checks how a table of people finds its fields, what it warns about, and what is stored and
 * imported in the end. Most tests build a small table in memory with tableOf, which already runs
 * the automatic matching and the checks, and then read the columns, the problems or the preview.
 * The client's list of profile fields is shared state that many tests change, so it is copied
 * afresh from the backend before each one. Tests that store an import sign in first, as the last
 * one does, which sends a whole export through the import and back.
 */
const backend = useBackend(() => undefined)
beforeEach(() => {
  // The copy is deep, so that a test can rename a field or exchange its options here without
  // changing the backend's own list.
  tenant.value.tenantConfigProfileFieldResponseList = structuredClone(
    backend.tenant().properties.tenantConfigProfileFieldResponseList,
  )
})

/** A sheet as it is read: the titles, then the rows. */
function sheet([titles, ...rows]: string[][]): SheetReadResult {
  return {
    cols: titles!.map((fieldName, fieldId) => ({ fieldId, fieldName })),
    data: rows.map((row) =>
      Object.fromEntries(
        row.flatMap((value, column) => (value ? [[column, { fieldName: titles![column], value }]] : [])),
      ),
    ),
    lines: rows.map((_, index) => index + 2),
  }
}
/**
 * The possible fields are built during this call, so a test has to change the tenant's fields
 * before it.
 */
const tableOf = (...rows: string[][]) => UserImportService.transformExcelCsvData(sheet(rows), 'a.csv')

// Each case is a title and the value of the field it must find; a number is one of the
// organisation's own fields, and undefined means that the column stays without one.
test.each([
  [' E-Mail Address ', 'login-email-address'],
  ['Nachname', 'lastname'],
  ['Last Name', 'lastname'],
  ['custom2', '2'],
  ['Personalnummer', '1'],
  ['Personal-Nr.', '1'],
  ['Pers.-Nr.', '1'],
  ['Handynr.', 'login-phone-number'],
  ['Natel', 'login-phone-number'],
  ['Personnel number', '1'],
  ['Personnel No.', '1'],
  ['Mobile No.', 'login-phone-number'],
  ['Telefon-Nr.', undefined], // an office's landline would take the place of the number that somebody signs in with
  ['Phone No.', undefined],
  ['Forename', 'firstname'],
  ['Remark', undefined],
  ['', undefined],
])('a column "%s" finds its field', (title, field) => {
  // The cell "x" has to be there: a field that forbids empty cells, like the surname, isn't given
  // to a column in which nothing stands.
  expect(tableOf([title], ['x']).cols[0]!.matched?.value).toBe(field)
})

test('a column "Personalnummer" finds the field "Pers.-Nr."', () => {
  // Turns the cases above round: now the field has the short name and the column the long one.
  tenant.value.tenantConfigProfileFieldResponseList![0]!.names = { en: 'Pers.-Nr.' }
  expect(tableOf(['Personalnummer'], ['1']).cols[0]!.matched?.value).toBe('1')
})

test('a profile field with the title of another one wins', () => {
  tenant.value.tenantConfigProfileFieldResponseList![0]!.names.en = 'Phone'
  // "Phone" names the login number as well. Of several fields with a title the last one is taken,
  // so this holds only while the organisation's own fields come after the built-in ones.
  expect(tableOf(['phone'], ['1']).cols[0]!.matched!.type).toBe('CUSTOM_FIELD')
})

// Both ways get the time of the earlier import as their second argument, and only a field created
// after it may fill a column that has none.
test.each([
  ['that was left to make a field', matchColumnsAutomatically],
  [
    'with the columns of an earlier one',
    (table: UserImportTable, since: string) =>
      UserImportService.takeOverDefinitions(table, [{ fieldId: 0, fieldName: 'Ward', type: 'NO_MAPPING' }], since),
  ],
])('an import %s gives a column to a newer field, but none that was left out on purpose', (_name, match) => {
  Object.assign(tenant.value.tenantConfigProfileFieldResponseList![0]!, { names: { en: 'Ward' }, createdAt: '2027-02' })
  const table = tableOf(['Ward'], ['3'])
  const [column] = table.cols
  // tableOf has already given the column its field. Choosing the entry without a field here stands
  // for somebody who left the column out on purpose.
  UserImportService.setMatched(table, column!, table.possibleFields[0]!)
  // Times are compared as strings. The field is from 2027-02: it was there before an import of
  // 2027-03, so leaving it out was a choice, but it is new to an import of 2027-01.
  match(table, '2027-03')
  expect(column!.matched!.type).toBe('NO_MAPPING')
  match(table, '2027-01')
  expect(column!.matched!.type).toBe('CUSTOM_FIELD')
})

test('an import with the columns of an earlier one names the field whose column has another title now', () => {
  const { cols } = tableOf(['Surname', 'Handy', 'Remark'], ['Berg', '0171 2', 'x'])
  // The earlier import had a surname, a mobile number and a column without a field. What comes
  // back are the fields of columns whose titles are gone, unless another column has the field now.
  const lostIn = (...titles: string[]) =>
    UserImportService.takeOverDefinitions(tableOf(titles, ['Berg']), cols.map(UserImportService.definitionOf)).map(
      ({ value }) => value,
    )
  // "Work mobile" finds no field, so the number is lost; "Mobile" finds it by itself. "Remark" is
  // gone in both cases but is never named, as it had no field to lose.
  expect(lostIn('Surname', 'Work mobile')).toEqual(['login-phone-number'])
  expect(lostIn('Surname', 'Mobile')).toEqual([])
})

test('a column of a deleted profile field is not imported into the one with its number', async () => {
  await backend.signInHere('mara')
  // The same field as the backend has it and as the client knows it. Number and title agree, so
  // only the time of creation can tell a field from a later one that has taken its number.
  const there = backend.tenant().properties.tenantConfigProfileFieldResponseList!.at(-1)!
  const here = tenant.value.tenantConfigProfileFieldResponseList!.at(-1)!
  here.createdAt = '2026-01-01T08:00:00.000Z'
  const { cols, data } = tableOf(['Cost center'], ['CC-7'])
  // Stores the same columns anew at each call. They keep the creation time they were matched with,
  // while the backend's changes between the calls.
  const store = async () =>
    (await UserImportService.createImportMetaData({ cols, data, filename: 'a.csv' })).definitions[0]!.type
  there.createdAt = here.createdAt
  expect(await store()).toBe('CUSTOM_FIELD')
  // Now the backend's field is younger than the one the column was assigned to, so the column must
  // come back without a field.
  there.createdAt = '2026-02-01T08:00:00.000Z'
  expect(await store()).toBe('NO_MAPPING')
})

test('names what is wrong before anything starts', () => {
  const table = tableOf(
    ['Surname', 'Action', 'Action', 'Personnel number'],
    ['Lindt', 'create', 'later', 'P-1'],
    ['', 'Skip', '', ''],
  )
  const [surname, good, bad, number] = table.cols
  expect(surname!.error).toBe('Error: This column must not contain empty values. Rows: 3.')
  // Every example value brings its own space after it, hence the one at the end.
  expect(number).toMatchObject({
    error: undefined,
    warning: 'Warning: This column should only be empty for new users. Rows: 3.',
    exampleData: "Example data: 'P-1' '<empty>' ",
  })
  expect([good!.matched?.type, bad!.matched]).toEqual(['ACTION', undefined])
  // Without a field this is only a warning. Once somebody assigns the column by hand, which the
  // values don't prevent, the same text becomes an error and blocks the import.
  expect(bad!.warning).toBe('Invalid action: later')
  UserImportService.setMatched(
    table,
    bad!,
    table.possibleFields.find(({ type }) => type === 'ACTION')!,
  )
  expect(bad!.error).toBe('Invalid action: later')
  // The login address isn't recommended here: the personnel numbers say who is meant, and no
  // unused column holds an "@".
  expect(problemsOf(table)).toEqual({
    required: [],
    recommended: [
      'The field “Given name” is recommended but not assigned to any column yet.', // the surname can be the whole name
      'Please check the notes on these columns: Surname, Action, Personnel number',
    ],
    blocked: true,
  })

  // Without a column of personnel numbers the address is recommended again. No column has an
  // error, so the missing surname alone blocks the import.
  const others = tableOf(['Given name'], ['Mara'])
  expect(problemsOf(others)).toEqual({
    required: ['The field “Surname” is required. Please assign it to a column.'],
    recommended: ['Login email address', 'Personnel number'].map(
      (name) => `The field “${name}” is recommended but not assigned to any column yet.`,
    ),
    blocked: true,
  })
  // Three columns that need nothing more, and a fourth that decides whether addresses are missed:
  // an "@" counts only in a column without a field.
  const numbered = (title: string, value: string) =>
    problemsOf(tableOf(['Personnel number', 'Given name', 'Surname', title], ['7', 'Mara', 'Lindt', value])).recommended
  expect(numbered('Work email', 'm@demo.example')).toEqual([expect.stringContaining('Login email address')])
  expect(numbered('Room', '4.17')).toEqual([])
  expect(numbered('custom2', 'm@demo.example')).toEqual([expect.stringMatching(/: custom2$/)]) // a private one that has its field
})

test('says which rows will be refused, and which names have lost letters', () => {
  const allowed = { emailWhitelistRegex: '@demo\\.example$' }
  vi.spyOn(TenantConfigurationService, 'getTenantProperties').mockReturnValue(allowed)
  const table = tableOf(
    ['Surname', 'Email', 'Phone', 'Action', 'Language'],
    ['A', 'mailto:a@demo.example', '0171 / 123 45 67', '', 'DE'],
    ['B?cker', 'b@elsewhere.example', '4,91716E+11', 'update', 'German'],
    ['C', 'to follow', '', 'create', 'en'],
    ['D', 'gone', '0', 'delete', 'en'],
    ['E', 'A@demo.example', '', '', 'en'],
    ['F', 'a@demo.example', '', 'update', 'en'], // the same person once more, as the file wants it
    ['G', 'g@demo.example', '0171 / 123 45 67', '', 'en'],
  )
  const [surname, email, phone, , language] = table.cols
  expect(surname!.warning).toMatch(/^Question marks .* Rows: 3\.$/)
  expect(language!.warning).toBe('Refused, as it is not a language code such as “en”. Rows: 3.')
  // Each kind of fault is named once with its rows, in the order in which the kinds first occur.
  expect(email!.warning).toBe(
    'Refused unless the user has this email address already: the app configuration does not allow it. Rows: 3. ' +
      'Refused, as it is not an email address. Rows: 4. An earlier row has the same value. ' +
      'Put everything about one person into one row; another person comes in without it. Rows: 6.',
  )
  // Only digits and plus signs are kept before the check: "0171 / 123 45 67" becomes 01711234567
  // and passes, "4,91716E+11" becomes 491716+11 and fails for the plus in its middle.
  expect(phone!.warning).toBe('Refused, as it is not a phone number. Rows: 3.')
  expect(problemsOf(table).blocked).toBe(false)
  // Personnel numbers must differ, too, and here the second "7" is refused.
  const numbers = tableOf(['Surname', 'Personnel number'], ['A', '7'], ['B', '7'])
  expect(numbers.cols[1]!.warning).toMatch(/^Refused, as an earlier row has the same value.* Rows: 3\.$/)
})

test('points at people who have left, and at a first row that is a person', () => {
  // Under a title about leaving, a value counts if it has digits with something between them, as
  // "31.12.2025" has. "3 Monate" has a single digit, so a period of notice is no sign. Under other
  // titles, such as "Status", the word itself decides.
  const { cols } = tableOf(
    ['Surname', 'Austritt am', 'Kündigungsfrist', 'Entlassung am', 'Leaving date', 'Leaver date', 'Status'],
    ['A', '', '', '', '', '', 'aktiv'],
    ['B', '31.12.2025', '3 Monate', '31.7.2026', '31/07/2026', '31/07/2026', 'Verstorben'],
  )
  expect(cols[2]!.warning).toBeUndefined()
  for (const column of [1, 3, 4, 5, 6])
    expect(cols[column]!.warning).toMatch(/^People who leave or have left are imported, too.* Rows: 3\.$/)
  // An address as a title means that the file has no titles and its first person would be lost.
  // The hint takes the place of the advice on missing fields, so it comes first.
  for (const first of ['tom@demo.example', 'tom@demo.example;', 'Tom Keller <tom@demo.example>'])
    expect(problemsOf(tableOf(['Keller', first], ['A', 'a@demo.example'])).recommended[0]).toMatch(/first row/)
})

test('values find their options by name and as an earlier import had them', () => {
  const field = tenant.value.tenantConfigProfileFieldResponseList!.find(({ type }) => type === 'multi-select')!
  // The options keep the ids of existing ones and change only their names.
  const options = ['Red', 'Blue'].map((en, index) => ({ ...field.multiSelectAttributes![index]!, names: { en } }))
  field.multiSelectAttributes = options
  const [red, blue] = options.map(({ multiSelectAttributeId }) => multiSelectAttributeId)
  const table = tableOf(['Surname', field.names.en!], ['A', 'Red; Blue'], ['B', 'blue;Red;'])
  const column = table.cols[1]!
  const found = () =>
    column.multiSelectAttributesFromImportFile!.map((entry) => [entry.valueFromImport, entry.matchedValue])

  // Values are sorted by character code, so capitals come before "blue". The empty value comes
  // from the semicolon at the end of "blue;Red;". Names must agree to the letter, so "blue" isn't
  // the option "Blue".
  expect(found()).toEqual([
    ['', undefined],
    ['Blue', blue],
    ['Red', red],
    ['blue', undefined],
  ])
  // The two spaces are right: the empty value is listed as well, in front of "blue".
  expect(column.warning).toBe('These values could not be assigned automatically:  blue')
  expect(previewOf(table).rows).toEqual([
    ['A', 'Red; Blue'],
    ['B', 'Red'],
  ])

  // "Red, Blue" is one value, but a part of it is the name of an option, which brings the advice
  // on semicolons. "Green, dark" alone wouldn't.
  const listed = tableOf(['Surname', field.names.en!], ['A', 'Red, Blue'], ['B', 'Green, dark']).cols[1]!
  expect(listed.warning).toBe(
    'Please separate several values in one cell by semicolons, not by commas. ' +
      'These values could not be assigned automatically: Green, dark Red, Blue',
  )

  const earlier = { ...UserImportService.definitionOf(column), fieldId: 7 }
  // Three things a stored value can say: "blue" has an option that its name wouldn't find, "Red"
  // was left without one on purpose, and the option of "Blue" no longer exists, so that its name
  // decides again.
  earlier.multiAttributeMappings = [
    { original: 'blue', id: blue },
    { original: 'Red' },
    { original: 'Blue', id: 'gone' },
  ]
  UserImportService.takeOverDefinitions(table, [earlier])
  expect(found()).toEqual([
    ['', undefined],
    ['Blue', blue],
    ['Red', undefined],
    ['blue', blue],
  ])
  // The stored column had the id 7. Columns are found by title, and the one in this file keeps its
  // own id.
  expect(column.fieldId).toBe(1)

  const green = { ...options[0]!, multiSelectAttributeId: 'new', names: { en: 'Green, dark' } }
  // Replaces whatever stands behind the first two options, so each call sets anew how many options
  // are called "Green, dark".
  const tableWith = (...greens: (typeof green)[]) => {
    options.splice(2, 2, ...greens)
    return tableOf(['Surname', field.names.en!], ['B', 'Green, dark'])
  }
  // With no option of that name, or with two, the value can't be assigned and isn't noted in the
  // definition. Noted without an id it would count as left out on purpose, like "Red" above, and
  // would miss the single option that exists later.
  for (const before of [[], [green, green]]) {
    const stored = UserImportService.definitionOf(tableWith(...before).cols[1]!)
    const later = tableWith(green)
    UserImportService.takeOverDefinitions(later, [stored])
    expect(later.cols[1]!.multiSelectAttributesFromImportFile![0]!.matchedValue).toBe('new')
  }
})

// A case without a second entry expects the plain address. In the last two nothing is cut off, as
// a space inside an address or a second address leaves no single one to take.
test.each([
  ['MailTo:anna@demo.example?subject=Hello'],
  ['"Berg, Anna" <anna@demo.example>; '],
  ['anna@demo.example,'],
  ['anna. berg@demo.example', 'anna. berg@demo.example'],
  ['anna@demo.example;b@demo.example', 'anna@demo.example;b@demo.example'],
])(
  'of “%s” the address alone is imported as such, and other columns stay',
  async (text, address = 'anna@demo.example') => {
    await backend.signInHere('mara')
    const { cols, data } = tableOf(['Surname', 'Email', 'Remark'], ['Berg', text, text])
    const { records } = await UserImportService.createImportMetaData({ cols, data, filename: 'a.csv' })
    // The same text stands in "Email" and "Remark"; only the column that is assigned to an address
    // is changed on its way to the server.
    expect(records[0]!.data.slice(0, 3).map(({ value }) => value)).toEqual(['Berg', address, text])
  },
)

test('of two columns for one field the preview shows what the import writes', () => {
  // Both titles mean the login number. The later column wins where it has a value, and its empty
  // cell in the first row doesn't erase the earlier number.
  const rows = [
    ['A', '+49 40 1', ''],
    ['B', '+49 40 2', '+49 171 2'],
  ]
  expect(previewOf(tableOf(['Surname', 'Handy', 'Mobile number'], ...rows)).rows).toEqual([
    ['A', '+49 40 1'],
    ['B', '+49 171 2'],
  ])
})

// "Telefon" gives way when another column claims the login number, whichever comes first. "Telefon
// mobil" starts with the same word but counts as a mobile number.
test.each([
  ['Telefon', 'Mobil', ['A', '040 1', ''], ['B', '040 2', '0171 2']],
  ['Telefon mobil', 'Telefon', ['A', '', '040 1'], ['B', '0171 2', '040 2']],
  ['Handy', 'Telefon', ['A', '', '040 1'], ['B', '0171 2', '040 2']],
])('of the columns %s and %s only mobile numbers sign people in', (first, second, ...rows) => {
  // The landline of the first person isn't used to fill the gap, as it would become a number to
  // sign in with.
  expect(previewOf(tableOf(['Surname', first, second], ...rows)).rows).toEqual([
    ['A', ''],
    ['B', '0171 2'],
  ])
})

test('the names of a directory are addresses where it gives no others', () => {
  const addressIn = (...titles: string[]) =>
    previewOf(tableOf(['Surname', ...titles], ['A', 'a@x.at', 'a@x.local'])).rows
  expect(addressIn('Mail', 'User principal name')).toEqual([['A', 'a@x.at']])
  expect(addressIn('User principal name')).toEqual([['A', 'a@x.at']])
})

test('shows the first 49 people, and that there are more', () => {
  // Fifty people are one too many: 49 rows and a row of dots. With exactly 49 the dots must not
  // appear. "Other" has no field, so each row shows one cell.
  const rows = Array.from({ length: 50 }, (_, index) => [`Name ${index}`, 'x'])
  expect(previewOf(tableOf(['Surname', 'Other'], ...rows)).rows.slice(48)).toEqual([['Name 48'], ['...']])
  expect(previewOf(tableOf(['Surname', 'Other'], ...rows.slice(1))).rows).toHaveLength(49)
})

/** Gives fields, options and values names that a table can hold without telling them apart. */
function nameOddly() {
  const { users, properties } = backend.tenant()
  const fields = properties.tenantConfigProfileFieldResponseList!
  const named = (name: string) => ({ en: name, de: name })
  // "Port" is one option's English name and another one's German name, and "Port; north" holds the
  // character that separates values in a cell.
  const [berlin, hamburg, vienna] = fields[1]!.multiSelectAttributes!
  Object.assign(berlin!, { names: { en: 'Port', de: 'Stadt' } })
  Object.assign(hamburg!, { names: named('Port; north') })
  Object.assign(vienna!, { names: { en: 'Town', de: 'Port' } })
  for (const field of fields.slice(7, 9)) field.names = named('Room')
  fields[5]!.names = { en: 'App role', de: 'App-Rolle' }
  // "R&D" and "R&amp;D" are different values and must both come back as they were.
  Object.assign(users.get('u1')!, { custom2: '2,12', custom6: 'R&D', custom8: 'first', custom9: 'second' })
  Object.assign(users.get('u2')!, { custom2: '12,21', custom4: '030 / 55 51 20 21', custom8: 'R&amp;D' })
  // The client's copy dates from before the renaming, so it is made again; otherwise export and
  // backend would disagree on the names.
  tenant.value.tenantConfigProfileFieldResponseList = structuredClone(fields)
}

test.each(['en', 'de'])(
  'an export (%s) comes back with every column in its place, changes nobody, and is then the same',
  async (language) => {
    await backend.signInHere('mara')
    await ZvLanguageService.setLanguage(language)
    nameOddly()
    // The export ends in a download. The two spies below catch its content and keep the click from
    // doing anything, so that the file can be read again.
    let saved: Blob | undefined
    vi.spyOn(URL, 'createObjectURL').mockImplementation((blob) => ((saved = blob as Blob), 'blob:1'))
    vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue()
    async function exported() {
      await UserExportService.generateExportFile(await UserDataService.loadUserExportData({}))
      return XlsxService.readFile(saved!)
    }
    const found = await exported()

    const table = UserImportService.transformExcelCsvData(found, 'export.xlsx')
    // Columns that warn because a title or a value can mean several things. The site is among them
    // but not among the open ones below: it has its field, and only some of its values are
    // unclear.
    const unclear = table.cols.flatMap(({ warning, fieldName }) => (warning ? [fieldName] : []))
    const [role, site] = language === 'en' ? ['App role', 'Site'] : ['App-Rolle', 'Standort']
    expect(unclear).toEqual([site, role, 'Room', 'Room', role])
    const open = table.cols.flatMap(({ matched, fieldName }) => (matched ? [] : [fieldName]))
    const states = [t('common.label.invitation_code'), t('common.label.user_invitation_status')]
    expect(open).toEqual([role, 'Room', 'Room', ...states, role])
    expect(problemsOf(table).blocked).toBe(false)

    expect(JSON.stringify(found.data)).not.toContain('latitude')
    // A deep copy, so that people changed in place by the import would show as a difference.
    const before = structuredClone([...backend.tenant().users.values()])
    const stored = await UserImportService.createImportMetaData(table)
    const { id } = stored
    expect(UserImportService.transformServerData(stored)).toMatchObject({ id, filename: 'export.xlsx' })
    await backend.cause('lose', { match: `${id}/process` }) // nobody notices
    await UserImportService.startImport(id, true)
    // The import goes on after it has been started, so its state is asked for until it is done. No
    // errors and no updates are expected, as the file says only what is known already.
    await expect
      .poll(() => UserDataService.loadUserImport(id))
      .toMatchObject({
        state: 'DONE_RUN_WITH_INVITATION',
        countTotal: found.data.length,
        countError: 0,
        countUpdated: 0,
      })
    expect([...backend.tenant().users.values()]).toEqual(before)
    expect(await exported()).toEqual(found)
  },
)
