import { shallowRef, watchEffect } from 'vue'
import { router } from '@/shell/router'
import { GroupCacheService } from './data/GroupCacheService'
import type { GroupWrapper } from './GroupWrapper'

export const isGroupOnScreen = () => String(router.currentRoute.value.name).startsWith('home.main.group')

/**
 * The open group. Screens that are kept while another one is in front go on showing the group that was open last, also when
 * the next one has been chosen and isn't on screen yet.
 */
export function useShownGroup() {
  const shown = shallowRef<GroupWrapper>()
  watchEffect(() => {
    const { activeGroupWrapper } = GroupCacheService.getGroupsMetaData()
    if (activeGroupWrapper && isGroupOnScreen()) shown.value = activeGroupWrapper
  })
  return shown
}
