/*
 * Gathers the title, favourite state and actions of one group for the shared favourite sheet,
 * whose callbacks act on the same wrapper.
 */
import type { SheetAction } from '@/ui/modal/showActions'
import { t } from '@/shell/languages/texts'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { GroupWrapper } from '@/group/GroupWrapper'
import { hideChat } from '@/group/settings/hideChat'
import { titleOf } from '@/group/groupTitle'
import { showFavoriteSheet } from '@/ui/entry/favoriteSheet'

/** Marks a group as a favourite or takes it off, and hides chats. */
export function showGroupSheet(wrapper: GroupWrapper, event: Event) {
  const { group } = wrapper
  // Built for every group, but it takes its place among the actions only when the group is a chat;
  // otherwise that place holds a falsy value.
  const hide: SheetAction = {
    text: t('groupsettings.link.label.hide_rapid_group'),
    icon: 'hide',
    run: () => hideChat(wrapper),
  }
  showFavoriteSheet(
    {
      displayName: titleOf(wrapper),
      favorite: group.favorite,
      toggleFavorite: () => GroupCacheService.markGroupAsFavorite(wrapper),
      actions: [group.rapid && hide],
    },
    event,
  )
}
