import { dayjs } from '@/shell/languages/dates'
import { reportFailure } from '@/ui/modal/reportFailure'
import { withSpinner } from '@/ui/modal/withSpinner'
import type { TableColumn } from '@/ui/table/tableRows'
import { saveInBrowser } from '@/ui/utilities/blobs'
import { PdfMakeService, type PdfElement } from '../pdf/PdfMakeService'
import { csvSeparator } from '../spreadsheet/csvSeparator'
import { withoutFormula } from '../spreadsheet/formulas'
import { XlsxService, type SheetRow } from '../spreadsheet/XlsxService'

/** Texts in rows, the columns' titles first. */
type Table = string[][]

/** What a cell says in a file: people read a PDF file, spreadsheet programs know a moment in every region by this form. */
function textOf<Row>({ text, moment }: TableColumn<Row>, row: Row, format: TableFormat) {
  const at = format !== 'pdf' && moment?.(row)
  return at ? dayjs(at).format('YYYY-MM-DD HH:mm') : text(row)
}

export const textsOf = <Row>(
  rows: readonly Row[],
  columns: readonly TableColumn<Row>[],
  format: TableFormat,
): Table => [
  columns.map(({ title, label }) => title || label || ''),
  ...rows.map((row) => columns.map((column) => textOf(column, row, format))),
]

const csvCell = (text: string) => `"${withoutFormula(text).replaceAll('"', '""')}"`
/** The mark at the beginning tells the programs that umlauts are to be read as such. */
export const csvOf = (table: Table) =>
  `\uFEFF${table.map((row) => row.map(csvCell).join(csvSeparator())).join('\r\n')}\r\n`

const asRow = (texts: string[]): SheetRow => Object.fromEntries(texts.entries())

const writers = {
  excel(table: Table, title: string) {
    const [header, ...rows] = table.map(asRow)
    return XlsxService.writeExcelFile(header!, [{ 0: title }, header!, ...rows], 'Export', `${title}.xlsx`, true)
  },
  csv: (table: Table, title: string) => saveInBrowser(new Blob([csvOf(table)], { type: 'text/csv' }), `${title}.csv`),
  pdf(table: Table, title: string) {
    const body = table.map((row, index) =>
      row.map((text) => (index ? { text, fontSize: 10 } : { text, style: 'tableHeader' })),
    )
    const content: PdfElement[] = [
      { text: title, fontSize: 16, margin: [0, 0, 0, 16] },
      { table: { headerRows: 1, dontBreakRows: true, widths: body[0]!.map(() => '*'), body }, layout: 'noBorders' },
    ]
    return PdfMakeService.generateAndDownloadPdf(content, {}, title, true)
  },
}
export type TableFormat = keyof typeof writers

/** Lets the user save a table. Users are told of failures. */
export async function exportTable(format: TableFormat, table: Table, title: string) {
  try {
    await withSpinner(async () => writers[format](table, title))
  } catch (error) {
    reportFailure(error, `Table export: Error writing ${title}`, { tell: true })
  }
}
