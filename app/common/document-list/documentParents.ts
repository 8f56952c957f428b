import type { DocumentRead } from '../documents/DocumentMetadata'
import type { Id } from '../records'

export interface DocumentGroup {
  displayName: string
  group: { rapid?: boolean }
  isCurrentUserGroupOwner?: boolean
}
interface DocumentChannel {
  channel: { name: string }
}

/** What the statistic of a document's readers needs. The operations give the new list. */
export interface ReadStatistic {
  users: DocumentRead[]
  headerTranslationKey: string
  doneTranslationKey: string
  notDoneTranslationKey: string
  notDoneYetTranslationKey: string
  /** With those who haven't opened it. */
  showTopButtonBar: boolean
  allowOverwriteReads: boolean
  refresh(): Promise<DocumentRead[] | undefined>
  putAsRead(userId: Id): Promise<DocumentRead[] | undefined>
  putAsUnread(userId: Id): Promise<DocumentRead[] | undefined>
  optionalAllUserIds?: Id[]
  optionalAllUserGroupIds?: Id[]
}

interface DocumentParents {
  getGroupWrapper(groupId: Id): DocumentGroup | undefined
  /** Everybody who can see the group's documents. */
  getGroupMembers(groupId: Id): { userIds: Id[]; userGroupIds: Id[] }
  getChannelWrapper(channelId: Id): DocumentChannel | undefined
  existsCachedEvent(groupId: Id, eventId: Id): boolean
  /** Nobody is offered the statistic while there is none. */
  showReadStatistic?(statistic: ReadStatistic): unknown
}

/** What documents belong to, as far as the app holds it. The features lie above; each puts its part in at the start. */
export const documentParents: DocumentParents = {
  getGroupWrapper: () => undefined,
  getGroupMembers: () => ({ userIds: [], userGroupIds: [] }),
  getChannelWrapper: () => undefined,
  existsCachedEvent: () => false,
}
