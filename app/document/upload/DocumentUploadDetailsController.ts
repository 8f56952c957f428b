import { is } from 'quasar'
import { computed, watch } from 'vue'
import type { DocumentMetadata } from '../data/DocumentMetadata'
import { ZvDocumentCacheService } from '../data/ZvDocumentCacheService'
import { chosenReminders } from '@/ui/date-choice/chosenReminders'
import { useEditor } from '@/ui/modal/useEditor'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import type { DetailsQuestion, DocumentDetailsResult } from './askDetails'

export interface DocumentUploadDetailsParameters extends DetailsQuestion {
  /** A stored document: the dialog changes it. */
  documentMetaData?: DocumentMetadata
  /** The proposed title of a new document. */
  title?: string
  /** Another file will be asked for next. */
  furtherDocumentsWillBeUploadedAfterThisOne?: boolean
}

const FIRST_REMINDER = { hours: 48 }

const detailsOf = (document?: DocumentMetadata, title = '') => ({
  title: (document ? document.filenameWithoutExtension : title) ?? '',
  comment: document?.comment ?? '',
  important: document?.important ?? false,
  dueDate: document?.dueDate,
  reminders: chosenReminders(document?.reminders),
  active: document?.active ?? true,
})
type Details = ReturnType<typeof detailsOf>

/** Puts what the user has changed over what others have changed meanwhile. */
function merge(details: Details, before: Details, current: Details) {
  const merged = { ...current, ...details }
  for (const key of Object.keys(current) as (keyof Details)[])
    Object.assign(merged, { [key]: (is.deepEqual(details[key], before[key]) ? current : details)[key] })
  return merged
}

/** Saves the details. False when it wasn't possible, which the user knows. */
async function save(document: DocumentMetadata, details: Details, before: Details) {
  const { galleryId } = document
  const groupId = document.groupId || document.firstLevelKey!
  await ZvDocumentCacheService.refreshAllDocuments(true, galleryId)
  const current = ZvDocumentCacheService.findDocument(groupId, galleryId) ?? document
  const { title, important, comment, dueDate, reminders, active } = merge(details, before, detailsOf(current))
  const extension = /\.[^.]*$/.exec(current.filename ?? '')?.[0] ?? ''
  const changes = [title + extension, important, comment, important ? dueDate : undefined, reminders, active] as const
  return ZvDocumentCacheService.updateDocument(groupId, galleryId, ...changes)
}

export function useDocumentUploadDetailsController(
  { documentMetaData: stored, title, furtherDocumentsWillBeUploadedAfterThisOne }: DocumentUploadDetailsParameters,
  closeModal: CloseModal<DocumentDetailsResult>,
) {
  const before = detailsOf(stored, title)
  const editor = useEditor<Details, DocumentDetailsResult | null>({
    name: 'DocumentUploadDetailsController',
    record: before,
    async save(copy) {
      const { title, comment, important, dueDate, reminders } = copy
      if (!title) return undefined
      if (stored) return (await save(stored, copy, before)) ? null : undefined
      return { title, comment, important, dueDate: important ? dueDate : undefined, reminders }
    },
    closeModal: (result) => closeModal(result ?? undefined),
  })
  const details = editor.copy

  watch(
    () => details.dueDate,
    (dueDate, last) => {
      if (!dueDate) details.reminders = []
      else if (!last) details.reminders = [FIRST_REMINDER]
    },
    { flush: 'sync' },
  )

  const confirmKey = computed(() => {
    if (stored) return 'common.button.save'
    return furtherDocumentsWillBeUploadedAfterThisOne ? 'common.button.next' : 'common.button.upload'
  })

  return { editor, details, isEditing: Boolean(stored), confirmKey }
}
