import { reactive, toRaw } from 'vue'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import * as attachedFiles from '@/document/upload/attachedFiles'
import type { DocumentForUploadResult } from '@/document/upload/DocumentForUploadResult'
import * as latePhoto from '@/document/upload/latePhoto'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { emptyQuote } from '@/group/Group'
import { appEvents, type AppEvents } from '@/shell/events'
import type { Id } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { writtenWords } from '@/shell/session/writtenWords'
import { zvStorage } from '@/shell/storage/zvStorage'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import type { CachedMessage } from '../data/CachedMessage'
import { drawNumber } from '../data/messageRules'
import * as messageStore from '../data/messageStore'
import { unsentMessages } from '../data/unsentMessages'
import { hasContent, messageOf } from './draftText'

/** What somebody has written and not yet sent. */
export interface MessageDraft {
  /** HTML of the editor, or the text of the plain field. */
  messageContent: string
  quoteMessage?: CachedMessage
  /** Stored already, on their way, or waiting for a line. */
  addedDocuments: DocumentMetadata[]
  /** A voice message that was recorded here; `keptFiles` has it. */
  recording?: { filename: string; keptAs: string }
  /** The number of its message. The server takes what two tabs send of one draft for one message. */
  cmId?: string
  /** Whether its group is a chat; the comment on a post has no group. */
  rapid?: boolean
}

/** Each draft is stored by itself: what is written in another tab of the browser stays untouched. */
const KEY = 'newMessage/'

/** By the group or article that they belong to. */
const drafts = reactive<Record<Id, MessageDraft>>({})

export function draftOf(id: Id): MessageDraft {
  drafts[id] ??= { messageContent: '', addedDocuments: [] }
  return drafts[id] // the live form of what was put there
}

const isEmpty = ({ messageContent, quoteMessage, addedDocuments, recording }: MessageDraft) =>
  !hasContent(messageContent) && !quoteMessage && !addedDocuments.length && !recording

/** Stores all drafts before it returns: the page may close at any time. */
export function save() {
  if (!writtenWords.areKept()) return
  for (const [id, draft] of Object.entries(toRaw(drafts))) {
    const key = KEY + id
    if (!isEmpty(draft)) {
      draft.rapid ??= GroupCacheService.getGroupWrapper(id)?.group.rapid
      draft.cmId ??= drawNumber(messageStore.listOf(id), UserService.getUserId())
      zvStorage.set(key, draft)
    } else if (key in zvStorage.p) zvStorage.set(key, undefined)
  }
}

const isLasting = ({ galleryId, keptAs }: DocumentMetadata) => Boolean(galleryId || keptAs)

/** What is stored of a draft. Its words and files don't get lost for a part beside them that is damaged. */
function read(id: Id): MessageDraft {
  const stored = (zvStorage.p[KEY + id] ?? {}) as Partial<MessageDraft>
  const { messageContent, quoteMessage, addedDocuments, recording, cmId, rapid } = stored
  return {
    messageContent: typeof messageContent === 'string' ? messageContent : '',
    quoteMessage: quoteMessage?.id ? quoteMessage : undefined,
    addedDocuments: [addedDocuments].flat().filter((file) => file && isLasting(file)) as DocumentMetadata[],
    recording: recording?.keptAs ? recording : undefined,
    cmId,
    rapid,
  }
}

/** Drops a draft that was sent: the browser can end when the message is stored, and the draft still there. */
function forgetSent(id: Id) {
  const { cmId, messageContent } = read(id)
  if (unsentMessages.cameFrom(id, cmId, messageOf(messageContent))) zvStorage.set(KEY + id, undefined)
}

const isSame = (one: DocumentMetadata, other: DocumentMetadata) =>
  other.galleryId ? one.galleryId === other.galleryId : one.keptAs === other.keptAs
/** Whoever sends the message uploads what wasn't stored when its page was closed. */
const waiting = ({ uploadInProgress: _isOld, uploadProgressInPercent: _percent, ...file }: DocumentMetadata) => file

/** Takes over what is stored: of the last run or session, or just written in another tab. */
function restore(id: Id) {
  const draft = draftOf(id)
  const stored = read(id)
  const own = draft.addedDocuments
  const addedDocuments = stored.addedDocuments.map((file) => own.find((other) => isSame(other, file)) ?? waiting(file))
  Object.assign(draft, stored, { addedDocuments })
}

function restoreAll() {
  const stored = Object.keys(zvStorage.p).filter((key) => key.startsWith(KEY))
  for (const id of new Set([...Object.keys(drafts), ...stored.map((key) => key.slice(KEY.length))])) {
    forgetSent(id)
    restore(id)
  }
}

/** Nobody answers to words that have been taken back. */
function emptyQuotes({ messageIds }: AppEvents['update:deleted-message-entry']) {
  for (const draft of Object.values(drafts)) {
    const { quoteMessage: quoted } = draft
    if (!quoted || !messageIds.includes(quoted.id)) continue
    draft.quoteMessage = { ...emptyQuote(quoted), creationDate: quoted.creationDate, systemMessage: false }
    save()
  }
}

/** Nobody can send it any more. */
export function drop(id: Id) {
  zvStorage.set(KEY + id, undefined)
  restore(id)
}

/** The photo goes to the server with the message. */
function addPhoto(id: Id, photo: DocumentForUploadResult) {
  draftOf(id).addedDocuments.push(attachedFiles.attach(photo))
  save()
}

export function start() {
  restoreAll()
  latePhoto.takeFor('draft', addPhoto)
  appEvents.on('update:deleted-message-entry', emptyQuotes)
  zvStorage.onWrittenElsewhere(KEY, restore)
  ZvUpdateService.onSignInAndSignOut('message-drafts', restoreAll, restoreAll)
}

/** Whether somebody has begun to write there. */
export const isWritten = (id: Id) => Boolean(drafts[id] && !isEmpty(drafts[id]))

/** The groups with a draft, and whether each is a chat. */
export const groups = () =>
  Object.entries(drafts).flatMap(([id, { rapid }]) => (rapid === undefined ? [] : [[id, rapid] as const]))
