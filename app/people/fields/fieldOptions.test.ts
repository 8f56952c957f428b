/*
 * Tests the list of options apart from any dialog, and then together with the controller that
 * edits it. The first tests change plain lists and rules in place. The last one opens the editor,
 * ends its page and opens it again, to see that what was entered is kept and merged with what
 * others have saved.
 */
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { defineComponent } from 'vue'
import { writtenWords } from '@/shell/session/writtenWords'
import type { MultiSelectAttribute, UserProfileCustomField } from '@/tenant/TenantProperties'
import * as fieldOptions from './fieldOptions'
import { dropDeleted } from './fieldOptions'
import { useEditFieldController } from './EditFieldController'

const option = (id: string, position = 0) =>
  ({ multiSelectAttributeId: id, names: { en: id }, position }) as unknown as MultiSelectAttribute

it('puts a new option last whatever gaps there are, and finds it again before it was saved', () => {
  const options = [option('a', 1), option('b', 4)]
  // The highest position counts and not the length: after 1 and 4 comes 5, not 3.
  fieldOptions.add(options, option('c'))
  expect(options.map(({ position }) => position)).toEqual([1, 4, 5])

  const added = options[2]!
  // Found by its temporary id, which the spread carries over to the replacement.
  fieldOptions.replace(options, added, { ...added, names: { en: 'new' } })
  // With nothing to put in its place, the option is taken out.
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
  // custom1 stays although its field is off, and custom2 loses one id. custom3 has a field, but
  // none of the chosen options, and custom4 has no field, so both keys go.
  expect(rule).toEqual({ custom1: ['a'], custom2: ['b'] })
})

const newOption = (en: string) => ({ names: { en } }) as unknown as MultiSelectAttribute

/** The editor as the dialog has it, until the page ends. */
function open(field?: UserProfileCustomField) {
  let editor!: ReturnType<typeof useEditFieldController>
  const setup = () => {
    editor = useEditFieldController(field, () => undefined)
    return () => undefined
  }
  const page = mount(defineComponent({ setup }))
  return { copy: editor.copy, end: () => page.unmount() }
}

it('the options of a field outlive a page that ends, a new one as one that others change meanwhile', async () => {
  writtenWords.belongTo('u1')
  const created = open()
  created.copy.names.en = 'Licences'
  created.copy.type = 'multi-select'
  // Lets the watcher of the type run first: it empties the options and would take the crane with
  // it.
  await Promise.resolve()
  fieldOptions.add(created.copy.multiSelectAttributes, newOption('Crane'))
  // The change has to be noticed before the page ends, or it wouldn't be kept.
  await Promise.resolve()
  created.end()
  expect(open().copy).toMatchObject({ type: 'multi-select', multiSelectAttributes: [{ names: { en: 'Crane' } }] })

  const [truck, crane] = [option('Truck', 1), option('Crane', 2)]
  const fieldWith = (...multiSelectAttributes: MultiSelectAttribute[]) =>
    ({ customFieldId: 1, names: {}, type: 'multi-select', multiSelectAttributes }) as unknown as UserProfileCustomField
  const changed = open(fieldWith(truck))
  fieldOptions.add(changed.copy.multiSelectAttributes, newOption('Bus'))
  await Promise.resolve()
  changed.end()
  // Neither field has createdAt, so both open the same draft. Bus comes from the draft and Crane
  // from the newer field, and neither may push out the other.
  const { copy } = open(fieldWith(truck, crane))
  expect(copy.multiSelectAttributes.map(({ names }) => names.en)).toEqual(['Truck', 'Bus', 'Crane'])
})
