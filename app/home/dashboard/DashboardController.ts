import { computed, ref } from 'vue'
import { listState } from '@/ui/blocks/listState'
import { StartService } from '@/shell/session/StartService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { useViewEvents } from '@/shell/viewEvents'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { byActivity, matching } from './recentList'

export function useDashboardController() {
  const searchInput = ref('')
  const recentList = computed(() => byActivity(GroupCacheService.getGroupWrappers()))
  const state = computed(() => listState(GroupCacheService.getGroupsMetaData().groupsLoadingState))
  const clearSearch = () => void (searchInput.value = '')

  const resumed = () => {
    clearSearch()
    void GroupCacheService.refreshLatestMessagesForGroupsIfDirty()
  }
  ZvUpdateService.onResumeOrOnline('dashboard', resumed, true)
  useViewEvents({
    entered() {
      StartService.onAppStartLoggedIn()
      void GroupCacheService.refreshLatestMessagesForGroupsIfDirty()
    },
    left: clearSearch,
  })

  return {
    searchInput,
    recentList,
    shownList: computed(() => matching(recentList.value, searchInput.value)),
    isLoading: computed(() => state.value.loading && !state.value.refreshing),
    error: computed(() => state.value.error),
    doRefresh: () => GroupCacheService.refreshEventsAndGroups(),
  }
}
