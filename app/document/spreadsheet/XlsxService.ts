import { saveInBrowser } from '@/ui/utilities/blobs'
import { csvSeparator } from './csvSeparator'
import { withoutFormula } from './formulas'
import { reckonedCells } from './reckonedCells'
import { failureOf, type SheetReadResult } from './sheet'

export type SheetRow = Record<string, string | number | undefined>

/** How many characters a cell can hold. Longer texts make no valid file. */
const CELL_LIMIT = 32_767
const NUMBER_WIDTH = 10
/** In characters: with its margins a column may be 255 wide. */
const WIDEST = 254
/** The formats by the end of a file's name. */
const types = {
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  xls: 'application/vnd.ms-excel',
  csv: 'text/csv',
}
type BookType = keyof typeof types
const formatOf = (fileName: string) =>
  (Object.keys(types) as BookType[]).find((ending) => fileName.toLowerCase().endsWith(`.${ending}`))

/** The library is large: screens that will need it let it load while the user still reads. */
const init = () => import('@e965/xlsx')

/** Gives what the worker makes of a file; where there are no workers, as in tests, the page reads it itself. */
async function sheetIn(bytes: Uint8Array) {
  if (typeof Worker === 'undefined') return (await import('./readSheet')).readSheet(bytes)
  const worker = new Worker(new URL('./sheetWorker.ts', import.meta.url), { type: 'module' })
  try {
    return await new Promise<SheetReadResult>((resolve, reject) => {
      worker.addEventListener('message', ({ data }: MessageEvent<{ sheet?: SheetReadResult; error?: unknown }>) =>
        data.sheet ? resolve(data.sheet) : reject(data.error),
      )
      worker.addEventListener('error', () => reject(new Error('The worker has failed')))
      worker.postMessage(bytes, [bytes.buffer])
    })
  } finally {
    worker.terminate()
  }
}

/** Reads the first sheet of a file. Fails with a `SheetReadFailure`. */
async function readFile(file: Blob): Promise<SheetReadResult> {
  try {
    return await sheetIn(new Uint8Array(await file.arrayBuffer()))
  } catch (error) {
    throw Object.assign(new Error('XlsxService: Error reading a file', { cause: error }), failureOf(error))
  }
}

/** The width of a column: enough for its longest text, as far as the format allows; numbers get a common width. */
function widthOf(key: string, rows: SheetRow[]) {
  const width = rows.reduce((widest, { [key]: value }) => {
    const own = typeof value === 'number' ? NUMBER_WIDTH : Math.max(widest, value?.length ?? 0)
    return Math.max(own, key.length)
  }, 0)
  return { wch: Math.min(width + 1, WIDEST) }
}

/** Half an emoji, and signs that the format doesn't know: with one of them the whole file couldn't be opened. */
// oxlint-disable-next-line no-control-regex
const UNWRITABLE = /[\p{Cs}\0-\x08\v\f\x0e-\x1f\uFFFE\uFFFF]/gu

/** The format writes a sign by its number like this, and so where such a text is meant as it stands, its first sign. */
const NUMBERED = /_(?=x[\da-f]{4}_)/gi

function fitting<Value>(value: Value, bookType: BookType) {
  if (typeof value !== 'string') return value
  const text = value.length > CELL_LIMIT ? `${value.slice(0, CELL_LIMIT - 1)}…` : value
  const writable = text.replaceAll(UNWRITABLE, '')
  if (bookType === 'csv') return withoutFormula(writable)
  return bookType === 'xlsx' ? writable.replaceAll(NUMBERED, '_x005F_') : writable
}

/**
 * Lets the user save a table as a spreadsheet. The keys of `columns` give the columns; its texts only show when it is also
 * among the rows, above all others. The end of the file's name gives the format. `reckons`: its readers want
 * numbers and moments as such, where the import of people wants texts.
 */
async function writeExcelFile(
  columns: SheetRow,
  rows: SheetRow[],
  sheetName: string,
  fileName: string,
  reckons = false,
) {
  const { utils, write } = await init()
  const keys = Object.keys(columns)
  const format = formatOf(fileName)
  const bookType = format ?? 'xlsx'
  const head = rows.indexOf(columns) + 1
  const cells = new Map(
    (reckons ? keys : []).map((key) => [key, reckonedCells(rows.slice(head).map((row) => row[key]))]),
  )
  const cellOf = (row: SheetRow, index: number, key: string) => cells.get(key)?.[index - head] ?? row[key]
  const sheet = utils.aoa_to_sheet(
    rows.map((row, index) => keys.map((key) => fitting(cellOf(row, index, key), bookType))),
  )
  sheet['!cols'] = keys.map((key) => widthOf(key, rows))
  const book = utils.book_new()
  utils.book_append_sheet(book, sheet, sheetName)
  const bytes = write(book, {
    type: 'array',
    bookType,
    compression: true,
    bookSST: true,
    FS: csvSeparator(),
  }) as ArrayBuffer
  saveInBrowser(new Blob([bytes], { type: types[bookType] }), format ? fileName : `${fileName}.xlsx`)
}

/** Reads and writes spreadsheets. */
export const XlsxService = { init, readFile, writeExcelFile }
