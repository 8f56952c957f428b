/*
 * Checks which languages oldLanguages names when the texts of a campaign differ from those of its
 * template, with title and description compared apart.
 */
import { expect, test } from 'vitest'
import { oldLanguages } from './oldLanguages'

const template = {
  title: { de: 'Regeln', en: 'Rules' },
  description: { de: '<p>Lies das</p>', en: '<p>Read this</p>' },
}

// A field yields old languages only once it was rewritten in some language: a new German
// description leaves the English one old, new ones in both leave none. An emptied text differs
// too, and fr has no template text to be compared with.
test.each([
  ['as it was', {}, {}, []],
  ['with a new text in one', {}, { de: '<p>Neu</p>' }, ['en']],
  ['with a new name in one and a new text in the other', { de: 'Neu' }, { en: '<p>New</p>' }, ['de', 'en']],
  ['with a new text in both under the same names', {}, { de: '<p>Neu</p>', en: '<p>New</p>' }, []],
  ['with a new text in one and none in the other', {}, { de: '<p>Neu</p>', en: '' }, []],
  ['in one more language', { fr: 'Règles' }, { fr: '<p>À lire</p>' }, []],
])('a campaign %s keeps the old text somewhere or not', (_, title, description, expected) => {
  const form = { title: { ...template.title, ...title }, description: { ...template.description, ...description } }
  expect(oldLanguages(form, template)).toEqual(expected)
})

test('a language that was taken out is not asked about', () => {
  expect(oldLanguages({ title: { de: 'Neu' }, description: { de: '<p>Neu</p>' } }, template)).toEqual([])
})
