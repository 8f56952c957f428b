import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { watchSession } from '@/shell/session/sameSession'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import type { FormTemplateWrapper, FormWrapper, MultipleIdValueWrapper } from '../data/Form'
import { FormCacheService } from '../data/FormCacheService'

/* The code that writes files is large and seldom needed: it comes with the first export. Users are told of failures. */

/** A PDF file. */
export async function exportForm(form: FormWrapper) {
  const { FormPdfExportService } = await import('./FormPdfExportService')
  await FormPdfExportService.generateFormPdf(form)
}

/** A spreadsheet, or with a title a table as a PDF file. */
export async function exportSending(template: FormTemplateWrapper, sending: MultipleIdValueWrapper, title?: string) {
  const { FormExportService } = await import('./FormExportService')
  await FormExportService.generateExportFileCampaignOrSurvey(template, sending, title !== undefined, title)
}

/** In milliseconds between two files: browsers take several downloads at once for an attack. */
const BETWEEN = 500

async function oneByOne<Item>(items: Item[], write: (item: Item) => Promise<unknown>) {
  const isOver = watchSession()
  for (const item of items) {
    await new Promise((resolve) => setTimeout(resolve, BETWEEN))
    if (isOver()) return
    await write(item)
  }
}

/** Each form as it is now: others can have decided on it, or deleted it, since the page has loaded. */
export const exportFormsAsPdf = (forms: FormWrapper[]) =>
  oneByOne(forms, async (held) => {
    const now = await FormCacheService.loadForm(held.form.id).catch((error: unknown) =>
      ServerErrorService.notFound(error) ? undefined : held,
    )
    if (now) await exportForm(now)
  })

/** One spreadsheet with all forms. */
export async function exportFormsAsExcel(template: FormTemplateWrapper, forms: FormWrapper[]) {
  const { FormExportService } = await import('./FormExportService')
  await FormExportService.generateExportFileAllForms(template, forms).then(
    () => NotificationFactory.success(),
    () => undefined,
  )
}

/** A spreadsheet for each campaign or survey whose answers the user may have. */
export function exportSendings(template: FormTemplateWrapper, sendings: MultipleIdValueWrapper[]) {
  const allowed = sendings.filter(({ multipleIdValue }) => multipleIdValue.currentUserHasPermissionToExport)
  return oneByOne(allowed, (sending) => exportSending(template, sending))
}
