import { read, utils, type CellObject, type WorkSheet } from '@e965/xlsx'
import { EMPTY, type SheetReadResult } from './sheet'

const DATE = 'yyyy-mm-dd;@'
/** The library takes documents and pictures for text. */
// oxlint-disable-next-line no-control-regex
const NO_TEXT = /^%PDF-|[\0-\x08]/
const LOOKED_AT = 100

/**
 * The text in a file; nothing when it holds none. Text files begin with a mark or say nothing of their encoding, and
 * older programs write in Windows' own.
 */
function textIn(bytes: Uint8Array) {
  const isWide = (bytes[0] === 0xff && bytes[1] === 0xfe) || (bytes[0] === 0xfe && bytes[1] === 0xff)
  if (isWide) return new TextDecoder(bytes[0] === 0xff ? 'utf-16le' : 'utf-16be').decode(bytes)
  if (bytes.subarray(0, 1000).some((byte) => byte < 9)) return undefined
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('windows-1252').decode(bytes)
  }
}

/** The sign between the titles: the cells below can hold more of another one, as "Albrecht, Konstantin" does. */
function separatorOf(text: string) {
  const titles = text
    .trimStart()
    .split(/[\r\n]/, 1)[0]!
    .replaceAll(/"[^"]*"/g, '')
  const count = (separator: string) => titles.split(separator).length
  return [';', ',', '\t', '|'].toSorted((a, b) => count(b) - count(a))[0]
}

/** Shows long numbers whole: as spreadsheets show them, many phone numbers would be "4.91711E+11". */
function showNumbers(sheet: WorkSheet) {
  for (const cell of Object.values(sheet) as Partial<CellObject>[])
    if (cell.t === 'n' && cell.z === 'General') cell.w = String(Number((cell.v as number).toPrecision(15)))
}

function rowsOf(bytes: Uint8Array) {
  if (!bytes.length) throw new Error(EMPTY)
  const text = textIn(bytes)
  const { SheetNames, Sheets } = text
    ? read(text, { type: 'string', raw: true, FS: separatorOf(text) })
    : read(bytes, { dateNF: DATE, cellNF: true })
  const sheet = Sheets[SheetNames[0]!]!
  showNumbers(sheet)
  return utils.sheet_to_json<(string | undefined)[]>(sheet, { header: 1, raw: false, dateNF: DATE, blankrows: false })
}

/** The first sheet of a file. */
export function readSheet(bytes: Uint8Array): SheetReadResult {
  const [head, ...rows] = rowsOf(bytes)
  if (!head?.length) throw new Error(EMPTY)
  if ([head, ...rows.slice(0, LOOKED_AT)].some((row) => row.some((cell) => cell && NO_TEXT.test(cell))))
    throw new Error('The file is no spreadsheet')
  const names = Array.from(head, (name) => name ?? '')
  const data = rows.map((row) =>
    Object.fromEntries(
      Array.from(row, (cell) => cell?.trim()).flatMap((value, column) =>
        value ? [[column, { fieldName: names[column], value }]] : [],
      ),
    ),
  )
  return {
    cols: names.map((fieldName, fieldId) => ({ fieldId, fieldName })),
    data: data.filter((row) => Object.keys(row).length),
  }
}
