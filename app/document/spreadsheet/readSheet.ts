import { read, utils } from '@e965/xlsx'
import { EMPTY, type SheetReadResult } from './sheet'

const DATE = 'yyyy-mm-dd;@'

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
