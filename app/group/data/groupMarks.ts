import type { Id } from '@/shell/records'
import { createSavedMarks } from '@/shell/savedMarks'
import { sameSession, watchSession } from '@/shell/session/sameSession'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { GroupWrapper } from '../GroupWrapper'
import { GroupDataService } from './GroupDataService'
import { mergeGroup } from './groupDerivation'
import * as groupLoading from './groupLoading'
import * as groupStore from './groupStore'

const favorites = createSavedMarks({
  name: 'group',
  async send(favorite: boolean, id: Id) {
    const begun = Date.now()
    return { begun, group: await GroupDataService.markGroupAsFavorite(id, favorite) }
  },
  take: ({ begun, group }) => mergeGroup(group, { doNotAdd: true, begun }),
  show(favorite, id) {
    const held = groupStore.find(id)
    if (held) show(held, favorite)
  },
})

function show({ group }: GroupWrapper, favorite: boolean) {
  groupStore.noteChange(group.id)
  group.favorite = favorite
  groupStore.changed()
}

/** Makes a group a favourite, or takes it off. The screens show it at once; it goes back when the server refuses. */
export async function markGroupAsFavorite(wrapper: GroupWrapper) {
  const { id, favorite: isOn } = wrapper.group
  const isOver = watchSession()
  try {
    await favorites.toggle(id, isOn, (favorite) => show(wrapper, favorite))
    return wrapper
  } catch (error) {
    if (isOver()) throw error
    reportFailure(error, 'GroupCacheService: Error marking group as favorite', { tell: true })
    throw error
  }
}

/** Takes a chat off the lists, until somebody writes in it again. When that fails, it comes back. */
export async function hideGroup(wrapper: GroupWrapper) {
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

export const startGroupMarks = favorites.start
