import { reactive, toRaw } from 'vue'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import type { Id } from '@/shell/records'
import { zvStorage } from '@/shell/storage/zvStorage'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import type { CachedMessage } from '../data/CachedMessage'

/** What somebody has written and not yet sent. */
export interface MessageDraft {
  /** HTML of the editor, or the text of the plain field. */
  messageContent: string
  quoteMessage?: CachedMessage
  /** On their way, or stored already. */
  addedDocuments: DocumentMetadata[]
}

/** Each draft is stored by itself: what is written in another tab of the browser stays untouched. */
const KEY = 'newMessage/'

/** By the group or article that they belong to. */
const drafts = reactive<Record<Id, MessageDraft>>({})

function draftOf(id: Id): MessageDraft {
  drafts[id] ??= { messageContent: '', addedDocuments: [] }
  return drafts[id] // the live form of what was put there
}

const isEmpty = ({ messageContent, quoteMessage, addedDocuments }: MessageDraft) =>
  !messageContent && !quoteMessage && !addedDocuments.length

/** The page may close at any time: stored when this returns. */
function save() {
  for (const [id, draft] of Object.entries(toRaw(drafts))) {
    const key = KEY + id
    if (!isEmpty(draft)) zvStorage.set(key, draft)
    else if (key in zvStorage.p) zvStorage.set(key, undefined)
  }
}

function clear() {
  for (const id of Object.keys(drafts)) delete drafts[id]
  for (const key of Object.keys(zvStorage.p)) if (key.startsWith(KEY)) zvStorage.set(key, undefined)
}

function start() {
  for (const [key, stored] of Object.entries(zvStorage.p)) {
    if (!key.startsWith(KEY)) continue
    const draft = stored as MessageDraft
    // A transfer that the end of the last run has cut off never finishes.
    draft.addedDocuments = draft.addedDocuments.filter(({ galleryId }) => galleryId)
    drafts[key.slice(KEY.length)] = draft
  }
  ZvUpdateService.onSignInAndSignOut('message-drafts', clear, clear)
}

export const messageDrafts = { start, draftOf, save }
