/*
 * Fills and saves the form for a document's details, be it new or stored. `detailsOf` turns either
 * into the same flat record, `useEditor` gives a copy of it to edit, and a watcher keeps the
 * reminders in step with the due date. The details of a new document go back through `closeModal`;
 * those of a stored one are sent from here by `saveMerged`, and `closeModal` then gets no result.
 */
import { watch } from 'vue'
import type { DocumentMetadata } from '../data/DocumentMetadata'
import { ZvDocumentCacheService } from '../data/ZvDocumentCacheService'
import { chosenReminders } from '@/ui/date-choice/chosenReminders'
import { saveMerged } from '@/ui/modal/saveMerged'
import { useEditor } from '@/ui/modal/useEditor'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import type { DetailsQuestion, DocumentDetailsResult } from './askDetails'

export interface DocumentUploadDetailsParameters extends DetailsQuestion {
  /** A stored document: the dialog changes it. */
  documentMetaData?: DocumentMetadata
  /** The proposed title of a new document. */
  title?: string
}

const FIRST_REMINDER = { hours: 48 }

const detailsOf = (document?: DocumentMetadata, title = '') => ({
  title: (document ? document.filenameWithoutExtension : title) ?? '',
  comment: document?.comment ?? '',
  important: document?.important ?? false,
  dueDate: document?.dueDate,
  reminders: chosenReminders(document?.reminders),
  active: document?.active ?? true,
  lastModified: document?.lastModified,
})
type Details = ReturnType<typeof detailsOf>

/** Saves the details. Nothing comes of it when that wasn't possible or wanted, which the user knows. */
function save(document: DocumentMetadata, edited: Details, before: Details) {
  const { galleryId, filename = '' } = document
  const groupId = document.groupId || document.firstLevelKey!
  // The title is edited without its extension, so `send` puts it back: "Plan.v2.pdf" gives ".pdf",
  // and a name without a dot gives nothing.
  const extension = /\.[^.]*$/.exec(filename)?.[0] ?? ''
  return saveMerged<Details, boolean>({
    before,
    edited,
    // Reads the details afresh after a refresh of the cache; a document that isn't found there
    // counts as it was when the dialog opened.
    async load() {
      await ZvDocumentCacheService.refreshAllDocuments(true, galleryId)
      return detailsOf(ZvDocumentCacheService.findDocument(groupId, galleryId) ?? document)
    },
    send: ({ title, dueDate, ...details }) =>
      ZvDocumentCacheService.updateDocument(groupId, galleryId, title + extension, {
        ...details,
        dueDate: details.important ? dueDate : undefined,
      }),
  })
}

export function useDocumentUploadDetailsController(
  { documentMetaData: stored, title }: DocumentUploadDetailsParameters,
  closeModal: CloseModal<DocumentDetailsResult>,
) {
  const editor = useEditor<Details, DocumentDetailsResult | null>({
    name: 'DocumentUploadDetailsController',
    record: detailsOf(stored, title),
    keep: stored && { name: `document/${stored.galleryId}` },
    // An empty title saves nothing. Null stands for a stored document that was saved, undefined
    // for no save at all.
    async save(copy, before) {
      const { title, comment, important, dueDate, reminders } = copy
      if (!title) return undefined
      if (stored) return (await save(stored, copy, before)) ? null : undefined
      return { title, comment, important, dueDate: important ? dueDate : undefined, reminders }
    },
    closeModal: (result) => closeModal(result ?? undefined),
  })
  const details = editor.copy

  // A first date brings a reminder of 48 hours, a changed one leaves the reminders alone, and a
  // cleared one empties them. It runs synchronously, so reminders that are set right after the
  // date aren't overwritten later.
  watch(
    () => details.dueDate,
    (dueDate, last) => {
      if (!dueDate) details.reminders = []
      else if (!last) details.reminders = [FIRST_REMINDER]
    },
    { flush: 'sync' },
  )

  return { editor, details, isEditing: Boolean(stored) }
}
