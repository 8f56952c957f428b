import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import type { Id } from '@/shell/records'
import { sameSession } from '@/shell/session/sameSession'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'
import type { GroupWrapper } from '../GroupWrapper'
import { GroupDataService } from './GroupDataService'
import { mergeGroup } from './groupDerivation'
import { groupLoading } from './groupLoading'
import { groupStore } from './groupStore'

/** Makes a group a favourite, or takes it off. The screens show it at once; it goes back when the server refuses. */
async function markGroupAsFavorite(wrapper: GroupWrapper) {
  const { id, favorite: before } = wrapper.group
  const session = UserService.getSession()
  const begun = Date.now()
  const show = (favorite: boolean) => {
    groupStore.noteChange(id)
    wrapper.group.favorite = favorite
    groupStore.changed()
  }
  show(!before)
  try {
    return mergeGroup(await sameSession(GroupDataService.markGroupAsFavorite(id, !before)), { begun })
  } catch (error) {
    if (session !== UserService.getSession()) throw error
    show(before)
    if (!ServerErrorService.handleError(error)) {
      zvRemoteLogger.error('GroupCacheService: Error marking group as favorite', error)
      NotificationFactory.unexpectedError()
    }
    throw error
  }
}

/** Takes a chat off the lists, until somebody writes in it again. When that fails, it comes back. */
async function hideGroup(groupId: Id) {
  groupLoading.dropGroup(groupId, false)
  try {
    await sameSession(GroupDataService.hideGroup(groupId))
  } catch (error) {
    void groupLoading.reloadList(true)
    throw error
  }
}

export const groupMarks = { markGroupAsFavorite, hideGroup }
