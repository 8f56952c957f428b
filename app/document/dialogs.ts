/*
 * Gathers the dialogs around documents, each typed by the parameters it takes and the result it
 * gives back. The components stand behind functions that import them, so naming a dialog here
 * doesn't load its code; the type imports above are gone at run time.
 */
import type { DocumentUploadDetailsParameters } from './upload/DocumentUploadDetailsController'
import type { DocumentDetailsResult } from './upload/askDetails'
import type { BrowserUploadParameters } from './upload/BrowserUpload.vue'
import type { DocumentForUploadResult } from './upload/DocumentForUploadResult'
import type { EditRichTextParameters, EditRichTextResult } from './editor/EditRichText.vue'
import { asSheet, fromRight } from '@/ui/modal/ZvModalService'

export const dialogs = {
  /** One text in several languages. */
  showEditRichText: fromRight<EditRichTextParameters, EditRichTextResult>(() => import('./editor/EditRichText.vue')),
  showBrowserUploadDialog: fromRight<BrowserUploadParameters, DocumentForUploadResult[]>(
    () => import('./upload/BrowserUpload.vue'),
    { narrow: 'byDefault' },
  ),
  showDocumentUploadDetails: asSheet<DocumentUploadDetailsParameters, DocumentDetailsResult>(
    () => import('./upload/DocumentUploadDetails.vue'),
    { narrow: 'byDefault' },
  ),
}
