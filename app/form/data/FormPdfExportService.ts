import type { FormWrapper } from './Form'

/** Writes one filled-in form as a PDF file, and opens it or saves it. Users are told of failures. */
export const FormPdfExportService = {} as { generateFormPdf(wrapper: FormWrapper, open?: boolean): Promise<void> }
