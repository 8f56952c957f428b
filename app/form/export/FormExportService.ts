import { PdfMakeService, type PdfElement } from '@/document/pdf/PdfMakeService'
import { XlsxService, type SheetRow } from '@/document/spreadsheet/XlsxService'
import { dayjs } from '@/shell/languages/dates'
import type { Multilingual } from '@/shell/records'
import { reportFailure } from '@/ui/modal/reportFailure'
import { withSpinner } from '@/ui/modal/withSpinner'
import { nameOf } from '@/user/custom-fields/customFields'
import type { FormTemplateWrapper, FormWrapper, MultipleIdValueWrapper } from '../data/Form'
import { FormCacheService } from '../data/FormCacheService'
import { tableOf, type Column } from './exportTable'

type Table = ReturnType<typeof tableOf>

const asRow = (texts: (string | number)[]): SheetRow => Object.fromEntries(texts.entries())

function writeSpreadsheet({ header, rows }: Table, title: Multilingual) {
  const columns = asRow(header)
  const name = `Export ${dayjs().format()} - ${nameOf(title)}.xlsx`
  return XlsxService.writeExcelFile(columns, [columns, ...rows.map(asRow)], 'Export', name, true)
}

/** So many columns fit beside each other on a page. */
const PAGE_COLUMNS = 8
const isPerson = ({ type }: Column) => /^(USER|LOGIN)/.test(type)

/** The columns of each part of a wide table: the people stand in every part. */
function partsOf(columns: Column[]) {
  const numbers = [...columns.keys()]
  const people = numbers.filter((number) => isPerson(columns[number]!))
  const others = numbers.filter((number) => !people.includes(number))
  const step = PAGE_COLUMNS - people.length
  return Array.from({ length: Math.ceil(others.length / step) }, (_part, index) => [
    ...people,
    ...others.slice(index * step, (index + 1) * step),
  ])
}

function pdfTable({ header, rows, columns }: Table, numbers: number[]): PdfElement {
  /** So small, long ids make no row higher. */
  const sizes = numbers.map((number) => (columns[number]!.type === 'USERID' ? 6 : 12))
  const body = rows.map((row) =>
    numbers.map((number, place) => ({ text: String(row[number]), fontSize: sizes[place] })),
  )
  return {
    table: {
      headerRows: 1,
      dontBreakRows: true,
      widths: numbers.map((_number, place) => (place < 2 ? 100 : 'auto')),
      body: [numbers.map((number) => ({ text: header[number]!, style: 'tableHeader' })), ...body],
    },
    layout: {
      fillColor: (row) => (row % 2 ? null : '#CCCCCC'),
      hLineWidth: () => 0,
      vLineWidth: () => 0,
    },
    margin: [0, 0, 0, 20],
  }
}

async function writePdf(table: Table, title: string) {
  const logo = await PdfMakeService.loadTenantLogo()
  const heading: PdfElement = {
    columns: [
      { text: title || 'Export', fontSize: 18, alignment: 'left' },
      logo ? { image: 'logo', fit: [70, 70], alignment: 'right' } : '',
    ],
    margin: [0, 0, 0, 20],
  }
  const content = [heading, ...partsOf(table.columns).map((numbers) => pdfTable(table, numbers))]
  return PdfMakeService.generateAndDownloadPdf(content, logo ? { logo } : {}, title, true)
}

/** A spreadsheet of all forms, which name the questions that the template has lost. Fails when there is none; the user knows. */
async function generateExportFileAllForms({ formTemplate }: FormTemplateWrapper, forms: FormWrapper[] = []) {
  const items = [...formTemplate.items, ...forms.flatMap(({ form }) => form.items)]
  try {
    const load = () => FormCacheService.loadAllFormsExport(formTemplate.id)
    const isAnonymous = [formTemplate, ...forms.map(({ form }) => form)].some(({ anonymous }) => anonymous.INIT)
    const hides = (type: string) => isAnonymous && type === 'SUBMISSION_DATE_SUBMITTER'
    await writeSpreadsheet(tableOf(await withSpinner(load), items, hides), formTemplate.title)
  } catch (error) {
    reportFailure(error, 'FormExportService: Error exporting all forms', { tell: true })
    throw error
  }
}

/**
 * A spreadsheet of what was answered to a campaign or survey, or a PDF file with a title. Tells whether it was saved; users are
 * told of failures.
 */
async function generateExportFileCampaignOrSurvey(
  { formTemplate }: FormTemplateWrapper,
  { multipleIdValue }: MultipleIdValueWrapper,
  pdf = false,
  title = '',
) {
  const { refId, items, title: ownTitle, anonymous } = multipleIdValue
  try {
    const answers = await FormCacheService.loadMultipleExport(formTemplate.id, refId.id)
    const table = tableOf(answers, items, () => anonymous.L1)
    const name = table.columns.findIndex(({ type }) => type === 'USERNAME') // anonymous answers have none, and stay in order
    table.rows.sort((a, b) => String(a[name]).localeCompare(String(b[name])))
    if (pdf) return await writePdf(table, title)
    await writeSpreadsheet(table, ownTitle)
    return true
  } catch (error) {
    reportFailure(error, 'FormExportService: Error exporting a campaign or survey', { tell: true })
    return false
  }
}

/** Writes all answers as a table. */
export const FormExportService = { generateExportFileAllForms, generateExportFileCampaignOrSurvey }
