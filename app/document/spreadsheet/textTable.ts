import { LINE_END, refuseLineAt, type LineFault } from './sheet'

/** The first row, whose quotations can hold line ends. */
const TITLES = /^(?:"[^"]*"|[^"\r\n])*/

/** The sign between the titles: the cells below can hold more of another one, as "Albrecht, Konstantin" does. */
function separatorOf(text: string) {
  const titles = TITLES.exec(text.trimStart())![0].replaceAll(/"[^"]*"/g, '')
  const count = (separator: string) => titles.split(separator).length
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

interface Row {
  /** Where it begins in the text. */
  start: number
  cells: string[]
}

const isFilled = ({ cells }: Row) => cells.some(Boolean)

const kindOf = (cell: string) => (cell.includes('@') ? 'address' : /^[\d\s+()/.,-]+$/.test(cell) ? 'number' : 'text')

/** Finds a row with a value that only the next column of whole rows has: an address where all others have a name. */
function findMoved(rows: Row[], whole: Row[]) {
  const kinds = new Set(whole.flatMap(({ cells }) => cells.map((cell, column) => `${column} ${cell && kindOf(cell)}`)))
  const isMoved = (cell: string, column: number) =>
    cell && !kinds.has(`${column} ${kindOf(cell)}`) && kinds.has(`${column + 1} ${kindOf(cell)}`)
  return rows.find(({ cells }) => cells.some(isMoved))
}

/** Excel writes so many rows at a time, without the columns at the end in which none of them holds anything. */
const BLOCK = 16

/**
 * Finds a row that has lost a separator, or has one too many: its values would come to other fields. All rows may have one more
 * than the titles, and some programs leave out the empty cells at the end, in every row then and not only here and there.
 */
function findOdd(rows: Row[]) {
  const columns = rows[0]!.cells.length
  const filled = rows.slice(1).filter(isFilled)
  const usual = filled.map(({ cells }) => cells.length).toSorted((a, b) => a - b)[Math.floor(filled.length / 2)]!
  const wide = filled.filter(({ cells }) => cells.length > columns)
  if (wide[0] && wide.length <= filled.length / 2) return wide[0]
  const widestNear = (index: number) => {
    const first = index - (index % BLOCK)
    return Math.max(...rows.slice(first, first + BLOCK).map(({ cells }) => cells.length))
  }
  const cut = filled.filter(({ cells }) => cells.length < columns)
  if (cut.length > Math.max(2, filled.length / 50) && filled.every(({ cells }) => cells.at(-1)))
    return findMoved(
      cut,
      filled.filter(({ cells }) => cells.length === columns),
    )
  return rows.find((row, index) => index && isFilled(row) && row.cells.length < Math.min(usual, widestNear(index)))
}

/**
 * The rows of a text table that aren't blank. Nothing is guessed where a stray quotation mark or separator could bring
 * values to other people or fields: the table is refused, and the line named.
 */
export function readTextTable(file: string) {
  const [directive, given] = /^sep=([;,\t|])(?:\r\n|[\r\n])/.exec(file) ?? ['']
  const text = file.slice(directive.length)
  const separator = given ?? separatorOf(text)
  const pattern = cellPattern(separator)
  const refuse = (place: number, fault: LineFault) => refuseLineAt(file, directive.length + place, fault)

  const rows: Row[] = []
  let columns = 0
  /** Whether a quotation has joined rows: each of its lines ends one, or is whole, or begins the one that goes on here. */
  function hasJoinedRows(cell: string, column: number) {
    const counts = cell.split(LINE_END).map((line) => line.split(separator).length - 1)
    const last = counts.length - 1
    const isRow = (count: number, line: number) =>
      count >= (line === last ? column : columns - 1) - (line === 0 ? column : 0)
    return columns > 1 && last > 0 && counts.every(isRow)
  }

  let row: string[] = []
  let hasMark = false
  for (let start = 0, place = 0; place < text.length || row.length; place = pattern.lastIndex) {
    const [, quotation, plain = '', end] = pattern.exec(text) ?? refuse(place, 'quotation')
    row.push((quotation?.replaceAll('""', '"').replace(/\r\n?/g, '\n') ?? plain).trim())
    hasMark ||= plain.includes('"')
    if (end === separator) continue
    if (row.some(Boolean)) {
      // A closing mark without an opening one looks like that of an inch, but has cut its row.
      if (row.some(hasJoinedRows) || (hasMark && row.length < columns)) refuse(start, 'quotation')
      columns ||= row.length
      if (row.slice(columns).some(Boolean)) refuse(start, 'cells')
    }
    if (columns) rows.push({ start, cells: row })
    row = []
    hasMark = false
    start = pattern.lastIndex
  }
  const odd = rows.length > 1 && findOdd(rows)
  if (odd) refuse(odd.start, 'cells')
  return rows.filter(isFilled).map(({ cells }) => cells)
}
