import { reportFailure } from '@/ui/modal/reportFailure'
import type { SheetAction } from '@/ui/modal/showActions'
import { t } from '@/shell/languages/texts'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { GroupWrapper } from '@/group/GroupWrapper'
import { MessagesCacheService } from '../data/MessagesCacheService'
import { showFavoriteSheet } from '@/ui/entry/favoriteSheet'

async function hideChat({ group, active }: GroupWrapper) {
  if (active) MessagesCacheService.closeGroupConnection()
  try {
    await GroupCacheService.hideGroup(group.id)
  } catch (error) {
    reportFailure(error, 'GroupEntityController: An error occurred hiding the rapid group', { tell: true })
  }
}

/** Marks a group as a favourite or takes it off, and hides chats. */
export function showGroupSheet(wrapper: GroupWrapper, event: Event) {
  const { displayName, group } = wrapper
  const hide: SheetAction = {
    text: t('groupsettings.link.label.hide_rapid_group'),
    icon: 'hide',
    run: () => hideChat(wrapper),
  }
  showFavoriteSheet(
    {
      displayName,
      favorite: group.favorite,
      toggleFavorite: () => GroupCacheService.markGroupAsFavorite(wrapper),
      actions: [group.rapid && hide],
    },
    event,
  )
}
