import { ref } from 'vue'
import type { DocumentReminder } from '../data/DocumentMetadata'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { createQueue } from '@/shell/createQueue'
import type { Iso } from '@/shell/records'

/** What the uploader says about a document. */
export interface DocumentDetailsResult {
  title: string
  comment?: string
  important?: boolean
  dueDate?: Iso
  reminders?: DocumentReminder[]
}
export interface DetailsQuestion {
  showImportantFlag?: boolean
  hideCommentInputField?: boolean
  optionalGroupName?: string
}

const inTurn = createQueue()
/** Files of one choice come here one by one, some while the first is being asked about. */
const waiting = ref(0)

/** Asks for a document's details; of several files for one after the other. Gives null when the user doesn't want it. */
export function askDetails(title: string, question: DetailsQuestion, signal: AbortSignal) {
  waiting.value++
  return inTurn(async () => {
    waiting.value--
    if (signal.aborted) return null
    return ZvModalService.showDocumentUploadDetails({
      ...question,
      title,
      furtherDocumentsWillBeUploadedAfterThisOne: () => waiting.value > 0,
      isAwaited: true,
    })
  })
}
