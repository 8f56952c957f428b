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
  const kinds = rows[0]!.cells.map(() => new Set<string>())
  for (const { cells } of whole)
    cells.forEach((cell, column) => cell && (kinds[column] ??= new Set()).add(kindOf(cell)))
  const isMoved = (cell: string, column: number) =>
    cell && kinds[column]?.size && !kinds[column].has(kindOf(cell)) && kinds[column + 1]?.has(kindOf(cell))
  return rows.find(({ cells }) => cells.some(isMoved))
}

/** Whether a short row has lost no separator: it has a value for each title, or its last one can't be of the last column. */
function isWhole({ cells }: Row, titles: Row, others: Row[]) {
  const last = titles.cells.findLastIndex(Boolean)
  const end = cells.at(-1)
  if (cells[last]) return true
  const kinds = new Set(others.flatMap((row) => (row.cells[last] ? kindOf(row.cells[last]) : [])))
  if (!end || !kinds.size || kinds.has('text')) return false
  return !(kinds.has('address') && end.includes('@')) && !(kinds.has('number') && /\d\W*$/.test(end))
}

/**
 * Finds a row that has lost a separator, or has one too many: its values would come to other fields. All rows may have one more
 * than the titles. Programs leave out the empty cells at the end in every row, or in many on end, and not only here and there.
 */
function findOdd(titles: Row, others: Row[]) {
  const columns = titles.cells.length
  const rows = others.filter(isFilled)
  const wide = rows.filter(({ cells }) => cells.length > columns)
  if (wide[0] && wide.length <= rows.length / 2) return wide[0]

  const cut = rows.filter(({ cells }) => cells.length < columns)
  if (cut.length > Math.max(2, rows.length / 50) && rows.every(({ cells }) => cells.at(-1)))
    return findMoved(
      cut,
      rows.filter(({ cells }) => cells.length === columns),
    )
  const widthAt = (index: number) => rows[index]?.cells.length ?? (index < 0 ? (wide[0] ?? titles).cells.length : 0)
  const isAlone = (index: number) => widthAt(index) < Math.min(widthAt(index - 1), widthAt(index + 1))
  return rows.find((row, index) => isAlone(index) && !isWhole(row, titles, rows))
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
  const [titles, ...others] = rows
  const odd = titles && findOdd(titles, others)
  if (odd) refuse(odd.start, 'cells')
  return rows.filter(isFilled).map(({ cells }) => cells)
}
