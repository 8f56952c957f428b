import type { Id } from '@/shell/records'
import { tellIfImpossible } from '@/ui/modal/tellIfImpossible'
import { GroupCacheService } from './data/GroupCacheService'
import type { GroupWrapper } from './GroupWrapper'

/** Whether the user may write in a chat. */
export const mayWrite = ({
  oneToOneAndMemberDeactivated,
  isCurrentUserGroupOwner,
  isCurrentUserGroupAuthor,
  group,
}: GroupWrapper) =>
  !oneToOneAndMemberDeactivated &&
  Boolean(isCurrentUserGroupOwner || isCurrentUserGroupAuthor || !group.options?.messageCreateByOwnerOnly)

/** The group's settings can have changed while somebody was writing. Whoever isn't in it any more is told of that instead. */
export const tellIfClosed = (error: unknown, groupId: Id) =>
  tellIfImpossible(error, async () => {
    const now = await GroupCacheService.getOrLoadGroupWrapper(groupId, true).catch(() => undefined)
    return !now || mayWrite(now)
  })
