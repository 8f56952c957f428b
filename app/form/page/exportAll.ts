import { watchSession } from '@/shell/session/sameSession'
import type { FormTemplateWrapper, FormWrapper, MultipleIdValueWrapper } from '../data/Form'

/** In milliseconds between two files: browsers take several downloads at once for an attack. */
const BETWEEN = 500

async function oneByOne<Item>(items: Item[], write: (item: Item) => Promise<unknown>) {
  const isOver = watchSession()
  for (const item of items) {
    await new Promise((resolve) => setTimeout(resolve, BETWEEN))
    if (isOver()) return
    await write(item) // failures have been told
  }
}

/** A file for each form. */
export async function exportFormsAsPdf(forms: FormWrapper[]) {
  const { FormPdfExportService } = await import('../export/FormPdfExportService')
  await oneByOne(forms, (form) => FormPdfExportService.generateFormPdf(form))
}

/** One spreadsheet with all forms; tells whether there is one. */
export async function exportFormsAsExcel(template: FormTemplateWrapper, forms: FormWrapper[]) {
  const { FormExportService } = await import('../export/FormExportService')
  return FormExportService.generateExportFileAllForms(template, forms).then(
    () => true,
    () => false,
  )
}

/** A spreadsheet for each campaign or survey whose answers the user may have. */
export async function exportSendings(template: FormTemplateWrapper, sendings: MultipleIdValueWrapper[]) {
  const { FormExportService } = await import('../export/FormExportService')
  const allowed = sendings.filter(({ multipleIdValue }) => multipleIdValue.currentUserHasPermissionToExport)
  await oneByOne(allowed, (sending) => FormExportService.generateExportFileCampaignOrSurvey(template, sending))
}
