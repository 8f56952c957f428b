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

  const rows: string[][] = []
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
  /** The rows that end with a separator which the titles don't have. Some programs write all rows so. */
  const wide: number[] = []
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
      if (row.length > columns) wide.push(start)
      rows.push(row)
    }
    row = []
    hasMark = false
    start = pattern.lastIndex
  }
  if (wide.length && wide.length < rows.length - 1) refuse(wide[0]!, 'cells')
  return rows
}
