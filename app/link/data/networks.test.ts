/*
 * Fixes by example which addresses count as web addresses and which social network they belong to:
 * the host decides, not a network's address inside the query or a script.
 */
import { expect, test } from 'vitest'
import { isWebAddress } from '@/ui/open-url/isWebAddress'
import { networkOf } from './networks'

test.each([
  ['https://www.facebook.com/port', 'facebook'],
  ['HTTP://Xing.com', 'xing'],
  ['https://example.com/?u=https://www.facebook.com/port', undefined],
  ['https://notfacebook.com', undefined],
  ['javascript:alert("https://twitter.com")', undefined],
])('the network of %s', (url, network) => expect(networkOf(url)).toBe(network))

// Instagram stands before YouTube in the list of networks, whatever the order of the arguments;
// the empty address matches none.
test('of several networks the first in their own order counts', () =>
  expect(networkOf('https://youtube.com/a', '', 'https://instagram.com/b')).toBe('instagram'))

test.each([
  ['https://example.com/a?b=ö', true],
  ['example.com', false],
  ['https://', false],
  ['mailto:a@example.com', false],
  [' javascript:alert(1)//https://example.com', false],
  [undefined, false],
])('whether %s is a web address', (url, isOne) => expect(isWebAddress(url)).toBe(isOne))
