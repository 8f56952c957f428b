/*
 * Checks the reading and writing of spreadsheets by passing whole files through memory. The
 * reading tests build bytes with the library or by hand, hand them to `readFile` as a Blob and
 * compare names, values and line numbers. The writing tests call `writeExcelFile`, whose result
 * goes to the browser as a download, so stubs catch the Blob in `saved`, from where it is read
 * again. Those stubs are set before each test, also before those above them, and a test must write
 * before it looks at `saved`.
 */
import { CFB, read, utils, write } from '@e965/xlsx'
import { beforeEach, expect, test, vi } from 'vitest'
import { XlsxService } from './XlsxService'

/**
 * What `readFile` gives for one filled cell; the key beside it in the expected rows is the column,
 * counted from 0. `fieldName` is undefined where the cell lies beyond the last named column.
 */
const cell = (fieldName: string | undefined, value: string) => ({ fieldName, value })

// The number has the General format, which would show it as 4.91711E+11. `textOf` therefore skips
// the formatting for such cells and writes out the digits.
test('reads phone numbers whole that spreadsheets shorten, below empty rows', async () => {
  const book = utils.book_new()
  utils.book_append_sheet(book, utils.aoa_to_sheet([[], [], ['Phone'], [491_711_234_567]]), 'one')
  const { data } = await XlsxService.readFile(new Blob([write(book, { type: 'array', bookType: 'xlsx' })]))
  expect(data).toEqual([{ 0: cell('Phone', '491711234567') }])
})

// A title is told by how few cells it fills against the lower median of all rows. With a date
// beside it the counts are 2, 4, 4: the median is 4, and 2 is not more than half of it, so the
// names start at the next row. In the last case they are 1, 1, 2: the median is 1, so "Name" stays
// the head although a remark makes a later row longer.
test.each([
  ['a title', 'Staff 2027;;\n;;\nName;Room;Phone\nMara;7;110', ['Name', 'Room', 'Phone']],
  ['one of a club', 'Choir;\n;\nName;Email\nMara;m@choir.example', ['Name', 'Email']],
  ['one with a date', 'Staff;;;1/1/27\nName;Room;Phone;Desk\nMara;7;110;2', ['Name', 'Room', 'Phone', 'Desk']],
  ['no remark below', 'Name;\nMara;\nTom;left', ['Name']],
])('the names of columns are found below %s', async (_case, text, names) => {
  const { cols, lines } = await XlsxService.readFile(new Blob([text]))
  expect(cols.map(({ fieldName }) => fieldName)).toEqual(names)
  // `lines` counts from 1 in the file as it is, so the title and empty lines above the names must
  // not shift the numbers.
  expect(lines.at(-1)).toBe(text.split('\n').length)
})

test('a number stays whole where its column was made text later, but no digits are made up that a file has lost', async () => {
  const number = 491_711_234_567
  // The first two formats are in `PLAIN`, so the digits come from the stored value. The third was
  // chosen for the cell itself, and its rounded look is kept.
  const rows = [['Phone'], ...['@', '#,##0', '0.00E+00'].map((z) => [{ t: 'n', v: number, z }])]
  const book = utils.book_new()
  utils.book_append_sheet(book, utils.aoa_to_sheet(rows), 'one')
  const { data } = await XlsxService.readFile(new Blob([write(book, { type: 'array', bookType: 'xlsx' })]))
  expect(data.map((row) => row[0]!.value)).toEqual([`${number}`, `${number}`, '4.92E+11'])
})

test('a merged cell is that of each person beside it', async () => {
  const rows = [['Name', 'Room', 'Place'], ['', '', 'Street'], ['Mara', 7], ['Jörg'], [], ['Ida', 8]]
  const sheet = utils.aoa_to_sheet(rows)
  // A1:A2 begins in the row of the names and is not spread, or "Name" would turn up as a value
  // beside "Street". B3:B5 begins below it: Jörg gets the 7, while the empty fifth row gets
  // nothing and so doesn't become a person. Ida lies outside the range and keeps her 8.
  sheet['!merges'] = ['A1:A2', 'B3:B5'].map(utils.decode_range)
  const book = utils.book_new()
  utils.book_append_sheet(book, sheet, 'one')
  const { data } = await XlsxService.readFile(new Blob([write(book, { type: 'array', bookType: 'xlsx' })]))
  expect(data.map((row) => Object.values(row).map(({ value }) => value))).toEqual([
    ['Street'],
    ['Mara', '7'],
    ['Jörg', '7'],
    ['Ida', '8'],
  ])
})

