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

/** Asks for a document's details; of several files for one after the other. Gives null when the user doesn't want it. */
export function askDetails(title: string, question: DetailsQuestion, signal: AbortSignal) {
  return inTurn(async () => {
    if (signal.aborted) return null
    return ZvModalService.showDocumentUploadDetails({ ...question, title, isAwaited: true })
  })
}
