import { asWritten } from './formulas'
import { LINE_END, refuseLineAt, type Line, type LineFault } from './sheet'

/** The first row, whose quotations can hold line ends. */
const TITLES = /^(?:"[^"]*"|[^"\r\n])*/

/** The signs that separate cells, or look like it. One before a blank belongs to a text, as in "Address (street, town)". */
const separatorsIn = (text: string): string[] => text.match(/[;,\t|](?! )/g) ?? []

/** The sign between the titles: the cells below can hold more of another one, as "Albrecht, Konstantin" does. */
function separatorOf(text: string) {
  const titles = TITLES.exec(text.trimStart())![0].replaceAll(/"[^"]*"/g, '')
  const separators = separatorsIn(titles)
  const signs = separators.length ? separators : [...titles]
  const count = (separator: string) => signs.filter((sign) => sign === separator).length
  return [';', ',', '\t', '|'].toSorted((a, b) => count(b) - count(a))[0]!
}

/**
 * Finds the next cell: a quotation, or text that holds quotation marks as any other sign, as `Pipe 5"` does. At its
 * beginning only a closed one can be text, `"Old Mill" Hotel`, and no further one may stand in the line.
 */
function cellPattern(separator: string) {
  const quotation = ` *"([^"]*(?:""[^"]*)*)" *`
  const quotedWord = `[^"${separator}\\r\\n]*"[^"\\r\\n]+(?:[\\r\\n]|$)`
  const plain = `(?! *"(?!${quotedWord}))([^${separator}\\r\\n]*)`
  return new RegExp(`(?:${quotation}(?=[${separator}\\r\\n]|$)|${plain})([${separator}]|\\r\\n|[\\r\\n]|$)`, 'y')
}

interface Row extends Line {
  /** Where it begins in the text. */
  start: number
  /** Excel gives 16 rows at a time, with the titles, as many cells as one of them needs. */
  block: number
}

const kindOf = (cell: string) => (cell.includes('@') ? 'address' : /^[\d\s+()/.,-]+$/.test(cell) ? 'number' : 'text')

/** What whole rows have in a column. */
const kindsIn = (rows: Row[], column: number) =>
  new Set(rows.flatMap(({ cells }) => (cells[column] ? kindOf(cells[column]) : [])))

/** Whether a row has a value that only the next column of whole rows has: an address where all others have a name. */
const isMoved = ({ cells }: Row, kinds: Set<string>[]) =>
  cells.some(
    (cell, column) =>
      cell && kinds[column]?.size && !kinds[column].has(kindOf(cell)) && kinds[column + 1]?.has(kindOf(cell)),
  )

/**
 * Whether a short row has lost no separator: it has a value for each title, or only such as whole rows have there, and
 * lacks more than one, or ends with one that can't be, or hold, one of the last column.
 */
function isWhole(row: Row, titles: Row, whole: Row[], kinds: Set<string>[]) {
  const { cells } = row
  const last = titles.cells.findLastIndex(Boolean)
  const end = cells.at(-1)
  if (cells[last]) return true
  if (!end || isMoved(row, kinds)) return false
  if (cells.length < last) return true
  const ends = kinds[last]!
  return ends.size > 0 && !ends.has(kindOf(end)) && !(ends.has('number') && /\d\W*$/.test(end))
}

/**
 * Finds a row that has lost a separator, or has one too many: its values would come to other fields. All rows may have one more
 * than the titles. Programs leave out the empty cells at the end in every row, or in many on end, and not only here and there.
 */
function findOdd(titles: Row, rows: Row[]) {
  const columns = titles.cells.length
  const wide = rows.filter(({ cells }) => cells.length > columns)
  const isOfExcel = rows.every(({ block, cells }, index) => {
    const next = rows[index + 1]
    return next?.block !== block || next.cells.length === cells.length
  })
  // A single row with one more can be the last of the file, and have it inside a value.
  if (isOfExcel && wide.length !== 1) return undefined
  if (wide[0] && wide.length <= rows.length / 2) return wide[0]

  const cut = rows.filter(({ cells }) => cells.length < columns)
  const whole = rows.filter(({ cells }) => cells.length >= columns)
  const kinds = titles.cells.map((_, column) => kindsIn(whole, column))
  if (cut.length > Math.max(2, rows.length / 50) && rows.every(({ cells }) => cells.at(-1)))
    return cut.find((row) => isMoved(row, kinds))
  const widthAt = (index: number) => (rows[index] ?? wide[0] ?? titles).cells.length
  const isAlone = (index: number) => widthAt(index) < Math.min(widthAt(index - 1), widthAt(index + 1))
  return rows.find((row, index) => isAlone(index) && !isWhole(row, titles, whole, kinds))
}

/** A row that Excel has taken for one cell, since its country has another separator. */
const ROW_IN_CELL = /^"(?=.*(?:,""|"",))([^"\r\n]*(?:""[^"\r\n]*)*)"$/gm

/**
 * The rows of a text table that aren't blank. Nothing is guessed where a stray quotation mark or separator could bring
 * values to other people or fields: the table is refused, and the line named.
 */
export function readTextTable(saved: string): Line[] {
  const file = saved.replaceAll(ROW_IN_CELL, (_, row: string) => row.replaceAll('""', '"'))
  // Excel names the separator in a line of its own, and PowerShell what the rows are.
  const [directive, given] = /^(?:sep=([;,\t|])|"?#TYPE .*)(?:\r\n|[\r\n])/.exec(file) ?? ['']
  const text = file.slice(directive.length)
  const separator = given ?? separatorOf(text)
  const pattern = cellPattern(separator)
  const refuse = (place: number, fault: LineFault) => refuseLineAt(file, directive.length + place, fault)

  const rows: Row[] = []
  let columns = 0
  /** Whether a quotation has joined rows: each of its lines ends one, or is whole, or begins the one that goes on here. */
  function hasJoinedRows(cell: string, column: number) {
    const counts = cell.split(LINE_END).map((line) => separatorsIn(line).filter((sign) => sign === separator).length)
    const last = counts.length - 1
    const isRow = (count: number, line: number) =>
      count >= (line === last ? column : columns - 1) - (line === 0 ? column : 0)
    return columns > 1 && last > 0 && counts.every(isRow)
  }

  let count = 0
  let row: string[] = []
  let hasMark = false
  for (let start = 0, place = 0; place < text.length || row.length; place = pattern.lastIndex) {
    const [, quotation, plain = '', end] = pattern.exec(text) ?? refuse(place, 'quotation')
    row.push(asWritten((quotation?.replaceAll('""', '"').replace(/\r\n?/g, '\n') ?? plain).trim()))
    if (plain.split('"').length % 2 === 0) {
      // That of an inch follows a number. One that has lost its opening one can do so too, but has cut this row or the last.
      const endsLast = row.length === 1 && (rows.at(-1)?.cells.length ?? 0) < columns
      if (endsLast || /^[^„]*\p{L}" *$/u.test(plain)) refuse(start, 'quotation')
      hasMark = true
    }
    if (end === separator) continue
    if (row.some(Boolean)) {
      if (row.some(hasJoinedRows) || (hasMark && row.length < columns)) refuse(start, 'quotation')
      columns ||= row.length
      if (row.slice(columns).some(Boolean)) refuse(start, 'cells')
      rows.push({ start, block: count >> 4, line: count + 1, cells: row })
    }
    count++
    row = []
    hasMark = false
    start = pattern.lastIndex
  }
  const [titles, ...others] = rows
  const odd = titles && findOdd(titles, others)
  if (odd) refuse(odd.start, 'cells')
  return rows
}
