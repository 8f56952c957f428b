import type { TextKey } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import type { UserGroup, UserWrapper } from '../data/User'

/** What the caller of the picker wants; it applies the result itself. */
export interface AddUsersParameters {
  titleKey?: TextKey
  /** User groups can be picked, too. */
  selectUserGroupsEnabled?: boolean
  /** These people show as taken. The notice that tells so gets `userDisplayName`. */
  alreadyIncludedUserIds?: Id[]
  alreadyIncludedUserGroupIds?: Id[]
  alreadyInUserListKey?: TextKey
  /** These people can be picked one by one; picking all who were found passes them over. */
  pickedSinglyUserIds?: Id[]
  /** These people are picked from the start. */
  pickedUsers?: PickedUser[]
  pickedUserGroups?: UserGroup[]
  /** People who don't use the app yet can be created. */
  currentUserMayInviteOtherNotRegisteredUsers?: boolean
  canInviteHimself?: boolean
  /** The cross is a way back to an earlier step. */
  showBackInsteadOfCancelButton?: boolean
  nextStepButtonKeyIfEmptyList?: TextKey
  nextStepButtonKeyIfNotEmptyList?: TextKey
  disableNextStepButtonIfEmptyList?: boolean
  /** Mostly one person is wanted: a press on a name is the answer, and the circles beside the names pick several. */
  isMostlyOne?: boolean
  /** All who are picked get something, those in user groups one by one: the button doesn't count these groups as people. */
  areRecipients?: boolean
  /** How many people may be picked, and what to say at one more. User groups don't count. */
  maxNewMembersCount?: number
  maxNewMembersCountReachedMessage?: string
}

export interface PickedUser {
  userId: Id
  firstname?: string
  lastname?: string
  userDisplayName: string
  userWrapper: UserWrapper
}

/** In the order in which they were picked. */
export interface AddUsersResult {
  users: PickedUser[]
  userGroups: UserGroup[]
}
