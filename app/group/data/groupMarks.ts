import { createSavedMarks } from '@/shell/savedMarks'
import { sameSession, watchSession } from '@/shell/session/sameSession'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { GroupWrapper } from '../GroupWrapper'
import { GroupDataService } from './GroupDataService'
import { mergeGroup } from './groupDerivation'
import { groupLoading } from './groupLoading'
import { groupStore } from './groupStore'

const favorites = createSavedMarks()

/** Makes a group a favourite, or takes it off. The screens show it at once; it goes back when the server refuses. */
async function markGroupAsFavorite(wrapper: GroupWrapper) {
  const { id, favorite: isOn } = wrapper.group
  const isOver = watchSession()
  const begun = Date.now()
  const show = (favorite: boolean) => {
    groupStore.noteChange(id)
    wrapper.group.favorite = favorite
    groupStore.changed()
  }
  try {
    await favorites.toggle(id, {
      isOn,
      show,
      send: (favorite) => GroupDataService.markGroupAsFavorite(id, favorite),
      take: (group) => mergeGroup(group, { doNotAdd: true, begun }),
    })
    return wrapper
  } catch (error) {
    if (isOver()) throw error
    reportFailure(error, 'GroupCacheService: Error marking group as favorite', { tell: true })
    throw error
  }
}

/** Takes a chat off the lists, until somebody writes in it again. When that fails, it comes back. */
async function hideGroup(wrapper: GroupWrapper) {
  groupLoading.hideHere(wrapper)
  try {
    await sameSession(GroupDataService.hideGroup(wrapper.group.id))
  } catch (error) {
    wrapper.isHidden = false // also without a connection
    groupStore.changed()
    void groupLoading.reloadList(true)
    throw error
  }
}

export const groupMarks = { markGroupAsFavorite, hideGroup }
