import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { watchSession } from '@/shell/session/sameSession'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import type { FormTemplateWrapper, FormWrapper, MultipleIdValueWrapper } from '../data/Form'
import { FormCacheService } from '../data/FormCacheService'

/* The code that writes files is large and seldom needed: it comes with the first export. Users are told of failures. */

async function writeForm(form: FormWrapper) {
  const { FormPdfExportService } = await import('./FormPdfExportService')
  return FormPdfExportService.generateFormPdf(form)
}
async function writeSending(template: FormTemplateWrapper, sending: MultipleIdValueWrapper, title?: string) {
  const { FormExportService } = await import('./FormExportService')
  return FormExportService.generateExportFileCampaignOrSurvey(template, sending, title !== undefined, title)
}

/** A PDF file. */
export const exportForm = (form: FormWrapper) => withSpinner(() => writeForm(form))
/** A spreadsheet, or with a title a table as a PDF file. */
export const exportSending = (...sending: Parameters<typeof writeSending>) =>
  withSpinner(() => writeSending(...sending))

/** In milliseconds between two files: browsers take several downloads at once for an attack. */
const BETWEEN = 500

export type TellProgress = (progress: { done: number; all: number }) => void

/** Many files take minutes, in which their user goes on working. Without a line for a moment some would be missing unnoticed. */
async function oneByOne<Item>(items: Item[], write: (item: Item) => Promise<boolean>, tell?: TellProgress) {
  const isOver = watchSession()
  const missing: Item[] = []
  for (const [done, item] of items.entries()) {
    tell?.({ done, all: items.length })
    await new Promise((resolve) => setTimeout(resolve, BETWEEN))
    if (isOver()) return
    if (!(await write(item).catch(() => false))) missing.push(item)
  }
  if (!missing.length) return
  const isWanted = await ZvPopupService.confirm(
    t('form-view-answers.popup.title.files_missing', { count: missing.length }),
    t('form-view-answers.popup.body.files_missing'),
    t('common.button.try_again'),
  )
  if (isWanted && !isOver()) await oneByOne(missing, write, tell)
}

/** Each form as it is now: others can have decided on it, or deleted it, since the page has loaded. */
export function exportFormsAsPdf(forms: FormWrapper[], tell?: TellProgress) {
  async function write(held: FormWrapper) {
    const now = await FormCacheService.loadForm(held.form.id).catch((error: unknown) =>
      ServerErrorService.notFound(error) ? undefined : held,
    )
    return now ? writeForm(now) : true
  }
  return oneByOne(forms, write, tell)
}

/** One spreadsheet with all forms. */
export async function exportFormsAsExcel(template: FormTemplateWrapper, forms: FormWrapper[]) {
  const { FormExportService } = await import('./FormExportService')
  await FormExportService.generateExportFileAllForms(template, forms).then(
    () => NotificationFactory.success(),
    () => undefined,
  )
}

/** A spreadsheet for each campaign or survey whose answers the user may have. */
export function exportSendings(template: FormTemplateWrapper, sendings: MultipleIdValueWrapper[], tell?: TellProgress) {
  const allowed = sendings.filter(({ multipleIdValue }) => multipleIdValue.currentUserHasPermissionToExport)
  return oneByOne(allowed, (sending) => writeSending(template, sending), tell)
}
