// @vitest-environment node
import { beforeEach, expect, test, vi } from 'vitest'
import { readSheet } from './readSheet'
import { failureOf } from './sheet'

/**
 * The reader takes the first of these that isn't English and looks up an encoding by its first two
 * letters, so the list has to be set before any bytes are read.
 */
const useLanguages = (...languages: string[]) => vi.stubGlobal('navigator', { languages })
// Set again for each test, since one below puts in other countries. For "de" no encoding is
// listed, so the Western one, 1252, is tried first.
beforeEach(() => void useLanguages('de-AT', 'en'))

/**
 * The titles come first, then each row with as many cells as there are titles. A cell that the
 * result leaves out appears as an empty text, so a row cut short can be compared as well.
 */
const cellsOf = (bytes: Uint8Array) => {
  const { cols, data } = readSheet(bytes)
  return [
    cols.map(({ fieldName }) => fieldName),
    ...data.map((row) => cols.map((_, column) => row[column]?.value ?? '')),
  ]
}
const bytesOf = (text: string) => new TextEncoder().encode(text)
const wide = (text: string) => Buffer.from(text, 'utf16le')
/** Rows of which only some have a value at the end. */
const rowsWith = (isFull: (row: number) => boolean, full: string, other: string) =>
  ['a;b;c', ...Array.from({ length: 40 }, (_, index) => (isFull(index + 1) ? full : other))].join('\n')
/**
 * Its "ü" and "ß" are the only letters beyond ASCII, so they alone can tell the encodings with one
 * byte a letter apart.
 */
const EXCEL = 'Name;Straße\r\nMüller;Kai 4\r\n'

// Each case takes another way through textIn. "N" followed by a zero byte gives away UTF-16
// without a mark. In the DOS file 0xE1 is too high for a Mac and 0x81 stray in Windows. Read as
// Windows, the Mac's "ü" gives "MŸller", which marks it as a Mac's; the old Mac needs no such
// sign, as it has no line feed. Windows without line feeds still isn't taken for a Mac, because
// 0xFC and 0xDF are too high.
test.each<[string, Uint8Array]>([
  ['UTF-8', bytesOf(EXCEL)],
  ['UTF-8 with its mark', bytesOf(`\uFEFF${EXCEL}`)],
  ['UTF-16', wide(`\uFEFF${EXCEL}`.replaceAll(';', '\t'))],
  ['UTF-16 of the other order', wide(`\uFEFF${EXCEL}`).swap16()],
  ['UTF-16 without a mark', wide(EXCEL)],
  ['the encoding of Windows', Buffer.from(EXCEL, 'latin1')],
  ['the encoding of Windows with the line ends of a Mac', Buffer.from(EXCEL.replaceAll('\n', ''), 'latin1')],
  ['the encoding of MS-DOS', Buffer.from('Name;Stra\xE1e\r\nM\x81ller;Kai 4\r\n', 'latin1')],
  ['the encoding of Macs', Buffer.from('Name;Stra\xA7e\r\nM\x9Fller;Kai 4\r\n', 'latin1')],
  ['the encoding of old Macs', Buffer.from('Name;Stra\xA7e\rM\x9Fller;Kai 4\r', 'latin1')],
])('reads a text table in %s', (_case, bytes) => {
  expect(cellsOf(bytes)).toEqual([
    ['Name', 'Straße'],
    ['Müller', 'Kai 4'],
  ])
})

// A country's encoding is only tried first: in the Russian one "Müller" has a Cyrillic letter
// among Latin ones, so the Western reading wins. The line feed after "K\x94ln" is needed, since
// without any the bytes would be taken for an old Mac's and read as "Kîln".
test.each([
  ['its own country', ['cs-CZ', 'en'], 'Ji\xF8\xED Dvo\xF8\xE1k', 'Jiří Dvořák'],
  ['its own country in English', ['en-US', 'pl'], 'Wa\xB3\xEAsa', 'Wałęsa'],
  ['another script', ['ru'], '\xC8\xE2\xE0\xED', 'Иван'],
  ['another country', ['ru'], 'M\xFCller', 'Müller'],
  ['MS-DOS in another country', ['cs'], 'K\x94ln\n', 'Köln'],
  ['somebody who tries it out', ['de'], '\xE4\xF6\xFC\xDF', 'äöüß'],
  ['a French Mac', ['fr'], '\xCEdipe L\xD5H\x99te', 'Œdipe L’Hôte'],
])('reads a text from %s', (_case, languages, bytes, text) => {
  useLanguages(...languages)
  // Under latin1 each character becomes the byte of the same number, so the escapes above are the
  // bytes of the file. The text is the only row and is therefore read as a title.
  expect(cellsOf(Buffer.from(bytes, 'latin1'))).toEqual([[text]])
})

