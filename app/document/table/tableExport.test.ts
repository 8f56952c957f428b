import { expect, test } from 'vitest'
import { csvOf } from './tableExport'

test('a file name is never a formula, and quotes stay inside their cell', () => {
  const csv = csvOf([['Name'], ['=HYPERLINK("http://x")'], ['a,"b"\nc']])
  expect(csv).toBe('\uFEFF"Name"\r\n"\'=HYPERLINK(""http://x"")"\r\n"a,""b""\nc"\r\n')
})
