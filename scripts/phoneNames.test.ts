import { expect, test } from 'vitest'
import { storeNumber } from './phoneNames'

test('each version has a higher whole number than those before it, also than the numbers of earlier apps', () => {
  const versions = [
    '3.8.2',
    '3.9.0-alpha.2',
    '3.9.0-beta',
    '3.9.0-beta.1',
    '3.9.0-beta.12',
    '3.9.0-rc.1',
    '3.9.0',
    '3.10.0',
  ]
  const numbers = [30802, ...versions.map(storeNumber)]
  expect(numbers.filter(Number.isInteger)).toEqual([...new Set(numbers)].sort((a, b) => a - b))
  expect(storeNumber('200.99.99')).toBeLessThan(2_100_000_000) // Google takes none above
})
