import { read, SSF, utils, type CellObject, type WorkSheet } from '@e965/xlsx'
import { givenText } from '@/ui/utilities/visibleText'
import { EMPTY, type Line, type SheetReadResult } from './sheet'
import { textIn } from './textIn'
import { readTextTable } from './textTable'

const DATE = 'yyyy-mm-dd;@'
/** The library takes pictures for text. */
// oxlint-disable-next-line no-control-regex
const NO_TEXT = /[\0-\x08]/
const LOOKED_AT = 100

/** Markup, SYLK and DIF: formats of spreadsheet programs that are text as well. */
const BOOK_AS_TEXT = /^(\s*<|\{\\rt|ID;P.*\s+[A-Z];|TABLE\s+0,1)/

const isPdf = (bytes: Uint8Array) => String.fromCharCode(...bytes.subarray(0, 5)) === '%PDF-'

/** A format whose dates have their dots marked as text: with plain ones the library shows the day's number. */
const withDots = (format: unknown) =>
  typeof format === 'string' && SSF.is_date(format) ? format.replaceAll(/(?<![\\"])\.(?![0"])/g, '\\.') : format

/** So many days later the calendar of some workbooks begins, mostly of those from a Mac. */
const FROM_1904 = 1462

/** What leaves numbers as they are: their own format, that of text, which a column can get later, and “1,234” for 1234. */
const PLAIN = /^(General|@|#,##0)$/i

/** A cell as it shows, but numbers whole: many phone numbers would be "4.91711E+11". */
function textOf(cell: CellObject, isFrom1904?: boolean) {
  if (cell.t === 'e') return ''
  if (cell.t === 'n' && PLAIN.test(String(cell.z))) return String(Number((cell.v as number).toPrecision(15)))
  const isDate = cell.t === 'n' && SSF.is_date(String(cell.z))
  const v = isDate && isFrom1904 ? (cell.v as number) + FROM_1904 : cell.v
  return utils.format_cell({ ...cell, v, z: withDots(cell.z) } as CellObject, undefined, { dateNF: DATE })
}

/** The rows that show something. One formatted cell at the end of a sheet makes it billions: only what is there counts. */
function rowsIn(sheet: WorkSheet, isFrom1904?: boolean) {
  const { s: start } = utils.decode_range(sheet['!ref'] ?? 'A1')
  const rows: string[][] = []
  for (const [address, cell] of Object.entries(sheet)) {
    if (address.startsWith('!')) continue
    const { r, c } = utils.decode_cell(address)
    if (sheet['!rows']?.[r]?.hidden) continue // a filter does so, too
    const row = (rows[r] ??= [])
    row[c - start.c] = textOf(cell as CellObject, isFrom1904)
  }
  const titles = rows.findIndex((row) => row?.some(givenText))
  // One cell beside several people, such as their room, is that of each.
  for (const { s: from, e: to } of sheet['!merges'] ?? []) {
    const cell: CellObject | undefined = sheet[utils.encode_cell(from)]
    if (!cell || from.r <= titles) continue
    for (const row of rows.slice(from.r + 1, to.r + 1))
      if (row?.some(givenText)) row[from.c - start.c] = textOf(cell, isFrom1904)
  }
  const lines = Object.entries(rows).map(([index, cells]) => ({ line: Number(index) + 1, cells }))
  return lines.filter(({ cells }) => cells.some(givenText))
}

function rowsOf(bytes: Uint8Array): Line[] {
  if (!bytes.length) throw new Error(EMPTY)
  if (isPdf(bytes)) throw new Error('The file is no spreadsheet')
  const text = textIn(bytes)
  if (text && !BOOK_AS_TEXT.test(text)) return readTextTable(text)
  const { SheetNames, Sheets, Workbook } = text
    ? read(text, { type: 'string', raw: true })
    : read(bytes, { dateNF: DATE, cellNF: true, cellStyles: true }) // these tell which rows are hidden
  const shown = SheetNames.find((_, index) => !Workbook?.Sheets?.[index]?.Hidden) ?? SheetNames[0]!
  return rowsIn(Sheets[shown]!, Workbook?.WBProps?.date1904)
}

/** Leaves out a title above the names of the columns, such as "Staff" with a date beside it: it fills few cells of a usual row. */
function withoutTitle(rows: Line[]) {
  const counts = rows.map(({ cells }) => cells.filter(givenText).length)
  const usual = counts.toSorted((a, b) => a - b)[(counts.length - 1) >> 1]!
  return rows.slice(counts.findIndex((count) => count > usual / 2))
}

/** The first sheet of a file that shows. */
export function readSheet(bytes: Uint8Array): SheetReadResult {
  const [first, ...rows] = withoutTitle(rowsOf(bytes))
  const head = first?.cells
  if (!head?.length) throw new Error(EMPTY)
  if ([first!, ...rows.slice(0, LOOKED_AT)].some(({ cells }) => cells.some((cell) => cell && NO_TEXT.test(cell))))
    throw new Error('The file is no spreadsheet')
  const names = Array.from(head.slice(0, head.findLastIndex(Boolean) + 1), (name) => name ?? '')
  const data = rows.map(({ cells }) =>
    Object.fromEntries(
      Array.from(cells, givenText).flatMap((value, column) =>
        value ? [[column, { fieldName: names[column], value }]] : [],
      ),
    ),
  )
  const isFull = (index: number) => Object.keys(data[index]!).length > 0
  return {
    cols: names.map((fieldName, fieldId) => ({ fieldId, fieldName })),
    data: data.filter((_, index) => isFull(index)),
    lines: rows.filter((_, index) => isFull(index)).map(({ line }) => line),
  }
}
