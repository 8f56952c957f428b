/*
 * Checks how typed prices become numbers, whichever separators, currency signs or digits they use.
 */
import { expect, test } from 'vitest'
import { readAmount } from './currencies'

// Separators before three digits vanish: "1.250,00" turns into "1250,00", then 1250.
test.each([
  ['12,50', 12.5],
  ['1.05', 1.05],
  ['1.250,00', 1250],
  ['1,250.5', 1250.5],
  ['€12.50', 12.5],
  ['Fr. 1’250.–', 1250],
  ['1 250,50 €', 1250.5],
  ['１，２５０円', 1250],
  ['١٬٢٥٠٫٥', 1250.5],
  ['', undefined],
  [',', undefined],
])('the price "%s" is %s', (text, amount) => expect(readAmount(text)).toBe(amount))
