/*
 * Checks the steps between the markup of a draft and what is sent or shown as text. Each table
 * pairs markup with its expected result, and the functions are called one by one, without the
 * order in which `messageOf` joins them. No state is shared between cases.
 */
import { expect, test } from 'vitest'
import { withLoneNumbers } from '@/ui/utilities/htmlText'
import { hasContent, htmlOf, plainTextOf, withoutEmptyEnd } from './draftText'

// Closing tags at the very end add no line, but a `<br>` before them does. An image counts as
// content although its text is empty.
test.each([
  ['<p>One<br>two</p><p>three</p>', 'One\ntwo\nthree', true],
  ['<ul><li>a</li><li>b &amp; c</li></ul>', 'a\nb & c', true],
  [
    '<ol><li>a <b>b</b><ul><li>c</li><li>d</li></ul></li><li><p>e</p><ul><li>f</li></ul></li></ol>',
    'a b\nc\nd\ne\nf',
    true,
  ],
  ['<p>&nbsp;</p><p><br></p>', '\u00a0\n\n', false],
  ['', '', false],
  ['<p><img src="x.png"></p>', '', true],
])('%s', (html, text, isSeen) => {
  expect(plainTextOf(html)).toBe(text)
  expect(hasContent(html)).toBe(isSeen)
})

test('what is typed into the plain field stays text, blank ends and lines included', () => {
  // The lone blank survives because `plainTextOf` puts `<body>` in front: an HTML parser drops
  // blanks that come before the body.
  for (const text of ['<b>1 < 2 & 3</b>', 'a \n\nb\n', ' ']) expect(plainTextOf(htmlOf(text))).toBe(text)
})

test('empty lines at the end are not sent, those between words are', () => {
  const text = '<p>a</p><p>&nbsp;</p><ul><li>b</li></ul>'
  expect(withoutEmptyEnd(`${text}<p>&nbsp;</p><p><br></p>`)).toBe(text)
})

// The closing tags after a dropped point are put back, so nested lists stay well formed. With two
// empty points at the end no match reaches the end, and both stay.
test.each([
  ['<ol><li>a</li><li>&nbsp;</li></ol>', '<ol><li>a</li></ol>'],
  ['<ol><li>a<ul><li>b</li><li>&nbsp;</li></ul></li></ol>', '<ol><li>a<ul><li>b</li></ul></li></ol>'],
  ['<ol><li>a</li><li>&nbsp;</li><li>c</li></ol>', '<ol><li>a</li><li>&nbsp;</li><li>c</li></ol>'],
  ['<ol><li>a</li><li><br></li><li>&nbsp;</li></ol>', '<ol><li>a</li><li><br></li><li>&nbsp;</li></ol>'],
])('an empty point is not sent if it alone is the last: %s', (written, sent) => {
  expect(withoutEmptyEnd(written)).toBe(sent)
})

// In "Mai, 8. Mai, 1. Juni" only the first point lacks a number of its own and gets "1. ". A later
// point without one keeps the list as it is.
test.each([
  [
    '<p>a</p><ol><li>Mai <strong>frei</strong>?</li></ol><p>b</p>',
    '<p>a</p><p>1. Mai <strong>frei</strong>?</p><p>b</p>',
  ],
  ['<ol><li>Mai</li><li>8. Mai</li><li>1. Juni</li></ol>', '<p>1. Mai</p><p>8. Mai</p><p>1. Juni</p>'],
  ['<ol><li>8. Mai</li><li>1. Juni</li></ol>', '<ol><li>8. Mai</li><li>1. Juni</li></ol>'],
  ['<ol><li>a</li><li>8. Mai</li><li>b</li></ol>', '<ol><li>a</li><li>8. Mai</li><li>b</li></ol>'],
  ['<ol><li>a</li><li>b</li></ol>', '<ol><li>a</li><li>b</li></ol>'],
  ['<ol><li>a<ul><li>b</li></ul></li></ol>', '<ol><li>a<ul><li>b</li></ul></li></ol>'],
])('the number before a single line, and before lines that have others, is sent as its text: %s', (written, sent) => {
  expect(withLoneNumbers(written)).toBe(sent)
})
