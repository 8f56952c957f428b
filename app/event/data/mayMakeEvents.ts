import type { GroupWrapper } from '@/group/GroupWrapper'

/** Whether the user may create and change the events of a group. */
export const mayMakeEvents = ({ isCurrentUserGroupOwner, isCurrentUserGroupAuthor, group }: GroupWrapper) =>
  isCurrentUserGroupOwner || (isCurrentUserGroupAuthor && group.options?.eventCreationByAnyUser)