// The same bytes would be letters in MS-DOS: 0x84 is "ä" there and 0x94 "ö". They pass as
// quotation marks because each pair opens and closes within one cell.
test('takes the quotation marks of Windows for no letters of MS-DOS', () => {
  const bytes = Buffer.from('Hotel\x84Krone\x93;O\x92Brien;M\xFCller\x96Meier;\x94Evi\x94s Berg', 'latin1')
  expect(cellsOf(bytes)[0]).toEqual(['Hotel„Krone“', 'O’Brien', 'Müller–Meier', '”Evi”s Berg'])
  // No byte here is too high for a Mac. The line feed keeps it from being taken for an old one.
  expect(cellsOf(Buffer.from('a\nKurs\x84b\x93', 'latin1'))[1]).toEqual(['Kurs„b“'])
})

// Only the first row below the titles is compared; what stands further down has to be accepted
// without a refusal. The limits 16 and 32 follow the blocks of 16 rows, in which the titles count
// as row 0: rows 1 to 15 fill the first block and 16 to 31 the second. Widths that change only at
// such a border are taken for Excel's.
test.each([
  ['as they were typed', 'a,b,c\n007,1/2,"1,5"', ['007', '1/2', '1,5']],
  ['with more commas than semicolons', 'a;b\nBerg, Eva, Dr.;Wien, Süd', ['Berg, Eva, Dr.', 'Wien, Süd']],
  ['below titles with commas', 'a;b (c, d, e)\nEva;Kai 4, 1010, Wien', ['Eva', 'Kai 4, 1010, Wien']],
  ['below titles with line ends', '"Phone\n(work; home)",b\n"1;2",3', ['1;2', '3']],
  ['by the separator that the file names', 'sep=,\r\na;b,c\r\n1;2,3', ['1;2', '3']],
  ['whose zeros Excel is to leave', 'a;b\n="007";"=""008"""', ['007', '008']],
  ['of rows that Excel took for cells', 'a,b\r\n"1,""Berg, Eva"""\r\n"2,""3"""', ['1', 'Berg, Eva']],
  ['below the line of PowerShell', '#TYPE Selected.ADUser\r\n"a";"b"\r\n"1";"2,3"', ['1', '2,3']],
  ['with line ends and escaped marks', 'a;b\r"Kai 4\rHinterhaus";"5"" pipe"', ['Kai 4\nHinterhaus', '5" pipe']],
  ['with inches', 'a;b\nPipe 5";6" x 4"', ['Pipe 5"', '6" x 4"']],
  ['that begin with a quoted word', 'a;b\n"Old Mill" Hotel;x', ['"Old Mill" Hotel', 'x']],
  ['with blanks before quotations', 'a, b\n1, "Berg, Eva" ', ['1', 'Berg, Eva']],
  ['without the separators at the end', 'a,b,c\n"Berg, Eva"', ['Berg, Eva', '', '']],
  [
    'without those at the end of rows that have nothing there',
    rowsWith((row) => row % 3 > 0, '1;2;3', '1;2'),
    ['1', '2', '3'],
  ],
  ['without those at the end of 16 rows, as Excel writes', rowsWith((row) => row < 16, '1;;3', '1;'), ['1', '', '3']],
  ['where one row has nothing at the end', 'a;b;c\nEva;Berg;1\nTom;Keller\nMax;Muster;3', ['Eva', 'Berg', '1']],
  ['where one row has no note', 'a;b;c\nEva;eva@x.at;Chef\nTom;tom@x.at\nMax;max@x.at;IT', ['Eva', 'eva@x.at', 'Chef']],
  ['where one row has only the first', 'a;b;c\nEva;Berg;IT\nTom\nMax;Muster;HR', ['Eva', 'Berg', 'IT']],
  ['where the titles end with empty ones', 'a;b;;\n1;2;;\n3;4\n5;6;;', ['1', '2']],
  ['that lie in other columns further down', rowsWith((row) => row < 32, 'Eva;;3', 'Tom;2'), ['Eva', '', '3']],
  ['with a separator at the end of each row', 'a;b\n1;2;\n', ['1', '2']],
  [
    'with a separator more in 16 rows, as Excel writes for a blank beside them',
    rowsWith((row) => row >= 16 && row < 32, '1;2;3;', '1;2;3'),
    ['1', '2', '3'],
  ],
  ['with an address over two lines', 'a,b\n1,"Kai 4, Süd\nWien"', ['1', 'Kai 4, Süd\nWien']],
  ['with a note over two lines', 'a,b\n1,"Is late\nLikes tea, milk"', ['1', 'Is late\nLikes tea, milk']],
  ['with inches below a row that ends early', 'a;b;c\n1;2\n3;6" x 4";5"', ['1', '2', '']],
])('reads cells %s', (_case, text, cells) => expect(cellsOf(bytesOf(text))[1]).toEqual(cells))

