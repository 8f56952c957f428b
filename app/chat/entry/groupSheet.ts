import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ZvActionSheetService } from '@/ui/modal/ZvActionSheetService'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { GroupWrapper } from '@/group/GroupWrapper'
import { MessagesCacheService } from '../data/MessagesCacheService'
import { showFavoriteSheet } from '@/ui/entry/favoriteSheet'

async function hideChat({ group, active }: GroupWrapper) {
  if (active) MessagesCacheService.closeGroupConnection()
  try {
    await GroupCacheService.hideGroup(group.id)
  } catch (error) {
    if (ServerErrorService.handleError(error)) return
    zvRemoteLogger.error('GroupEntityController: An error occurred hiding the rapid group', error)
    NotificationFactory.unexpectedError()
  }
}

/** Marks a group as a favourite or takes it off, and hides chats. */
export function showGroupSheet(wrapper: GroupWrapper, event: Event) {
  const { displayName, group } = wrapper
  const hide = ZvActionSheetService.addButton(t('groupsettings.link.label.hide_rapid_group'), 'zv-sheet-icon--hide')
  showFavoriteSheet(
    {
      displayName,
      favorite: group.favorite,
      toggleFavorite: () => GroupCacheService.markGroupAsFavorite(wrapper),
      actions: group.rapid ? [{ button: hide, run: () => hideChat(wrapper) }] : [],
    },
    event,
  )
}
