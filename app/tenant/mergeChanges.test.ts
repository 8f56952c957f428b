/*
 * Runs one three-way merge in which each field covers another rule, from single texts to whole
 * dates and reordered lists.
 */
import { expect, it } from 'vitest'
import { mergeRecords } from './mergeChanges'

it('keeps what two administrators have changed in one record at the same time', () => {
  const option = (id: string, position: number, name = id) => ({ id, position, name })
  const before = {
    title: { de: 'Ort', en: 'Site' },
    isOn: true,
    rule: { site: ['b'] },
    owners: ['u1', 'u2', 'u3'],
    date: { year: 2027, month: 6, day: 31 },
    options: [option('a', 1), option('b', 2), option('c', 3)],
  }
  const edited = {
    title: { de: 'Standort', en: 'Site' },
    isOn: true,
    rule: undefined,
    owners: ['u2', 'u3', 'u4'],
    date: { year: 2027, month: 6, day: 30 },
    options: [option('c', 1), option('a', 2, 'A'), option('new', 3)],
  }
  const newest = {
    title: { de: 'Ort', en: 'Place' },
    isOn: false,
    rule: { site: ['b', 'c'] },
    owners: ['u1', 'u2', 'u5'],
    date: { year: 2027, month: 7, day: 2 },
    options: [option('a', 1), option('b', 2), option('c', 3, 'C'), option('d', 4)],
  }
  // The date is the edited one as a whole, since mixing would give 30 July, which nobody chose. In
  // `options`, `b` goes because the edit dropped it, `d` stays as newly stored, and `c` takes its
  // position 1 from the edit and its name `C` from the newest record.
  expect(mergeRecords<Partial<typeof before>>(before, edited, newest)).toEqual({
    title: { de: 'Standort', en: 'Place' },
    isOn: false,
    rule: undefined,
    owners: ['u2', 'u4', 'u5'],
    date: edited.date,
    options: [option('c', 1, 'C'), option('a', 2, 'A'), option('new', 3), option('d', 4)],
  })
})
