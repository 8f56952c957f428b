/*
 * Compares the text tables key by key, with English as the measure: another table may leave a text
 * out, but not add one or, apart from one exempted key, use other values in it. German itself has
 * to be complete.
 */
import { expect, test } from 'vitest'
import german from '../../../i18n/json/de.json'
import formalGerman from '../../../i18n/json/de_formally.json'
import ownGerman from '../../../i18n/json/de_tenant.json'
import english from '../../../i18n/json/en.json'
import ownEnglish from '../../../i18n/json/en_tenant.json'

type Table = Record<string, string>

/** Its languages name a value differently, on purpose. */
const DIFFERENT = 'common.label.visibility_not_restricted_enough'

/**
 * Repeats and order don't count: "{{ b }} {{a}} {{ b }}" gives a and b.
 */
const valuesIn = (text: string) =>
  [...new Set(Array.from(text.matchAll(/{{\s*(\w+)\s*}}/g), ([, name]) => name))].sort()

test.each<[string, Table]>([
  ['German', german],
  ['formal German', formalGerman],
  ['the own German wording', ownGerman],
  ['the own English wording', ownEnglish],
])('%s has no text that English lacks, and the same values in each', (_name, table) => {
  // For a key that English lacks this expects the value `text`, so the key shows up as a
  // difference even if its own text has no values.
  const expected = Object.keys(table).map((key) => [key, valuesIn((english as Table)[key] ?? 'missing {{ text }}')])
  const found = Object.entries(table).map(([key, text]) => [key, valuesIn(text)])
  const differs = (_: unknown, index: number) => JSON.stringify(found[index]) !== JSON.stringify(expected[index])
  // Comparing the leftovers with an empty list makes a failure name the keys and their values.
  expect(found.filter(differs).filter(([key]) => key !== DIFFERENT)).toEqual([])
})

test('German lacks no text', () => {
  expect(Object.keys(english).filter((key) => !(key in german))).toEqual([])
})

test.each([
  'addmembers.invitee_info.error.invitee_email_or_phone_number.invalid',
  'addmembers.invitee_info.error.invitee_phone_number.invalid',
  'editprofile.error.common.tel',
  'register.error.email_or_phone_number.invalid',
  'signin.error.email_or_phone_number.invalid',
] as const)('whoever reads %s learns what a number as it is dialled at home lacks', (key) => {
  expect([english[key], german[key]]).toEqual([expect.stringContaining('+49'), expect.stringContaining('+49')])
})
