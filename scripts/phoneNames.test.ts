/*
 * Checks that store numbers rise strictly with the versions, and that versions which can't be
 * ranked get undefined.
 */
import { expect, test } from 'vitest'
import { storeNumber } from './phoneNames'

test('each version has a higher whole number than those before it, also than the numbers of earlier apps', () => {
  const versions = [
    '3.8.2',
    '3.9.0-alpha.2',
    '3.9.0-beta',
    '3.9.0-beta.1',
    '3.9.0-beta.12',
    '3.9.0-rc1',
    '3.9.0-rc.2',
    '3.9.0',
    '3.10.0',
    '200.99.99',
  ]
  const numbers = [30802, ...versions.map((version) => storeNumber(version)!)]
  // An undefined number is dropped on the left only, and a repeated or falling one changes the
  // right, so each fails.
  expect(numbers.filter(Number.isInteger)).toEqual([...new Set(numbers)].sort((a, b) => a - b))
})

test.each(['3.9', '3.9.0-1', '3.9.0-preview.1', '3.100.0', '2026.12.1'])('%s has none', (version) => {
  expect(storeNumber(version)).toBeUndefined()
})
