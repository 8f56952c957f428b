/*
 * Shortens to four UTF-16 units; an emoji cut in half goes whole.
 */
import { expect, test } from 'vitest'
import { shortened } from './shortened'

test.each([
  ['Quay', 'Quay'],
  ['Harbour', 'Harb…'],
  ['Sea🌊 and sun', 'Sea…'],
])('%s becomes %s', (text, short) => expect(shortened(text, 4)).toBe(short))
