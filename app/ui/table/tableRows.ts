import { finderOf, searchable } from '../utilities/findText'

/** A column of a `DataTable`. Its cells can be drawn by the slot of its name; without one they show the text. */
export interface TableColumn<Row> {
  name: string
  /** Sorts the rows; a column without one can't. */
  title: string
  /** Said where the title is empty or only a sign. */
  label?: string
  /** What is shown, searched, filtered and exported. */
  text(row: Row): string
  /** For the order, where the text isn't in it. */
  order?(row: Row): string
  /** The moment that the text tells, as the server gives it: by it the rows are sorted, and spreadsheets reckon with it. */
  moment?(row: Row): string
  /** In pixels; what is left over is shared by the columns with `grows`. */
  width: number
  grows?: boolean
  /** The columns with the highest numbers fold first. */
  priority: number
  /** How people find rows by it: among its values, or by what they type. */
  filter?: 'choice' | 'text'
  /** Has only signs or buttons, in its middle: can't be searched. */
  isSign?: boolean
  /** What a folded cell says in place of its sign. */
  foldedText?(row: Row): string
}

export const labelOf = ({ title, label }: Pick<TableColumn<unknown>, 'title' | 'label'>) => label ?? title

export interface SortedBy {
  name: string
  descending?: boolean
}

/** What the user wants to see: for all columns, and by the name of a column. */
export interface TableSearch {
  text: string
  filters: Record<string, string>
}

/** A row with the texts of its cells, and in the form in which they are searched. */
interface Entry<Row> {
  row: Row
  texts: Record<string, string>
  found: Record<string, string>
  /** All that can be searched by words. */
  all: string
}

export function entriesOf<Row>(rows: readonly Row[], columns: readonly TableColumn<Row>[]): Entry<Row>[] {
  return rows.map((row) => {
    const texts = Object.fromEntries(columns.map(({ name, text }) => [name, text(row)]))
    const found = Object.fromEntries(columns.map(({ name }) => [name, searchable(texts[name])]))
    const all = columns.flatMap(({ name, isSign }) => (isSign ? [] : found[name]!))
    return { row, texts, found, all: all.join('\n') }
  })
}

/** Tells whether a row is wanted. All words must be found, in any column; a chosen value must be the very same. */
function matcher<Row>(columns: readonly TableColumn<Row>[], { text, filters }: TableSearch, except?: string) {
  const isFound = finderOf(text)
  const chosen = columns.filter(({ name, filter }) => filter === 'choice' && name !== except && filters[name])
  const typed = columns.flatMap(({ name, filter }) =>
    filter === 'text' && filters[name] ? [{ name, isIn: finderOf(filters[name]) }] : [],
  )
  return ({ texts, found, all }: Entry<Row>) =>
    chosen.every(({ name }) => texts[name] === filters[name]) &&
    typed.every(({ name, isIn }) => isIn(found[name]!)) &&
    isFound(all)
}

export const filterRows = <Row>(
  entries: readonly Entry<Row>[],
  columns: readonly TableColumn<Row>[],
  search: TableSearch,
) => entries.filter(matcher(columns, search))

const collator = new Intl.Collator(undefined, { numeric: true })

/**
 * The values that each column offers: those of the rows that the filters let through. While only one value is chosen, its
 * column still offers the others, so that people can change their mind.
 */
export function choicesOf<Row>(
  entries: readonly Entry<Row>[],
  columns: readonly TableColumn<Row>[],
  search: TableSearch,
) {
  const choosing = columns.filter(({ filter }) => filter === 'choice')
  const inUse = choosing.filter(({ name }) => search.filters[name])
  const only = inUse.length === 1 ? inUse[0]!.name : undefined
  return Object.fromEntries(
    choosing.map(({ name }) => {
      const left = entries.filter(matcher(columns, search, name === only ? name : undefined))
      const values = new Set(left.map(({ texts }) => texts[name]!))
      if (search.filters[name]) values.add(search.filters[name]) // its last row can have gone
      return [name, [...values].filter(Boolean).sort(collator.compare)]
    }),
  )
}

/** Sorts by the first of the columns, and rows that are equal there by the next. */
export function sortRows<Row>(
  entries: readonly Entry<Row>[],
  columns: readonly TableColumn<Row>[],
  by: readonly SortedBy[],
) {
  const steps = by.flatMap(({ name, descending }) => {
    const column = columns.find((each) => each.name === name)
    return column ? [{ name, order: column.order ?? column.moment, sign: descending ? -1 : 1 }] : []
  })
  const keyed = entries.map((entry) => ({
    entry,
    keys: steps.map(({ name, order }) => order?.(entry.row) ?? entry.texts[name]!),
  }))
  const compare = (index: number, a: string, b: string) =>
    steps[index]!.order ? Number(a > b) - Number(a < b) : collator.compare(a, b)
  return keyed
    .sort((a, b) => {
      for (const [index, { sign }] of steps.entries()) {
        const result = compare(index, a.keys[index]!, b.keys[index]!)
        if (result) return result * sign
      }
      return 0
    })
    .map(({ entry }) => entry)
}

/** The columns that fit into a width; the most important ones stay. */
export function fittingColumns<Row>(columns: readonly TableColumn<Row>[], width: number) {
  let left = width
  const kept = new Set<string>()
  for (const column of columns.toSorted((a, b) => a.priority - b.priority)) {
    left -= column.width
    if (left < 0 && kept.size) break
    kept.add(column.name)
  }
  return columns.filter(({ name }) => kept.has(name))
}

/** How many rows a page has at first, and what else people can choose; 0 shows all. */
export function pageLengths(screenHeight: number) {
  const first = screenHeight < 600 ? 4 : screenHeight < 900 ? 6 : 10
  return [...new Set([first, 10, 25, 50, 100, 0])]
}
