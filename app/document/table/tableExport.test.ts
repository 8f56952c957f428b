import { expect, test, vi } from 'vitest'
import { csvOf, textsOf } from './tableExport'

test('a file name is never a formula, and quotes stay inside their cell', () => {
  const csv = csvOf([['Name'], ['=HYPERLINK("http://x")'], ['a,"b"\nc']])
  expect(csv).toBe('\uFEFF"Name"\r\n"\'=HYPERLINK(""http://x"")"\r\n"a,""b""\nc"\r\n')
})

test('where numbers have a comma, cells are parted as Excel expects it there', () => {
  vi.spyOn(Number.prototype, 'toLocaleString').mockReturnValue('0,5')
  expect(csvOf([['Name', 'Größe']])).toBe('\uFEFF"Name";"Größe"\r\n')
})

test('a moment is written as in its reader’s region, for spreadsheet programs as all of them know it', () => {
  const at = new Date(2027, 0, 5, 18, 30).toISOString()
  const columns = [{ name: 'sent', title: 'Sent', text: () => '5.1.2027', moment: () => at, width: 1, priority: 1 }]
  const texts = (['excel', 'csv', 'pdf'] as const).map((format) => textsOf([{}], columns, format)[1])
  expect(texts).toEqual([['2027-01-05 18:30'], ['2027-01-05 18:30'], ['5.1.2027']])
})
