import type { Id } from '@/shell/records'
import type { UserWrapper } from '@/user/data/User'

/** Somebody whose account was created just now. */
export interface Invited {
  invitedUserWrapper: UserWrapper
}

/** A group as far as its owner passes on the codes of its members. */
export interface InvitingGroup {
  group: { id: Id }
  isCurrentUserGroupOwner?: boolean
}

/** Somebody who hasn't registered yet, and the code if it is known already. */
export interface InviteeParameters {
  userWrapper?: UserWrapper
  /** The id of the invited person, in place of the record. */
  userId?: Id
  code?: string
  /** The group as whose owner the user invites, for want of the right to invite everywhere. */
  groupWrapper?: InvitingGroup
}

export interface InviteesParameters {
  /** Those who are registered are left out. */
  invitedUserWrappers: UserWrapper[]
}
