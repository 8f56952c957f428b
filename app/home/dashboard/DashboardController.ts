import { computed, onMounted, ref } from 'vue'
import { listState } from '@/ui/blocks/listState'
import { ZvScreenDimensionsService } from '@/ui/screen/ZvScreenDimensionsService'
import { StartService } from '@/shell/session/StartService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { useViewEvents } from '@/shell/viewEvents'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { byActivity, matching } from './recentList'

/** No entry is lower than this, in pixels. */
const ENTRY_HEIGHT = 70

export function useDashboardController() {
  const searchInput = ref('')
  const recentList = computed(() => byActivity(GroupCacheService.getGroupWrappers()))
  const found = computed(() => matching(recentList.value, searchInput.value))

  /** What fills the screen is drawn first, so that it is there sooner. */
  const limit = ref(Math.max(10, Math.ceil(ZvScreenDimensionsService.getScreenDimensions().height / ENTRY_HEIGHT)))
  onMounted(() => setTimeout(() => (limit.value = Infinity), 50))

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
    shownList: computed(() => found.value.slice(0, limit.value)),
    isLoading: computed(() => state.value.loading && !state.value.refreshing),
    error: computed(() => state.value.error),
    doRefresh: () => GroupCacheService.refreshEventsAndGroups(),
  }
}
