/*
 * Checks how a table becomes the text of a file: the form a moment takes in each format, the
 * quoting of cells, and the sign that parts them.
 */
import { expect, test, vi } from 'vitest'
import { csvOf, textsOf } from './tableExport'

test('a file name is never a formula, and quotes stay inside their cell', () => {
  const csv = csvOf([['Name'], ['=HYPERLINK("http://x")'], ['a,"b"\nc']])
  expect(csv).toBe('\uFEFF"Name"\r\n"\'=HYPERLINK(""http://x"")"\r\n"a,""b""\nc"\r\n')
})

test.each([
  ['12,345', ','],
  ['12.345', ';'],
  ['12’345', ';'],
])('where numbers are written as %s, Excel expects cells parted by "%s"', (number, separator) => {
  // The separator follows from how a number is written, so replacing that is enough to change the
  // region.
  vi.spyOn(Number.prototype, 'toLocaleString').mockReturnValue(number)
  expect(csvOf([['Name', 'Größe']])).toBe(`\uFEFF"Name"${separator}"Größe"\r\n`)
})

test('a moment is written as in its reader’s region, for spreadsheet programs as all of them know it', () => {
  // Built from local time, so 18:30 comes back in whatever time zone the test runs.
  const at = new Date(2027, 0, 5, 18, 30).toISOString()
  const columns = [{ name: 'sent', title: 'Sent', text: () => '5.1.2027', moment: () => at, width: 1, priority: 1 }]
  const texts = (['excel', 'csv', 'pdf'] as const).map((format) => textsOf([{}], columns, format)[1])
  expect(texts).toEqual([['2027-01-05 18:30'], ['2027-01-05 18:30'], ['5.1.2027']])
})
