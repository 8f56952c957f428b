/*
 * Runs excerpt over a table of texts and searches, and compares its parts, joined into one string
 * with brackets around the found ones, with what is expected.
 */
import { expect, test } from 'vitest'
import { excerpt } from './excerpt'

/**
 * 99 words make 682 characters, far more than an excerpt holds, so the text has to be cut; word98
 * before a hit and word0 after it show that its surroundings were kept.
 */
const words = (count: number) => Array.from({ length: count }, (_, n) => `word${n}`).join(' ')

test.each([
  ['a short text', '<p>Tea &amp; <b>ca</b>ke</p><p>at<br>four</p>', 'cake', 'Tea & [cake] at four'],
  ['at the beginning', `<p>cake ${words(99)}</p>`, 'cake', /^\[cake\] word0 .*…$/],
  [
    'far behind',
    `<p>${words(99)} big  cake ${words(99)}</p>`,
    ' "Big cake"',
    /^… word\d+ .*word98 \[big cake\] word0 .*…$/,
  ],
  ['without a blank before it', `<p>${'x'.repeat(500)}cake</p>`, 'cake', '… [cake]'],
  ['with or without a hyphen', 'E-Mail, E–Mail, Email - 2', 'e-mail', '[E-Mail], [E–Mail], [Email] - 2'],
  ['in any order', 'cake at four', 'four, cake', '[cake] at [four]'],
  ['far apart', `cake ${words(99)} tea ${words(99)}`, 'tea cake', /^\[cake\] word0 .*… .* word98 \[tea\] word0 .*…$/],
  [
    'near each other',
    `cake ${words(99)} tea, cake ${words(99)}`,
    'tea cake',
    /^… .* word98 \[tea\], \[cake\] word0 .*…$/,
  ],
  [
    'written otherwise',
    'Müller, Strasse 👍🏽 0171 23 45',
    'mueller straße 👍🏽 017123',
    '[Müller], [Strasse] [👍🏽] [0171 23] 45',
  ],
  ['found by something else', `${words(99)}`, 'cake', /^word0 [^[]*…$/],
])('the found words are in sight and marked: %s', (_where, html, wanted, expected) => {
  const parts = excerpt(html, wanted)
  const text = parts.map(({ text, isFound }) => (isFound ? `[${text}]` : text)).join('')
  expect(text).toMatch(expected)
  // Brackets, ellipses and blanks count too: two pieces of 120 letters with one hit each come to
  // 247.
  expect(text.length).toBeLessThan(255)
})
