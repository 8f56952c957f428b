/** The files of a draft. */
import { toRaw } from 'vue'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import type { Id } from '@/shell/records'
import type { DetailsQuestion } from '@/document/upload/askDetails'
import * as attachedFiles from '@/document/upload/attachedFiles'
import { DocumentActionSheetUploadService } from '@/document/upload/DocumentActionSheetUploadService'
import type { DocumentForUploadResult } from '@/document/upload/DocumentForUploadResult'
import * as keptFiles from '@/document/upload/keptFiles'
import { pickFiles } from '@/document/upload/pickFiles'
import { Config } from '@/shell/config'
import { UserService } from '@/shell/session/UserService'
import type { GroupWrapper } from '@/group/GroupWrapper'
import * as messageDrafts from './messageDrafts'
import type { MessageDraft } from './messageDrafts'

/** Where the files go: to a group's chat or to the comments of a channel. */
interface Place {
  groupWrapper?: GroupWrapper
  channelId?: Id
}

/** Keys for the list on screen: a record's id changes when it is stored. */
const keys = new WeakMap<DocumentMetadata, number>()
let lastKey = 0
export function keyOf(record: DocumentMetadata) {
  const raw = toRaw(record)
  if (!keys.has(raw)) keys.set(raw, ++lastKey)
  return keys.get(raw)
}

/** Gives nothing when the user doesn't choose. */
export async function choose(draft: Id, clickEvent: Event) {
  const { showDocumentActionSheetWithCameraDirectionBack: pick } = DocumentActionSheetUploadService
  if (Config.isMobileOrTablet) return pick(false, clickEvent, { draft })
  return pickFiles(
    { multipleUpload: true, cropImages: true },
    'MessageFooterController: Error opening the upload dialog',
  )
}

const placeOf = ({ groupWrapper, channelId }: Place) => ({ groupId: groupWrapper?.group.id, channelId })

/** Puts files into the draft at once: whoever sends it means them too, however long they take to get ready. */
export function add(draft: MessageDraft, place: Place, picked: DocumentForUploadResult[]) {
  const { isCurrentUserGroupOwner, displayName } = place.groupWrapper ?? {}
  const details = { showImportantFlag: isCurrentUserGroupOwner, optionalGroupName: displayName }
  for (const file of picked) {
    draft.addedDocuments.push(attachedFiles.attach(file))
    void upload(draft, place, draft.addedDocuments.at(-1)!, picked.length === 1 ? details : undefined)
  }
  messageDrafts.save()
}

/** Uploads a file of the draft, whichever is on screen when it is done. */
async function upload(draft: MessageDraft, place: Place, record: DocumentMetadata, details?: DetailsQuestion) {
  if (!UserService.signedIn()) return // the session has ended by itself
  if (await attachedFiles.uploadAhead(record, placeOf(place), details)) messageDrafts.save()
  else remove(draft, record)
}

function remove(draft: MessageDraft, record: DocumentMetadata) {
  if (!draft.addedDocuments.some((other) => toRaw(other) === toRaw(record))) return
  draft.addedDocuments = draft.addedDocuments.filter((other) => toRaw(other) !== toRaw(record))
  messageDrafts.save()
  void keptFiles.dropForgotten()
}

/** The user has thought better of a file. */
export function withdraw(draft: MessageDraft, place: Place, record: DocumentMetadata) {
  remove(draft, record)
  attachedFiles.withdraw(record, placeOf(place))
}