test('reads the first sheet as it shows, without its empty rows', async () => {
  const book = utils.book_new()
  const rows = [['Name', 'Born'], [' Mara ', new Date(Date.UTC(1990, 4, 3))], ['  ', ''], ['', '', 'beside'], [7]]
  // `UTC` makes the library take the day from the UTC parts of the date; otherwise the result
  // would hang on the time zone of the machine.
  utils.book_append_sheet(book, utils.aoa_to_sheet(rows, { UTC: true }), 'one')
  utils.book_append_sheet(book, utils.aoa_to_sheet([['other']]), 'two')
  const file = new Blob([write(book, { type: 'array', bookType: 'xlsx' })])
  // Row 3 holds only blanks and is missing from `data`, but it still counts in `lines`, which goes
  // from 2 to 4. Both lists must stay equally long, since an entry of one belongs to the entry of
  // the other at the same index.
  expect(await XlsxService.readFile(file)).toEqual({
    cols: [
      { fieldId: 0, fieldName: 'Name' },
      { fieldId: 1, fieldName: 'Born' },
    ],
    data: [
      { 0: cell('Name', 'Mara'), 1: cell('Born', '1990-05-03') },
      { 2: cell(undefined, 'beside') },
      { 0: cell('Name', '7') },
    ],
    lines: [2, 4, 5],
  })
})

test('leaves out sheets and rows that are hidden, by a filter too', async () => {
  const book = utils.book_new()
  const sheet = utils.aoa_to_sheet([['Name'], ['Left'], ['Here']])
  // The entries go by row from 0, so the empty first one stands for the row of the names and the
  // second hides "Left".
  sheet['!rows'] = [{}, { hidden: true }]
  utils.book_append_sheet(book, utils.aoa_to_sheet([['Notes'], ['old']]), 'hidden')
  utils.book_append_sheet(book, sheet, 'people')
  book.Workbook = { Sheets: [{ Hidden: 1 }, { Hidden: 0 }] }
  const { data } = await XlsxService.readFile(new Blob([write(book, { type: 'array', bookType: 'xlsx' })]))
  expect(data).toEqual([{ 0: cell('Name', 'Here') }])
})

// `withDots` marks only bare dots. Those already behind a backslash or inside quotes stay as they
// are, and so does the one before a 0, which begins the fractions of a second.
test.each([
  ['dd.mm.yyyy', '03.05.1990'],
  ['[$-407]d. mmm yy;@', '3. May 90'],
  ['dd\\.mm\\.yyyy', '03.05.1990'],
  ['d"."m"."yyyy', '3.5.1990'],
  ['dd/mm/yyyy', '03/05/1990'],
  ['mm:ss.0', '00:00.0'],
])('reads a date in the format %s', async (z, shown) => {
  // Writes the same day by either calendar: 31,534 + 1,462 = 32,996, which is 3 May 1990. As it is
  // a whole day, the format with minutes and seconds shows zeros.
  const read = async (day: number, date1904: boolean) => {
    const sheet = utils.aoa_to_sheet([['Born'], [{ t: 'n', v: day, z }]])
    const book = { SheetNames: ['one'], Sheets: { one: sheet }, Workbook: { WBProps: { date1904 } } }
    return (await XlsxService.readFile(new Blob([write(book, { type: 'array', bookType: 'xlsx' })]))).data
  }
  const data = [{ 0: cell('Born', shown) }]
  expect([await read(32_996, false), await read(31_534, true)]).toEqual([data, data]) // Macs count from 1904
})

// The sheet spans 10,000 rows by 16,384 columns, over 163 million places, but holds three cells.
// `rowsIn` goes through the cells that exist, and walking the range instead would make this test
// crawl. `ss:Index` counts from 1, the keys of the result from 0.
test('reads what a sheet holds, however far away its last cell is', async () => {
  const cellOf = (text: string, column = 1) => `<Cell ss:Index="${column}"><Data ss:Type="String">${text}</Data></Cell>`
  const rows = `<Row>${cellOf('Name')}</Row><Row ss:Index="10000">${cellOf('Berg')}${cellOf('remark', 16_384)}</Row>`
  const book = `<?xml version="1.0"?><Workbook><Worksheet ss:Name="one"><Table>${rows}</Table></Worksheet></Workbook>`
  const { data } = await XlsxService.readFile(new Blob([book]))
  expect(data).toEqual([{ 0: cell('Name', 'Berg'), 16_383: cell(undefined, 'remark') }])
})

