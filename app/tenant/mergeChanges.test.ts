import { expect, it } from 'vitest'
import { mergeChanges } from './mergeChanges'

it('keeps what two administrators have changed in one record at the same time', () => {
  const option = (id: string, name = id) => ({ id, name })
  const before = { title: 'Site', isOn: true, options: ['a', 'b', 'c'].map((id) => option(id)) }
  const edited = { title: 'Place', isOn: true, options: [option('c'), option('a', 'A'), option('new')] }
  const newest = { title: 'Site', isOn: false, options: [option('a'), option('b'), option('c', 'C'), option('d')] }
  expect(mergeChanges({ before, edited, newest }, 'options', ({ id }) => id)).toEqual({
    title: 'Place',
    isOn: false,
    options: [option('c', 'C'), option('a', 'A'), option('new'), option('d')],
  })
})
