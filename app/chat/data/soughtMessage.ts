import { shallowRef } from 'vue'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { ChangedGroup } from '@/group/GroupWrapper'
import type { Id } from '@/shell/records'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'

interface Sought {
  groupId: Id
  messageId: Id
}
const sought = shallowRef<Sought>()

/** To be called on the way to a chat. One that isn't open yet takes the message when its own list has begun anew. */
function seek(groupId: Id, messageId: Id) {
  const { activeGroupWrapper } = GroupCacheService.getGroupsMetaData()
  if (activeGroupWrapper?.group.id === groupId) return void (sought.value = { groupId, messageId })
  let isWaiting = true
  const opened = (data: unknown) => {
    const isThere = (data as ChangedGroup).newActiveGroupWrapper.group.id === groupId
    if (isWaiting && isThere) sought.value = { groupId, messageId }
    isWaiting = false
  }
  ZvUpdateService.onChangeGroup('sought-message', opened, true)
}

/** The message to which somebody is led in its chat, until the chat shows it. */
export const soughtMessage = {
  seek,
  of: (groupId: Id) => (sought.value?.groupId === groupId ? sought.value.messageId : undefined),
  reached: () => void (sought.value = undefined),
}
