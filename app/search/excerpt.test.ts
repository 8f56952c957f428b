import { expect, test } from 'vitest'
import { excerpt } from './excerpt'

const words = (count: number) => Array.from({ length: count }, (_, n) => `word${n}`).join(' ')

test.each([
  ['a short text', '<p>Tea &amp; <b>ca</b>ke</p><p>at<br>four</p>', 'cake', 'Tea & cake at four'],
  ['at the beginning', `<p>cake ${words(99)}</p>`, 'cake', /^cake word0 .*…$/],
  ['far behind', `<p>${words(99)} big  cake ${words(99)}</p>`, ' Big cake', /^… word\d+ .*word98 big cake word0 .*…$/],
  ['without a blank before it', `<p>${'x'.repeat(500)}cake</p>`, 'cake', '… cake'],
])('the found words are in sight: %s', (_where, html, wanted, expected) => {
  const text = excerpt(html, wanted)
  expect(text).toMatch(expected)
  expect(text.length).toBeLessThan(250)
})
