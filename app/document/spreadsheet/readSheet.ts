import { read, utils } from '@e965/xlsx'
import { EMPTY, type SheetReadResult } from './sheet'

const DATE = 'yyyy-mm-dd;@'
/** The library takes documents and pictures for text. */
// oxlint-disable-next-line no-control-regex
const NO_TEXT = /^%PDF-|[\0-\x08]/
const LOOKED_AT = 100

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

function rowsOf(bytes: Uint8Array) {
  if (!bytes.length) throw new Error(EMPTY)
  const text = textIn(bytes)
  const { SheetNames, Sheets } = text ? read(text, { type: 'string', raw: true }) : read(bytes, { dateNF: DATE })
  const sheet = Sheets[SheetNames[0]!]!
  return utils.sheet_to_json<(string | undefined)[]>(sheet, { header: 1, raw: false, dateNF: DATE })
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
