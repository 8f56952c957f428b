import type { Id } from '@/shell/records'

export interface DocumentGroup {
  displayName: string
  group: { rapid?: boolean }
  isCurrentUserGroupOwner?: boolean
}
interface DocumentChannel {
  channel: { name: string }
}

interface DocumentParents {
  getGroupWrapper(groupId: Id): DocumentGroup | undefined
  /** Everybody who can see the group's documents. */
  getGroupMembers(groupId: Id): { userIds: Id[]; userGroupIds: Id[] }
  getChannelWrapper(channelId: Id): DocumentChannel | undefined
  existsCachedEvent(groupId: Id, eventId: Id): boolean
}

/** What documents belong to, as far as the app holds it. The features lie above; each puts its part in at the start. */
export const documentParents: DocumentParents = {
  getGroupWrapper: () => undefined,
  getGroupMembers: () => ({ userIds: [], userGroupIds: [] }),
  getChannelWrapper: () => undefined,
  existsCachedEvent: () => false,
}
