import { computed, reactive, watch } from 'vue'
import { useBusy } from '@/ui/blocks/busy'
import type { DocumentMetadata } from '../data/DocumentMetadata'
import { ZvDocumentCacheService } from '../data/ZvDocumentCacheService'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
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

  const { isLoading: isSaving, busy } = useBusy()

  async function confirm() {
    const { title, comment, important, reminders } = details
    if (!title) return
    const dueDate = important ? details.dueDate : undefined
    const result = { title, comment, important, dueDate, reminders: [...reminders] }
    if (stored) await busy(() => save(stored, result))
    else closeModal(result)
  }

  /** What was written stays on screen until the server has it. */
  async function save(document: DocumentMetadata, result: DocumentDetailsResult) {
    const { title, important = false, comment, dueDate, reminders } = result
    const extension = /\.[^.]*$/.exec(document.filename ?? '')?.[0] ?? ''
    const groupId = document.groupId || document.firstLevelKey!
    const changes = [title + extension, important, comment, dueDate, reminders, details.active] as const
    if (await ZvDocumentCacheService.updateDocument(groupId, document.galleryId, ...changes)) closeModal()
  }

  return { details, isEditing: Boolean(stored), confirmKey, isSaving, confirm }
}
