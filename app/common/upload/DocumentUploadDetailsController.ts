import { computed, reactive, watch } from 'vue'
import type { DocumentMetadata } from '../documents/DocumentMetadata'
import { ZvDocumentCacheService } from '../documents/ZvDocumentCacheService'
import type { CloseModal } from '../modal/ModalPresenterService'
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
  const details = reactive({
    title: (stored ? stored.filenameWithoutExtension : title) ?? '',
    comment: stored?.comment ?? '',
    important: stored?.important ?? false,
    dueDate: stored?.dueDate,
    reminders: stored?.reminders?.map((reminder) => ({ ...reminder })) ?? [],
    active: stored?.active ?? true,
  })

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

  function confirm() {
    if (!details.title) return
    const { active, ...result } = details
    const dueDate = details.important ? details.dueDate : undefined
    if (!stored) return closeModal({ ...result, dueDate, reminders: [...details.reminders] })
    const { galleryId, filename = '' } = stored
    const extension = /\.[^.]*$/.exec(filename)?.[0] ?? ''
    const { comment, important, reminders } = details
    const groupId = stored.groupId || stored.firstLevelKey!
    // The cache tells how it went.
    void ZvDocumentCacheService.updateDocument(
      groupId,
      galleryId,
      details.title + extension,
      important,
      comment,
      dueDate,
      [...reminders],
      active,
    )
    closeModal()
  }

  return { details, isEditing: Boolean(stored), confirmKey, confirm }
}
