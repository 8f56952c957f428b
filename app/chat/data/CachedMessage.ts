import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import type { Id, Ms } from '@/shell/records'
import type { SmallProfile } from '@/user/data/User'
import type { ChatMessage, Quote } from '@/group/Group'

/** Screens don't tell those apart that share their key. */
export const MessageSendState = {
  SENDING: { key: 1, state: 'sending' },
  /** Another tab of the browser sends it. */
  SENDING_ELSEWHERE: { key: 1, state: 'sending_elsewhere' },
  SENT: { key: 2, state: 'sent' },
  RECEIVED: { key: 2, state: 'received_from_websocket' },
  DELETING: { key: 3, state: 'deleting' },
  ERROR: { key: -1, state: 'error' },
} as const
export type MessageSendState = (typeof MessageSendState)[keyof typeof MessageSendState]

/** The file of a message: its record in the document cache, or what we know of our own file until the server has it. */
export type MessageDocument = Partial<DocumentMetadata> & {
  message?: boolean
  voice?: boolean
  /** Name of a file that was picked in a browser. */
  filepath?: string
}

/** What is derived from other caches to show a message or a quote. */
interface MessageDisplay {
  /** Of the author; for a system message of who caused it. Not stored, since the users are. */
  smallProfile?: SmallProfile
  addedDocuments?: DocumentMetadata[]
  imageUrl?: string
  messageDocumentMetaData?: MessageDocument
  documentMetaDataAlreadyDeleted?: boolean
  documentMetaDataCouldNotBeLoaded?: boolean
  voiceUrl?: string
}

export interface CachedQuote extends Quote, MessageDisplay {}

/** A line of a chat as this device holds it. */
export interface CachedMessage extends Omit<ChatMessage, 'cmId' | 'quote'>, MessageDisplay {
  cmId?: string | number
  quote?: CachedQuote
  /** Of own messages, and of any message that is being deleted. */
  state?: MessageSendState
  /** Written on this device. */
  selfSubmitted?: boolean
  /** Set for two seconds after the server has the message. */
  justSent?: boolean
  /** The message was sent again by itself; that happens only once. */
  retry?: boolean
  /** It has found no server, and goes out when there is one again. */
  isCutOff?: boolean
  /** The server doesn't want it, or its writer has let it wait: it is sent again only when its writer says so. */
  isRefused?: boolean
  /** Its writer has said that it goes out, however late. */
  isMeant?: boolean
  /** The session has ended when it was sent. After the sign-in it goes out once more. */
  hasEndedSession?: boolean
  triggeringUserId?: Id
  /** What the server has told in a system message; the content is the sentence for it. */
  payload?: string
  /** A system message about an event. */
  eventMessage?: boolean
  /** A system message that only tells this app to refresh something. */
  shouldBeFiltered?: boolean
  /** The first one of its day. */
  newDay?: boolean
  /** The first one that the user hasn't seen. */
  isNewMessage?: boolean
}

/** Messages that are missing in the middle of a list: those after `lastId`, between two moments. */
export interface Skipped {
  lastId: Id
  from: Ms
  to: Ms
}

export interface GroupMessageCache {
  /** Oldest first. Replaced with each change, so take it anew from here. */
  cachedSubmittedOrReceivedMessages: CachedMessage[]
  moreOldMessagesAvailable: boolean
  /** So many messages are new that only their beginning was loaded, and the newest ones: what lies between is missing. */
  skipped?: Skipped
  firstNewMessage?: CachedMessage
}

export type MessagesLoadingStatus =
  | 'messages_loading'
  | 'messages_refreshing'
  | 'messages_loaded'
  | 'messages_loading_error'