test('says why a file cannot be read', async () => {
  await expect(XlsxService.readFile(new Blob([]))).rejects.toMatchObject({ fileIsPasswordProtectedError: false })
})

/** What spreadsheet programs make of a file with a password. */
function protectedFile() {
  // Office programs put an encrypted workbook into a compound file with these two entries, instead
  // of the usual zip archive.
  const file = CFB.utils.cfb_new()
  CFB.utils.cfb_add(file, '/EncryptionInfo', Buffer.from('\x04\0\x04\0\x40\0\0\0<encryption></encryption>'))
  CFB.utils.cfb_add(file, '/EncryptedPackage', Buffer.from('secret'))
  return new Uint8Array(CFB.write(file, { type: 'buffer' }) as ArrayBuffer)
}
/**
 * A zip archive has its directory at the end, so the first 2,000 bytes still begin like a workbook
 * but can't be opened.
 */
function halfFile() {
  const book = utils.book_new()
  utils.book_append_sheet(book, utils.aoa_to_sheet([['Name'], ['Mara']]), 'one')
  return new Uint8Array(write(book, { type: 'array', bookType: 'xlsx' }) as ArrayBuffer).slice(0, 2000)
}
// The two flags are checked together, because a file that is merely broken must set neither. The
// bytes come from functions, so each file is made only when its case runs.
test.each([
  ['protected by a password', protectedFile, true, false],
  ['empty', () => new Uint8Array(), false, true],
  ['cut off', halfFile, false, false],
  ['a document', () => Buffer.from('%PDF-1.4\n%\xe2\xe3\n1 0 obj', 'latin1'), false, false],
  ['a picture', () => Uint8Array.from([0xff, 0xd8, 0xff, 0xe0, 0, 16, 0x4a, 0x46, 0x49, 0x46, 0, 1]), false, false],
])('tells when a file is %s', async (_case, bytes, fileIsPasswordProtectedError, fileIsEmptyError) => {
  const reading = XlsxService.readFile(new Blob([bytes()]))
  await expect(reading).rejects.toMatchObject({ fileIsPasswordProtectedError, fileIsEmptyError })
})

/**
 * The Blob last given to `URL.createObjectURL`. It isn't cleared between tests.
 */
let saved: Blob | undefined
beforeEach(() => {
  vi.spyOn(URL, 'createObjectURL').mockImplementation((blob) => {
    saved = blob as Blob
    return 'blob:1'
  })
  // The real click would start a download or leave the page.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue()
})

test('writes columns in their order, wide enough, and what it writes can be read', async () => {
  // Keys that are whole numbers come in rising order in JavaScript, however they are written here,
  // so the columns are 1, 2, 10.
  const head = { 10: 'last', 2: 'Number', 1: 'Text' }
  const texts = ['=1+1', 'R&amp;D', 'a_x000D_b', '<b>', 'half an emoji \ud83d', 'bell \x07', 'x'.repeat(40_000)]
  const rows = texts.map((text, index) => ({ 1: text, 2: index }))
  await XlsxService.writeExcelFile(head, [head, ...rows], 'Export', 'a.xlsx')
  const written = read(await saved!.arrayBuffer(), { cellStyles: true }).Sheets.Export!['!cols']!
  // Each width is the longest text plus 1: the 40,000 signs are held at 254, numbers count as 10
  // and give 11, and "last" gives 5.
  expect(written.map(({ width }) => Math.floor(width!))).toEqual([254, 11, 5])
  const { cols, data } = await XlsxService.readFile(saved!)
  expect(cols.map(({ fieldName }) => fieldName)).toEqual(['Text', 'Number', 'last'])
  expect(data[0]).toEqual({ 0: cell('Text', '=1+1'), 1: cell('Number', '0') })
  const found = data.map((row) => row[0]!.value)
  // `_x000D_` would be read as a line break, so it is written with its first sign escaped and
  // comes back whole. Half an emoji and the bell are dropped, and reading trims the blank before
  // them. The long text keeps 32,766 signs and "…", which makes exactly the 32,767 that a cell can
  // hold.
  expect(found).toEqual([
    '=1+1',
    'R&amp;D',
    'a_x000D_b',
    '<b>',
    'half an emoji',
    'bell',
    expect.stringMatching(/^x{32766}…$/),
  ])

  const report = [{ 1: 'Name' }, { 1: 'Jörg' }, { 1: '=1+1' }, { 1: '+49 40 1' }]
  // The ending is found in capitals too. Only a CSV file gets the apostrophe before "=" and "+",
  // as its cells have no type that marks them as text; `asWritten` takes it off when the file is
  // read.
  await XlsxService.writeExcelFile(report[0]!, report, 'Report', 'Report - people.CSV')
  expect(await saved!.text()).toContain("Name\nJörg\n'=1+1\n'+49 40 1")
  const again = await XlsxService.readFile(saved!)
  expect(again.data.map((row) => row[0]!.value)).toEqual(['Jörg', '=1+1', '+49 40 1'])
})

