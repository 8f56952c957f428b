/*
 * Holds what the user enters about a document, in one form for two cases. For a new file nothing
 * goes to the server here: the dialog closes with the entered values as its result, for the caller
 * to use. For a stored document the values go to the document cache service, and the dialog closes
 * without a result once that reports success.
 */
import { computed, reactive, watch } from 'vue'
import { useBusy } from '../blocks/busy'
import type { DocumentMetadata } from '../documents/DocumentMetadata'
import { ZvDocumentCacheService } from '../documents/ZvDocumentCacheService'
import type { CloseModal } from '../modal/ModalPresenterService'
import type { Iso } from '../records'
import type { DetailsQuestion, DocumentDetailsResult } from './askDetails'

export interface DocumentUploadDetailsParameters extends DetailsQuestion {
  /** A stored document: the dialog changes it. */
  documentMetaData?: DocumentMetadata
  /** Of a new document: the proposed one. */
  title?: string
  /** Another file will be asked for next. */
  furtherDocumentsWillBeUploadedAfterThisOne?: boolean
}

const FIRST_REMINDER = { hours: 48 }

export function useDocumentUploadDetailsController(
  { documentMetaData: stored, title, furtherDocumentsWillBeUploadedAfterThisOne }: DocumentUploadDetailsParameters,
  closeModal: CloseModal<DocumentDetailsResult>,
) {
  // Each reminder is copied, so changes in the form don't reach the stored document's own objects
  // before it is saved.
  const details = reactive({
    title: (stored ? stored.filenameWithoutExtension : title) ?? '',
    comment: stored?.comment ?? '',
    important: stored?.important ?? false,
    dueDate: stored?.dueDate,
    reminders: stored?.reminders?.map((reminder) => ({ ...reminder })) ?? [],
    active: stored?.active ?? true,
  })

  // Runs at the moment of the assignment, so the reminders already fit the date when the next
  // statement reads them. It doesn't run on opening, which leaves stored reminders as they are.
  watch(
    () => details.dueDate,
    (dueDate, before) => {
      if (!dueDate) details.reminders = []
      else if (!before) details.reminders = [FIRST_REMINDER]
    },
    { flush: 'sync' },
  )

  const confirmKey = computed(() => {
    if (stored) return 'common.button.save'
    return furtherDocumentsWillBeUploadedAfterThisOne ? 'common.button.next' : 'common.button.upload'
  })

  const { isLoading: isSaving, busy } = useBusy()

  async function confirm() {
    if (!details.title) return
    const { active, ...result } = details
    // A due date counts only for an important document. The form itself keeps it, so it is back
    // when the user ticks "important" again.
    const dueDate = details.important ? details.dueDate : undefined
    if (stored) return busy(() => save(stored, dueDate))
    closeModal({ ...result, dueDate, reminders: [...details.reminders] })
  }

  /** What was written stays on screen until the server has it. */
  async function save(document: DocumentMetadata, dueDate: Iso | undefined) {
    const { galleryId, filename = '' } = document
    // The title is edited without its extension, so the old one is put back: "plan.v2.pdf" gives
    // ".pdf", and a name without a dot gives nothing.
    const extension = /\.[^.]*$/.exec(filename)?.[0] ?? ''
    const { title, comment, important, reminders, active } = details
    const isSaved = await ZvDocumentCacheService.updateDocument(
      document.groupId || document.firstLevelKey!,
      galleryId,
      title + extension,
      important,
      comment,
      dueDate,
      [...reminders],
      active,
    )
    if (isSaved) closeModal()
  }

  return { details, isEditing: Boolean(stored), confirmKey, isSaving, confirm }
}
