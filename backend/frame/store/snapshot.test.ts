// @vitest-environment node
import { expect, test } from 'vitest'
import { isAsIn, snapshotOf } from './snapshot'

/**
 * Takes a snapshot of a record, changes the record in place and expects the comparison to notice.
 * Each case changes a value of its own, so none disturbs another.
 */
const list = ['a']
const fields: Record<string, number> = { a: 1, b: 2 }
const [map, set] = [new Map([['a', { b: 1 }]]), new Set(['a', 'b'])]

test.each<[what: string, record: object, change: () => unknown]>([
  ['a part of what lies in a Map', { lists: [map] }, () => (map.get('a')!.b = 2)],
  ['the order of a Set', { set }, () => set.delete('a') && set.add('a')],
  ['the order of fields', { fields }, () => delete fields.a && (fields.a = 1)],
  ['only how long a list is', { list }, () => (list.length = 2)],
])('a record is no longer as it was when this has changed: %s', (_, record, change) => {
  // For the list only the length tells: its new second place reads as `undefined`.
  const before = snapshotOf(record)
  expect(isAsIn(before, record)).toBe(true)
  change()
  expect(isAsIn(before, record)).toBe(false)
})
