/*
 * Checks which control names `missingAnswers` gives for a form in the state INIT, and how
 * `chooseColumn` and `tick` store answers. Small builders cast partial records to whole types, so
 * a case states only the fields that it is about. The answers are written into the same item that
 * is then checked.
 */
import { expect, test } from 'vitest'
import type { FormInstance, FormItem } from '../data/Form'
import { chooseColumn, tick } from '../question/answering'
import { missingAnswers } from './questionRules'

const options = (...ids: string[]) => ids.map((id, index) => ({ id, index, title: {} }))
/**
 * Required, readable and writable in INIT unless a case says otherwise: `item` is spread last, so
 * its `writable: ['L1']` replaces the default and the question isn't asked yet.
 */
const question = (item: Partial<FormItem>) =>
  ({ id: 'q', required: true, readable: ['INIT'], writable: ['INIT'], ...item }) as FormItem
const missing = (item: Partial<FormItem>, form: Partial<FormInstance> = {}) => {
  const record = { flowState: 'INIT', config: {}, items: [question(item)], ...form } as FormInstance
  // As a list, the names are compared in their order too.
  return [...missingAnswers(record, '')]
}

test.each<[string, Partial<FormItem>, string[]]>([
  ['no text', { type: 'TEXT', value: '' }, ['inputFormField_q']],
  ['only blanks', { type: 'PARAGRAPH_TEXT', value: ' \n ' }, ['inputFormField_q']],
  ['0 on a scale', { type: 'SCALE', value: 0 }, []],
  ['half past midnight', { type: 'TIME', hour: 0, minute: 30 }, []],
  ['"other" without a text', { type: 'MULTIPLE_CHOICE', value: null, otherValue: '' }, []],
  ['only empty places', { type: 'CHECKBOXES', values: [null, null] }, ['inputFormField_q']],
  ['a file', { type: 'UPLOAD_IMAGE', values: ['g1'] }, []],
  ['a question for later', { type: 'TEXT', writable: ['L1'] }, []],
  ['one nobody sees', { type: 'TEXT', readable: ['L1'] }, []],
])('%s: what is missing', (_case, item, names) => expect(missing(item)).toEqual(names))

test('a grid names each row without an answer, and a campaign its name', () => {
  const item = question({ type: 'GRID', rows: options('r0', 'r1', 'r2'), columns: options('c0', 'c1') })
  // Two places for three rows, the second naming a row that the question doesn't have. Choosing c1
  // for r1 must leave one place per row.
  item.values = [null, { rowId: 'gone', columnId: 'c0' }]
  chooseColumn(item, item.rows![1]!, item.columns![1])
  expect(item.valuesAsString).toEqual([null, '{"rowId":"r1","columnId":"c1"}', null])
  const config = { multiple: true } as FormInstance['config']
  // The row at index 1 has its answer, so 0 and 2 remain. `multiple` in INIT makes the form a
  // composed one, whose title comes first.
  expect(missing(item, { config })).toEqual(['inputFormFieldTitle', 'inputFormField_q_0', 'inputFormField_q_2'])
})

test('ticked choices have their places', () => {
  const item = question({ type: 'CHECKBOXES', choices: options('a', 'b', 'c', 'd') })
  for (const at of [1, 3]) tick(item, item.choices![at]!, true)
  expect(item.values).toEqual([null, 'b', null, 'd'])
  // Unticking leaves null at index 1 instead of closing the gap, so 'd' stays at index 3.
  tick(item, item.choices![1]!, false)
  expect(item.values).toEqual([null, null, null, 'd'])
})
