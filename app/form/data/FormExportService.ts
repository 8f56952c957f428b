import type { FormTemplateWrapper, MultipleIdValueWrapper } from './Form'

/** Writes all answers as a table. Users are told of failures. */
export const FormExportService = {} as {
  /** A spreadsheet of all forms; fails when there is none. */
  generateExportFileAllForms(template: FormTemplateWrapper): Promise<void>
  /** A spreadsheet of one sending, or a PDF file with a title. */
  generateExportFileCampaignOrSurvey(
    template: FormTemplateWrapper,
    sending: MultipleIdValueWrapper,
    pdf?: boolean,
    title?: string,
  ): Promise<void>
}
