import { expect, test, vi } from 'vitest'
import { csvOf } from './tableExport'

test('a file name is never a formula, and quotes stay inside their cell', () => {
  const csv = csvOf([['Name'], ['=HYPERLINK("http://x")'], ['a,"b"\nc']])
  expect(csv).toBe('\uFEFF"Name"\r\n"\'=HYPERLINK(""http://x"")"\r\n"a,""b""\nc"\r\n')
})

test('where numbers have a comma, cells are parted as Excel expects it there', () => {
  vi.spyOn(Number.prototype, 'toLocaleString').mockReturnValue('0,5')
  expect(csvOf([['Name', 'Größe']])).toBe('\uFEFF"Name";"Größe"\r\n')
})
