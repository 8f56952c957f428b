import { shallowRef, watchEffect } from 'vue'
import { GroupCacheService } from './data/GroupCacheService'
import type { GroupWrapper } from './GroupWrapper'

/** The open group. Screens that are kept while another one is in front go on showing the group that was open last. */
export function useShownGroup() {
  const shown = shallowRef<GroupWrapper>()
  watchEffect(() => {
    const { activeGroupWrapper } = GroupCacheService.getGroupsMetaData()
    if (activeGroupWrapper) shown.value = activeGroupWrapper
  })
  return shown
}
