import type { FormDocumentRef } from '@/document/data/DocumentMetadata'
import { fileOf, type DocumentForUploadResult } from '@/document/upload/DocumentForUploadResult'
import * as latePhoto from '@/document/upload/latePhoto'
import * as unfinishedUploads from '@/document/upload/unfinishedUploads'
import { UploadDocumentService } from '@/document/upload/UploadDocumentService'
import { isPassing } from '@/document/upload/uploadFailures'
import { appEvents } from '@/shell/events'
import type { Id } from '@/shell/records'
import { sameSession, watchSession } from '@/shell/session/sameSession'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { FormInstance } from '../data/Form'
import * as formAssignments from '../data/formAssignments'
import { FormDataService } from '../data/FormDataService'

/**
 * Without a line a form that isn't here comes when there is one again: the photo is nowhere else. Gives nothing when its user
 * has left.
 */
async function loadForm(formId: Id): Promise<FormInstance | undefined> {
  const held = formAssignments.find(formId)
  if (held) return held
  const hasLeft = watchSession()
  while (!hasLeft()) {
    const nextTry = unfinishedUploads.nextTry()
    try {
      return await sameSession(FormDataService.loadForm(formId))
    } catch (error) {
      if (!isPassing(error)) throw error
      await nextTry
    }
  }
  return undefined
}

/** Adds the photo to the answer for which it was taken. Who opens the form meanwhile sees it arrive. */
async function add(reference: FormDocumentRef, photo: DocumentForUploadResult) {
  const { filename } = photo.fileInfo
  const forgetNote = unfinishedUploads.note({ filename, file: photo.uri ?? fileOf(photo), form: reference })
  try {
    const [form, { openFormDraft }, { listOf }] = await Promise.all([
      loadForm(reference.formId!),
      import('./formDraft'),
      import('../question/FilesAnswerController'),
    ])
    forgetNote() // the upload has its own
    if (!form) return
    const draft = openFormDraft(form)
    const item = draft.form.items.find(({ id }) => id === reference.itemId)
    if (!item) return
    draft.uploads++
    const { record, done } = UploadDocumentService.addPickedFormDocument(reference, photo)
    listOf(item).value.push(record)
    const stored = await done.catch(() => {
      draft.hasLostFile = true // its user has been told
    })
    if (stored) item.values = [...(item.values ?? []), stored.galleryId]
    draft.uploads--
  } catch (error) {
    forgetNote(error)
    const formId = reference.formId!
    if (!unfinishedUploads.areFor(formId)) appEvents.send('form:file-lost', { formId }) // else it follows after the sign-in
    reportFailure(error, 'formPhotos: Error adding a photo', { tell: true })
  }
}

/** Photos that were taken for a form while the device had ended the app. */
export const formPhotos = { start: () => latePhoto.takeFor('form', add) }