// Each case gives a name, how the region writes 1234567.5, the answers, the values expected in the
// file and, where it differs from the answers, how they show. A number among the values means that
// the cell can be reckoned with, a string that it stayed text. Moments are days with a fraction:
// 7:30 is 7.5 / 24 = 0.3125. A column with two units, such as "30 min" and "2 h", stays text as a
// whole, and so does one whose dots can be read in two ways, as "5.30" can be a time.
test.each<[string, string, (string | number)[], (string | number)[], string[]?]>([
  ['days', '1,234,567.5', ['2027-03-28', '', '1990-05-03'], [46_474, '', 32_996]],
  ['moments', '1,234,567.5', ['2027-01-05 18:00'], [46_392.75]],
  ['times', '1,234,567.5', ['06:00', '18:00'], [0.25, 0.75]],
  [
    'hours and minutes',
    '1.234.567,5',
    ['7:30', '0:45', '38:30', '160:15'],
    [0.3125, 0.03125, 1.6041666666666667, 6.677083333333333],
  ],
  ['numbers', '1,234,567.5', ['12', '-3.50', '1,200', 0], [12, -3.5, 1200, 0]],
  ['numbers in Germany', '1.234.567,5', ['12,5', '1.200,00'], [12.5, 1200], ['12.5', '1,200.00']],
  ['numbers from Germany', '1,234,567.5', ['12', '12,5'], [12, 12.5], ['12', '12.5']],
  ['amounts', '1.234.567,5', ['1.049,00 €', '24,90€', '-5'], [1049, 24.9, -5], ['1,049.00 €', '24.90€', '-5']],
  [
    'amounts of many people',
    '1.234.567,5',
    ['9,50 €', '12 Euro', '7 EURO', '8 EUR', '€ 1.049,00', '€5', '50,-', '€ 20,--', '8,– €'],
    [9.5, 12, 7, 8, 1049, 5, 50, 20, 8],
    ['9.50 €', '12 Euro', '7 EURO', '8 EUR', '€ 1,049.00', '€5', '50,-', '€ 20,--', '8,– €'],
  ],
  ['distances', '1.234.567,5', ['120', '80 km', '-', '95 Km'], [120, 80, '-', 95]],
  ['pairs', '1.234.567,5', ['2', '1 Paar', '3 paar'], [2, 1, 3]],
  ['pieces', '1.234.567,5', ['2 Stück', '1 Stk.', '3'], [2, 1, 3]],
  ['minutes', '1.234.567,5', ['30 min', '45', '20 Min.', '1 Minute'], [30, 45, 20, 1]],
  ['minutes and hours', '1.234.567,5', ['30 min', '2 h'], ['30 min', '2 h']],
  ['pieces and hours', '1.234.567,5', ['2 Stück', '3 Std.'], ['2 Stück', '3 Std.']],
  ['days', '1.234.567,5', ['2 Tage', '1 Tag', '3'], [2, 1, 3]],
  ['weights', '1.234.567,5', ['2 kg', '15 Kg', '3'], [2, 15, 3]],
  ['people', '1.234.567,5', ['4 Personen', '2', '1 Person'], [4, 2, 1]],
  ['sizes', '1.234.567,5', ['152', '152 weit'], ['152', '152 weit']],
  ['hours', '1.234.567,5', ['2,5 h', '3', '1,25h'], [2.5, 3, 1.25], ['2.5 h', '3', '1.25h']],
  [
    'hours in German',
    '1.234.567,5',
    ['7,5 Std.', '8', '2 h', '1 Stunde'],
    [7.5, 8, 2, 1],
    ['7.5 Std.', '8', '2 h', '1 Stunde'],
  ],
  [
    'amounts in Switzerland',
    '1’234’567.5',
    ["1'250.50", '45.50', 'CHF 12.00', '8 CHF'],
    [1250.5, 45.5, 12, 8],
    ['1,250.50', '45.50', 'CHF 12.00', '8 CHF'],
  ],
  ['amounts from Switzerland', '1.234.567,5', ["1'250.50", '45.50'], [1250.5, 45.5], ['1,250.50', '45.50']],
  ['amounts in two currencies', '1,234,567.5', ['12 EUR', '12 CHF'], ['12 EUR', '12 CHF']],
  ['amounts from all over the world', '1,234,567.5', ['1.200', '99.90'], ['1.200', '99.90']],
  ['thousands from Germany', '1,234,567.5', ['1.200', '85'], [1200, 85], ['1,200', '85']],
  ['parts of a whole', '1,234,567.5', ['0.5', '0.125'], [0.5, 0.125]],
  ['prices of fuel', '1.234.567,5', ['1,759', '0,989'], [1.759, 0.989], ['1.759', '0.989']],
  [
    'hours of people from two countries',
    '1 234 567,5',
    ['6,5', '4.5', '12.5 h', ' -1.5'],
    [6.5, 4.5, 12.5, -1.5],
    ['6.5', '4.5', '12.5 h', '-1.5'],
  ],
  [
    'amounts of people from two countries',
    '1.234.567,5',
    ['114,50', '85.90', '12.30', '1.234,50 €', '€ 1,049.00', '45'],
    [114.5, 85.9, 12.3, 1234.5, 1049, 45],
    ['114.50', '85.90', '12.30', '1,234.50 €', '€ 1049.00', '45'],
  ],
  ['weights that can be of a lorry', '1.234.567,5', ['6,5', '4.5', '1.250'], ['6,5', '4.5', '1.250']],
  ['hours that can be times', '1.234.567,5', ['6,5', '5.30', '8.75'], ['6,5', '5.30', '8.75']],
  ['days without a year', '1.234.567,5', ['24.12'], ['24.12']],
  ['postcodes', '1,234,567.5', ['80331', '01067'], ['80331', '01067']],
  ['numbers with a remark', '1,234,567.5', ['12', 'about 3'], ['12', 'about 3']],
  ['lines', '1,234,567.5', ['4711\t3\nFish'], ['4711 \t3 \nFish'], ['4711 \t3 \nFish']],
  [
    'words from a phone',
    '1,234,567.5',
    ['Bonn', 'Bonn ', 'Bonn\n'],
    ['Bonn', 'Bonn', 'Bonn'],
    ['Bonn', 'Bonn', 'Bonn'],
  ],
  ['days that there are not', '1,234,567.5', ['2027-02-30'], ['2027-02-30']],
])(
  'people reckon with %s as far as they are some, and read them as before',
  async (_, region, texts, values, shown) => {
    // Any number now gives this one sample, so the region of the machine has no say.
    vi.spyOn(Number.prototype, 'toLocaleString').mockReturnValue(region)
    const head = { 1: 'Name', 2: 'Answer' }
    const rows = texts.map((text) => ({ 1: 'Mara', 2: text }))
    // `head` has to be the same object in both places, because `writeExcelFile` finds it by
    // identity and reckons only with the rows below it. The title and the names thus stay out of
    // it.
    await XlsxService.writeExcelFile(head, [{ 1: 'Title' }, head, ...rows], 'Export', 'a.xlsx', true)
    const sheet = read(await saved!.arrayBuffer()).Sheets.Export!
    // Answers begin in row 3, below the title and the names. An empty one may have no cell, which
    // then counts as an empty text.
    const cells = texts.map((_text, index): { v?: unknown; w?: string } => sheet[`B${index + 3}`] ?? {})
    expect(cells.map(({ v = '' }) => v)).toEqual(values)
    expect(cells.map(({ w = '' }) => w)).toEqual(shown ?? texts.map(String)) // the program's own region says how
  },
)
