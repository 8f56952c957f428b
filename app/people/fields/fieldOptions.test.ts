import { expect, it } from 'vitest'
import type { MultiSelectAttribute, UserProfileCustomField } from '@/tenant/TenantProperties'
import { dropDeleted, fieldOptions } from './fieldOptions'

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

it('keeps of a rule the options that still exist, also those of a field that is switched off', () => {
  const fields = [
    { customFieldId: 1, enabled: false, multiSelectAttributes: [option('a')] },
    { customFieldId: 2, enabled: true, multiSelectAttributes: [option('b')] },
    { customFieldId: 3, enabled: true, multiSelectAttributes: [option('new in this slot')] },
  ] as UserProfileCustomField[]
  const rule = { custom1: ['a'], custom2: ['b', 'deleted'], custom3: ['of the old field'], custom4: ['c'] }
  dropDeleted(rule, fields, (id) => `custom${id}`)
  expect(rule).toEqual({ custom1: ['a'], custom2: ['b'] })
})
