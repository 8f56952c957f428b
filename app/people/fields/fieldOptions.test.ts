import { expect, it } from 'vitest'
import type { MultiSelectAttribute } from '@/tenant/TenantProperties'
import { fieldOptions } from './fieldOptions'

const option = (id: string, position = 0) =>
  ({ multiSelectAttributeId: id, names: { en: id }, position }) as unknown as MultiSelectAttribute

it('puts a new option last whatever gaps there are, and finds it again before it was saved', () => {
  const options = [option('a', 1), option('b', 4)]
  fieldOptions.add(options, option('c'))
  expect(options.map(({ position }) => position)).toEqual([1, 4, 5])

  const added = options[2]!
  fieldOptions.replace(options, added, { ...added, names: { en: 'new' } })
  fieldOptions.replace(options, options[0]!)
  expect(options.map(({ names }) => names.en)).toEqual(['b', 'new'])
})
