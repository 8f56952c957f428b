import { reactive } from 'vue'
import type { DocumentMetadata } from '../../../../common/documents/DocumentMetadata'
import type { Id } from '../../../../common/records'
import { zvStorage } from '../../../../shell/storage/zvStorage'
import { ZvUpdateService } from '../../../../shell/update/ZvUpdateService'
import type { CachedMessage } from '../data/CachedMessage'

/** What somebody has written and not yet sent. */
export interface MessageDraft {
  /** HTML of the editor, or the text of the plain field. */
  messageContent: string
  quoteMessage?: CachedMessage
  /** On their way, or stored already. */
  addedDocuments: DocumentMetadata[]
}

const KEY = 'newMessage'

/** By the group or article that they belong to. */
function drafts() {
  if (!zvStorage.p[KEY]) zvStorage.set(KEY, {})
  return reactive(zvStorage.p[KEY] as Record<Id, MessageDraft>)
}

function draftOf(key: Id): MessageDraft {
  const all = drafts()
  all[key] ??= { messageContent: '', addedDocuments: [] }
  return all[key] // the live form of what was put there
}

/** The page may close at any time: stored when this returns. */
const save = () => zvStorage.saveNow(KEY)

const clear = () => zvStorage.set(KEY, {})

function start() {
  // A transfer that the end of the last run has cut off never finishes.
  for (const draft of Object.values(drafts()))
    draft.addedDocuments = draft.addedDocuments.filter(({ galleryId }) => galleryId)
  ZvUpdateService.onSignInAndSignOut('message-drafts', clear, clear)
}

export const messageDrafts = { start, draftOf, save }
