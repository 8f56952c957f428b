import type { Id, Iso, Ms, Restriction } from '@/shell/records'

export interface GroupOptions {
  /** "0" to "6" of the organisation's seven background colours, or "-1" for white. */
  color: string
  /** Only owners and members with extended rights write. */
  messageCreateByOwnerOnly: boolean
  /** Members with extended rights may add members, too. */
  groupInvitationByAnyUser: boolean
  /** Members with extended rights may create events, too. */
  eventCreationByAnyUser: boolean
}

/** What the owners of a group can change, beside its people. */
export interface GroupDetails {
  /** Empty in chats. */
  name: string
  description: string
  options?: GroupOptions
}

export interface Group extends GroupDetails {
  id: Id
  /** Members. */
  readerRestriction: Restriction
  /** Members with extended rights: those that the options grant. */
  authorRestriction: Restriction
  /** Owners; in a chat everybody. */
  ownerRestriction: Restriction
  /** A chat between a few people, without a name. */
  rapid: boolean
  /** Its chat begins without a welcome. */
  one2one?: boolean
  managed: boolean
  favorite: boolean
  createdAt: Iso
  creationDate: Ms
  createdBy: Id
  lastModifiedBy: Id
  /** Changes with every change of the record; only compared for equality. */
  lastModified: Iso
}

export interface Quote {
  id: Id
  userId: Id
  content: string
  messageType: MessageType
  documentEmbeddedGalleryIds: Id[]
  imageEmbeddedGalleryIds: Id[]
}

/** A message as others quote it. It can hold more, such as what this device has of its files. */
export const quoteOf = ({
  id,
  userId,
  content,
  messageType,
  documentEmbeddedGalleryIds = [],
  imageEmbeddedGalleryIds = [],
}: Pick<Quote, 'id' | 'userId' | 'content' | 'messageType'> & Partial<Quote>): Quote => ({
  id,
  userId,
  content,
  messageType,
  documentEmbeddedGalleryIds,
  imageEmbeddedGalleryIds,
})

/** What is left of a quote when its message was deleted. */
export const emptyQuote = ({ id, userId }: Pick<Quote, 'id' | 'userId'>) =>
  quoteOf({ id, userId, content: '', messageType: 'TEXT' })

export const isEmptyQuote = (quote: Pick<Quote, 'messageType' | 'content'> & Partial<Quote>) =>
  quote.messageType === 'TEXT' &&
  !quote.content &&
  !quote.documentEmbeddedGalleryIds?.length &&
  !quote.imageEmbeddedGalleryIds?.length

type MessageType = 'TEXT' | 'IMAGE' | 'DOCUMENT' | 'VOICE'

export interface ChatMessage {
  id: Id
  /** The sender's own number of the message: tells an echo from a new message. */
  cmId?: number | string
  userId: Id
  /** TEXT: HTML. Others: a gallery id. System messages: JSON of {type, value}. */
  content: string
  messageType: MessageType
  systemMessage: boolean
  creationDate: Ms
  languageScore?: { isoCode639_1: string }
  documentEmbeddedGalleryIds?: Id[]
  imageEmbeddedGalleryIds?: Id[]
  quote?: Quote
}
