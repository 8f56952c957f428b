import type { FormDocumentRef } from '@/document/data/DocumentMetadata'
import type { DocumentForUploadResult } from '@/document/upload/DocumentForUploadResult'
import { latePhoto } from '@/document/upload/latePhoto'
import { UploadDocumentService } from '@/document/upload/UploadDocumentService'
import { reportFailure } from '@/ui/modal/reportFailure'
import { FormDataService } from '../data/FormDataService'

/** Adds the photo to the answer for which it was taken. Who opens the form meanwhile sees it arrive. */
async function add(reference: FormDocumentRef, photo: DocumentForUploadResult) {
  try {
    const [form, { openFormDraft }] = await Promise.all([
      FormDataService.loadForm(reference.formId!),
      import('./formDraft'),
    ])
    const draft = openFormDraft(form)
    const item = draft.form.items.find(({ id }) => id === reference.itemId)
    if (!item) return
    draft.uploads++
    // Of a failure the user has been told.
    const stored = await UploadDocumentService.addPickedFormDocument(reference, photo).done.catch(() => undefined)
    if (stored) item.values = [...(item.values ?? []), stored.galleryId]
    draft.uploads--
  } catch (error) {
    reportFailure(error, 'formPhotos: Error adding a photo', { tell: true })
  }
}

/** Photos that were taken for a form while the device had ended the app. */
export const formPhotos = { start: () => latePhoto.takeFor('form', add) }
