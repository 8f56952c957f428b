import { computed, ref, shallowRef, useTemplateRef } from 'vue'
import { BASE_CONFIG } from '@/shell/config'
import { StartService } from '@/shell/session/StartService'
import { userServices } from '@/shell/subjects'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { appEvents } from '@/shell/events'
import { useViewEvents } from '@/shell/viewEvents'
import { listState } from '@/ui/blocks/listState'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { useCalmOrder } from './calmOrder'
import { byActivity, matching } from './recentList'
import { useAppearance } from './useAppearance'

/** The parts of the page that show news and tasks, once their services are there. */
function useLaterParts() {
  const parts = shallowRef<typeof import('./later')>()
  const load = async () => {
    const [loaded] = await Promise.all([import('./later'), userServices.started])
    parts.value = loaded
  }
  void load()
  return parts
}

export function useDashboardController() {
  const appearance = useAppearance()
  const parts = useLaterParts()
  const searchInput = ref('')

  const showsChannels = computed(() => Boolean(BASE_CONFIG.features.contentModule && appearance.value?.showChannels))
  const entries = computed(() => {
    const channels = parts.value?.ChannelCacheService.getContentMetaData().cachedChannelWrappers ?? []
    return [...GroupCacheService.getGroupWrappers(), ...(showsChannels.value ? channels : [])]
  })
  const { dateOf, arrange } = useCalmOrder(() => entries.value)
  const recentList = computed(() => byActivity(entries.value, dateOf))
  const state = computed(() => listState(GroupCacheService.getGroupsMetaData().groupsLoadingState))
  const clearSearch = () => void (searchInput.value = '')

  const posts = useTemplateRef<{ refresh(): void }>('posts')
  const todos = useTemplateRef<{ refresh(): void }>('todos')
  /** Loads everything that the page shows. */
  function doRefresh() {
    appEvents.send('menu:refresh')
    todos.value?.refresh()
    posts.value?.refresh()
  }

  ZvUpdateService.onResumeOrOnline(
    'dashboard',
    () => {
      clearSearch()
      void GroupCacheService.refreshLatestMessagesForGroupsIfDirty()
    },
    true,
  )
  useViewEvents({
    entered() {
      StartService.onAppStartLoggedIn()
      arrange()
      void GroupCacheService.refreshLatestMessagesForGroupsIfDirty()
    },
    left: clearSearch,
  })

  return {
    appearance,
    parts,
    searchInput,
    showsChannels,
    recentList,
    shownList: computed(() => matching(recentList.value, searchInput.value)),
    isLoading: computed(() => state.value.loading && !state.value.refreshing),
    error: computed(() => state.value.error),
    doRefresh,
  }
}