test.each([
  ['a quotation that never ends', 'a;b\n1;2\n"3;4\n5;6\n', 'quotation', 3],
  ['one that the next one would end', '"a";"b"\n"1";"2\n"3";"4"\n', 'quotation', 2],
  ['one that an inch would end, rows further down', 'a;b;c\n1;"2;3\n4;5;6\n7;8";9\n', 'quotation', 2],
  ['one that has lost its beginning', 'a;b;c\n1;Kai 4\nHinterhaus";2\n', 'quotation', 3],
  ['one in the first cell that has lost it', 'a;b\n1;2\nKai 4\nTop 5";3\n', 'quotation', 4],
  ['one with a comma that has lost it', 'a,b\n1,2\nKai 4, Hof\nWien",3\n', 'quotation', 4],
  ['one with marks of its own', 'a,b\r\n"Say "hi, you" now",2', 'quotation', 2],
  ['one below cells with line ends', 'a;b\r"1\r2";3\r"4;5', 'quotation', 4],
  ['a separator inside a cell', 'a,b\n1,2\nBerg, Eva,3', 'cells', 3],
  ['a separator that is missing', 'a;b;c\n1;2;3\n12;3\n4;5;6', 'cells', 3],
  ['one that is missing in the last row', 'a;b;c\nEva;Berg;e@x.at\nMax;Muster;m@x.at\nTomKeller;t@x.at', 'cells', 4],
  ['one that is missing where each row ends with one', 'a;b\n1;2;\n12;\n3;4;\n', 'cells', 3],
  ['one that is missing where rows can end empty', rowsWith((row) => row % 3 > 0, '1;2;', '12;'), 'cells', 4],
  ['one that is missing in many rows', rowsWith((row) => row % 3 > 0, 'Eva;Berg;+43 1', 'EvaBerg;+43 1'), 'cells', 4],
  ['one that only pushes an empty cell aside', 'a,b,c\n1,2,3\nBerg, Eva,3,\n', 'cells', 3],
  ['one that does so in the last row', `a,b,c\n${'1,2,3\n'.repeat(15)}Berg, Eva,3,\n`, 'cells', 17],
])('refuses a table with %s', (_case, text, fault, line) => {
  // Gives back the cells if nothing is thrown, so a table accepted by mistake shows in the failed
  // comparison how it was read.
  const failure = () => {
    try {
      return cellsOf(bytesOf(text))
    } catch (error) {
      return failureOf(error).brokenLine
    }
  }
  // The line is a text, because failureOf cuts it out of the error's message.
  expect(failure()).toEqual({ line: String(line), fault })
})

test.each<[string, Uint8Array, number]>([
  [
    'Cyrillic letters and a row of Windows',
    Buffer.concat([bytesOf('Имя;b\nИван;1\n'), Buffer.from('Jörg;2', 'latin1')]),
    3,
  ],
  ['letters of Windows and a row of MS-DOS', Buffer.from('a;b\nJörg;1\nK\x94ln;2', 'latin1'), 3],
  ['letters of Russian Windows', Buffer.from('a;b\n\xC8\xE2\xE0\xED;1', 'latin1'), 2],
  ['letters of Polish Windows', Buffer.from('a;b\nLech;Wa\xB3\xEAsa', 'latin1'), 2],
  ['two bytes a letter, of which one is lost', wide(`\uFEFF${EXCEL}${EXCEL}`).filter((_, index) => index !== 40), 2],
])('refuses a table with %s', (_case, bytes, line) => {
  expect(() => cellsOf(bytes)).toThrow(`Line ${line}: letters`)
})
