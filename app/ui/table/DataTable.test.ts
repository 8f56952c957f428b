/*
 * Mounts the table with a few people and works it as a user would: filtering, sorting, paging and
 * scrolling to the end. The helper `open` returns readers for the drawn names and offered choices,
 * and a setter for the filters, which are addressed by the index of their column. A stubbed
 * observer lets a test decide when the end of the table comes into sight. The last test calls the
 * column fitting directly, without a table.
 */
import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { nextTick } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { Config } from '@/shell/config'
import DataTable from './DataTable.vue'
import { fittingColumns, type TableColumn } from './tableRows'

interface Person {
  id: string
  name: string
  city: string
  team: string
  sent: string
}
const person = (id: string, name: string, city: string, team: string, sent = '') => ({ id, name, city, team, sent })
/**
 * The brackets and the markup in the names must be searched and shown as plain text.
 */
const people = [
  person('1', 'Anna (Kai)', 'Bremen', 'A+', '2026-02-01T22:00'),
  person('2', 'Ben', 'Bremen', 'B', '2026-02-01T09:00'),
  person('3', 'Cem', 'Kiel', 'A+', '2026-02-01T10:00'),
  person('4', '<b>Dora</b>', 'Kiel', 'A', '2025-12-01T10:00'),
]
const columns: TableColumn<Person>[] = [
  { name: 'name', title: 'Name', text: ({ name }) => name, width: 200, priority: 1, filter: 'text' },
  { name: 'city', title: 'City', text: ({ city }) => city, width: 100, priority: 3, filter: 'choice' },
  { name: 'team', title: 'Team', text: ({ team }) => team, width: 100, priority: 4, filter: 'choice' },
  // Later hours come first in the alphabet: "10:00 PM" before "9:00 AM".
  {
    name: 'sent',
    title: 'Sent',
    // Cuts '2026-02-01T22:00' down to '22:00', which no longer tells the day.
    text: ({ sent }) => sent.slice(11),
    // Cem and Dora both show '10:00'; only the full moment puts Dora's December behind February.
    order: ({ sent }) => sent,
    width: 90,
    priority: 2,
  },
]

/** Tells the table that its end is in sight. */
let reachEnd: () => void
vi.stubGlobal(
  'IntersectionObserver',
  class {
    /**
     * Keeps the callback of the observer created last, so `reachEnd` speaks to that one.
     */
    constructor(callback: (entries: { isIntersecting: boolean }[]) => void) {
      reachEnd = () => callback([{ isIntersecting: true }])
    }
    observe() {}
    disconnect() {}
  },
)
// A height of 800 lies between 600 and 900, which gives pages of six rows.
beforeEach(() => void (Config.ScreenDimensions = { height: 800 } as typeof Config.ScreenDimensions))

function open(rows = people) {
  const sortedBy = [{ name: 'sent', descending: true }]
  const props = { id: 'people', label: 'People', rows, columns, sortedBy }
  const table = mount(DataTable<Person>, { props, global: { plugins: [Quasar] } })
  return {
    table,
    names: () => table.findAll('tbody tr td:first-child').map((cell) => cell.text()),
    // The first option is left out: it stands for no choice, not for a value.
    choices: (column: number) =>
      table
        .findAll(`#people_${column} option`)
        .slice(1)
        .map((option) => option.text()),
    async set(column: number, value: string) {
      const filter = table.get(`#people_${column} :is(select, input)`)
      // The composition is never ended, so a filter that waited for its end would miss the text.
      await filter.trigger('compositionstart') // as on phones, whose keyboards compose all words
      await filter.setValue(value)
    },
  }
}

test('filters narrow each other, and the only one in use still offers the other values', async () => {
  const { table, names, choices, set } = open()
  expect(names()).toEqual(['Anna (Kai)', 'Cem', 'Ben', '<b>Dora</b>'])
  await set(2, 'A+')
  expect(names()).toEqual(['Anna (Kai)', 'Cem'])
  // With team as the only filter in use, its own list ignores it, while the cities come from the
  // rows of team A+.
  expect([choices(1), choices(2)]).toEqual([
    ['Bremen', 'Kiel'],
    ['A', 'A+', 'B'],
  ])
  await set(1, 'Kiel')
  // With two filters in use, both lists shrink to what the remaining row has.
  expect([names(), choices(1), choices(2)]).toEqual([['Cem'], ['Kiel'], ['A+']])
  await set(1, '')
  await set(2, '')
  // Words match in any order and in part, and the bracket is no pattern sign.
  await set(0, 'kai) ann')
  expect(names()).toEqual(['Anna (Kai)'])
  await set(0, 'nobody')
  expect(table.text()).toContain('table.label.zero-records')
})

test('new rows leave page, order and filters as they are', async () => {
  const many = Array.from({ length: 40 }, (_row, number) =>
    person(String(number), `P${number}`, number % 2 ? 'Kiel' : 'Bremen', ''),
  )
  // The odd numbers live in Kiel, so that filter leaves 20 of the 40 rows.
  const { table, names, set } = open(many)
  expect(names()).toHaveLength(6)
  await set(1, 'Kiel')
  await table.get('thead th button').trigger('click')
  const next = table.get('[aria-label="table.label.aria.paginate.next"]')
  await next.trigger('click')
  await next.trigger('click')
  // The third page of six begins at index 12 of the odd numbers: 2 × 12 + 1 = 25.
  const third = ['P25', 'P27', 'P29', 'P31', 'P33', 'P35']
  expect(names()).toEqual(third)
  await table.setProps({ rows: [...many] })
  expect(names()).toEqual(third)
  // Five of these ten rows are in Kiel, which is one page, so the table falls back to it.
  await table.setProps({ rows: many.slice(0, 10) }) // the page is gone
  await nextTick()
  expect(names()).toEqual(['P1', 'P3', 'P5', 'P7', 'P9'])
})

test('of all rows those are drawn that people come to', async () => {
  const { table, names, set } = open(Array.from({ length: 250 }, (_row, number) => person(String(number), 'P', '', '')))
  // 0 means all rows on one page; they are still drawn 100 at a time.
  await table.get('.zv-table__tools select').setValue('0')
  expect(names()).toHaveLength(100)
  reachEnd()
  await nextTick()
  expect(names()).toHaveLength(200)
  // All 250 rows match, yet a new search starts drawing from the first hundred again.
  await set(0, 'p')
  expect(names()).toHaveLength(100)
})

test('what matters least folds first', () => {
  // All four need 490. At 400, name and sent leave 110, city fits and team doesn't. At 100 even
  // the name is too wide, but one column is kept.
  const kept = (width: number) => fittingColumns(columns, width).map(({ name }) => name)
  expect([kept(490), kept(400), kept(300), kept(100)]).toEqual([
    ['name', 'city', 'team', 'sent'],
    ['name', 'city', 'sent'],
    ['name', 'sent'],
    ['name'],
  ])
})
