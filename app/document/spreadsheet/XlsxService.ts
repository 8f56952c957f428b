import { saveInBrowser } from '@/ui/utilities/blobs'

export interface SheetReadResult {
  /** The first row. */
  cols: { fieldId: number; fieldName: string }[]
  /** The rows with content below it: texts by the number of their column; empty cells are missing. */
  data: Record<number, { fieldName: string | undefined; value: string }>[]
}
export type SheetRow = Record<string, string | number | undefined>

/** Why a file couldn't be read. */
export interface SheetReadFailure {
  error: unknown
  fileIsPasswordProtectedError: boolean
}

const DATE = 'yyyy-mm-dd;@'
/** In characters. Longer texts make no valid file. */
const CELL_LIMIT = 32_767
const NUMBER_WIDTH = 10
const TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'

/** The library is large: screens that will need it let it load while the user still reads. */
const init = () => import('@e965/xlsx')

/** Tables of plain text without a mark of their encoding are mostly UTF-8; older programs write in Windows' own. */
function textIn(bytes: Uint8Array) {
  const isText = !bytes.subarray(0, 1000).some((byte) => byte < 9)
  if (!isText) return undefined
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return undefined
  }
}

async function rowsOf(file: Blob) {
  const { read, utils } = await init()
  const bytes = new Uint8Array(await file.arrayBuffer())
  const text = textIn(bytes)
  const { SheetNames, Sheets } = text ? read(text, { type: 'string', raw: true }) : read(bytes, { dateNF: DATE })
  const sheet = Sheets[SheetNames[0]!]!
  return utils.sheet_to_json<(string | undefined)[]>(sheet, { header: 1, raw: false, dateNF: DATE })
}

/** Reads the first sheet of a file. Fails with a `SheetReadFailure`. */
async function readFile(file: Blob): Promise<SheetReadResult> {
  try {
    const [head, ...rows] = await rowsOf(file)
    if (!head?.length) throw new Error('The file has no rows')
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
  } catch (error) {
    const fileIsPasswordProtectedError = String(error) === 'Error: File is password-protected'
    const failure: SheetReadFailure = { error, fileIsPasswordProtectedError }
    throw Object.assign(new Error('XlsxService: Error reading a file', { cause: error }), failure)
  }
}

/** Wide enough for the longest text; numbers get a common width. */
function widthOf(key: string, rows: SheetRow[]) {
  const width = rows.reduce((widest, { [key]: value }) => {
    const own = typeof value === 'number' ? NUMBER_WIDTH : Math.max(widest, value?.length ?? 0)
    return Math.max(own, key.length)
  }, 0)
  return { wch: width + 1 }
}

const fitting = (value: string | number | undefined) =>
  typeof value === 'string' && value.length > CELL_LIMIT ? `${value.slice(0, CELL_LIMIT - 1)}…` : value

/**
 * Lets the user save a table as a spreadsheet. The keys of `columns` give the columns; its texts only show when it is also
 * the first of the rows.
 */
async function writeExcelFile(columns: SheetRow, rows: SheetRow[], sheetName: string, fileName: string) {
  const { utils, write } = await init()
  const keys = Object.keys(columns)
  const sheet = utils.aoa_to_sheet(rows.map((row) => keys.map((key) => fitting(row[key]))))
  sheet['!cols'] = keys.map((key) => widthOf(key, rows))
  const book = utils.book_new()
  utils.book_append_sheet(book, sheet, sheetName)
  const bytes = write(book, { type: 'array', bookType: 'xlsx', compression: true }) as ArrayBuffer
  saveInBrowser(new Blob([bytes], { type: TYPE }), fileName)
}

/** Reads and writes spreadsheets. */
export const XlsxService = { init, readFile, writeExcelFile }
