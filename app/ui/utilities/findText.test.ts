/*
 * Pins down which typed words find which texts. `finderOf` and `nameFinderOf` turn the typed words
 * into a test for text that `searchable` and `searchableNames` have prepared, while `findByName`
 * filters a list and orders it in one go.
 */
import { expect, test } from 'vitest'
import { findByName, finderOf, nameFinderOf, searchable, searchableNames } from './findText'

// Words may stand in any order unless a quotation mark opens the search, even one that is never
// closed. "ü" is found by "ue" and by "u".
test.each([
  ['strasse', 'Hafenstraße 5'],
  ['straße', 'HAFENSTRASSE 5'],
  ['Mueller', 'Fa. Müller'],
  ['müller', 'Fa. Mueller'],
  ['muller', 'Fa. Müller'],
  ['Bauelement', 'Bauelemente'],
  ['lieferschein müller', 'Müller: Lieferscheine, bitte'],
  ['Müller,  Lieferschein ', 'der Lieferschein von Müller'],
  ['Müller & Söhne', 'Müller und Soehne'],
  ['"lieferschein müller"', 'Lieferschein  Müller'],
  ['„lieferschein mü', 'Lieferschein Müller'],
  ['01712345', '0171 23\u00a045'],
  ['0171 2345', '01712345'],
  ['email signatur', 'E-Mail-Signatur.pdf'],
  ['E-Mail', 'Email'],
  ['E-', 'E-Mail'],
  ['mrna17', 'mRNA-17'],
  ['-17', 'mRNA-17'],
  ['2027-01', 'Plan 2027-01-11'],
  ['plan.pdf', 'Plan.pdf'],
  ['１２', 'Room 12'],
  ['カイギ', 'ｶｲｷﾞ'],
  ['2027', 'تقرير ٢٠٢٧'],
  ["Мар'яна Галаган", 'Ґалаґан, Марʼяна'],
  ["o'brien", 'O´Brien'],
  ['فاطمه', 'فاطمة'],
  ['&', 'Tee & Kuchen'],
  ['', 'anything'],
])('"%s" finds "%s"', (typed, text) => expect(finderOf(typed)(searchable('other', text))).toBe(true))

// A quoted phrase must lie within one text: "tee kuchen" doesn't match "Tee" followed by a
// separate "Kuchen". A hyphen between digits separates, so 12 misses "1-2".
test.each([
  ['"müller lieferschein"', 'Lieferschein Müller'],
  ['lieferschein müller', 'Lieferschein Meier'],
  ['"tee kuchen"', 'Tee'],
  ['12', 'Seite 1-2'],
  ['&', 'Tee und Kuchen'],
])('%s doesn’t find "%s"', (typed, text) => expect(finderOf(typed)(searchable(text, 'Kuchen'))).toBe(false))

// Each typed word must begin a part of the name: "be" finds Berg, "erg" doesn't, and "smith"
// spoils "anna smith".
test.each([
  ['Berg, Anna', true],
  ['be', true],
  ['muel an', true],
  ['Mül-Be', true],
  ['erg', false],
  ['anna smith', false],
])('"%s" finds Anna Müller-Berg: %s', (typed, isFound) =>
  expect(nameFinderOf(typed)(searchableNames('anni', 'Anna', 'Müller-Berg'))).toBe(isFound),
)

test.each([
  ['hanspeter dangelo', 'Hans-Peter', "D'Angelo"],
  ['Karl-Heinz', 'Karlheinz', 'Berg'],
  ['van den Berg', 'Jan', 'Vandenberg'],
  ['anne marie vanderb', 'Annemarie', 'van der Berg'],
  ['extern', 'Anna', 'Berg (extern)'],
])('"%s" finds %s %s', (typed, ...names) => expect(nameFinderOf(typed)(searchableNames(...names))).toBe(true))

test('what is called as it was typed stands first', () => {
  const teams = ['Team 312', 'Team 120', 'Team 3', 'Team 12', 'Küche 12']
  // No name begins with "12 team", so the three that contain both words keep the list's order.
  expect(findByName(teams, '12 team', String)).toEqual(['Team 312', 'Team 120', 'Team 12'])
  // The exact name leads, then the one that begins with it, then "Team 312", which merely contains
  // both.
  expect(findByName(teams, 'team 12 ', String)).toEqual(['Team 12', 'Team 120', 'Team 312'])
  expect(findByName(teams, '', String)).toEqual(teams)
  // Names with a word that begins with "it" come before those that have it inside a word.
  expect(findByName(['Kitchen', 'Neuigkeiten', 'IT Support', 'Hamburg-IT'], 'it', String)).toEqual([
    'IT Support',
    'Hamburg-IT',
    'Kitchen',
    'Neuigkeiten',
  ])
})
