import type { FormTemplateWrapper, FormWrapper, MultipleIdValueWrapper } from '../data/Form'

/* The code that writes files is large and seldom needed: it comes with the first export. */

export async function exportForm(form: FormWrapper) {
  const { FormPdfExportService } = await import('../export/FormPdfExportService')
  await FormPdfExportService.generateFormPdf(form)
}

/** A spreadsheet, or with a title a table as a PDF file. */
export async function exportSending(template: FormTemplateWrapper, sending: MultipleIdValueWrapper, title?: string) {
  const { FormExportService } = await import('../export/FormExportService')
  await FormExportService.generateExportFileCampaignOrSurvey(template, sending, title !== undefined, title)
}
