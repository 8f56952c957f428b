import { computed, onScopeDispose, ref, shallowRef, useTemplateRef, watch } from 'vue'
import type { Appearance } from '@/account/appearance/appearance'
import { channelCache } from '@/channel/data/channelCache'
import { StartService } from '@/shell/session/StartService'
import { userServices } from '@/shell/subjects'
import { useRefreshWhileShown } from '@/shell/update/refreshWhileShown'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { appEvents } from '@/shell/events'
import { useViewEvents } from '@/shell/useViewEvents'
import { groupParts, isInUse, isSwitchedOff } from '@/tenant/inUse'
import { listState } from '@/ui/blocks/listState'
import { PHONE_WIDTH } from '@/ui/screen/widths'
import { LOOK_FOR_DELETED } from '@/group/data/findDeleted'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { BESIDE_CHATS } from './besideChats'
import { useCalmOrder } from './useCalmOrder'
import { useKeptRoom } from './useKeptRoom'
import { byActivity, matching } from './recentList'
import { useAppearance } from './useAppearance'

/** In milliseconds: on a slow line the chats come before the rest. */
const LONGEST_WAIT = 2000

/** One that comes a moment later. */
interface Part {
  refresh(): void
}

/** In pixels: above the chats the posts are a low strip. */
const postRoom = () => (innerWidth < BESIDE_CHATS ? 88 : 440)
/** One line of tasks. */
const taskRoom = () => (innerWidth > PHONE_WIDTH ? 58 : 50)

/** The parts of the page that show tasks and news, once their services are there. */
function useLaterParts(appearance: () => Appearance | undefined) {
  const loadedParts = shallowRef<typeof import('./later')>()
  /** Without the user's choice the posts would hide for a moment. */
  const parts = computed(() => (appearance() ? loadedParts.value : undefined))
  const { heights, isKnown, measure } = useKeptRoom({
    todoBox: taskRoom(),
    postBox: (appearance()?.showArticles ?? isInUse('channels')) ? postRoom() : 0,
  })
  async function load() {
    const [loaded] = await Promise.all([import('./later'), userServices.started])
    loadedParts.value = loaded
  }
  void load()
  watch(parts, measure, { once: true, flush: 'post' })
  /** Whoever has no tasks keeps their room at the very first look: the chats below can be pressed already. */
  const isFirstLook = ref(!isKnown)
  useViewEvents({ left: () => void (isFirstLook.value = false) })
  function roomOf(name: 'todoBox' | 'postBox') {
    if (parts.value) return name === 'todoBox' && isFirstLook.value ? { minHeight: `${taskRoom()}px` } : undefined
    return heights[name] ? { height: `${heights[name]}px` } : undefined
  }
  return { parts, roomOf, isKnown }
}

export function useDashboardController() {
  const appearance = useAppearance()
  const { parts, roomOf, isKnown } = useLaterParts(() => appearance.value)
  const searchInput = ref('')
  if (!channelCache.list().length) channelCache.restore()

  const showsChannels = computed(() => Boolean(appearance.value?.showChannels))
  const entries = computed(() => {
    if (!appearance.value) return []
    return [...GroupCacheService.getGroupWrappers(), ...(showsChannels.value ? channelCache.list() : [])]
  })
  const { dateOf, arrange } = useCalmOrder(() => entries.value)
  const recentList = computed(() => byActivity(entries.value, dateOf))
  const states = computed(() => [
    ...(isSwitchedOff(...groupParts) ? [] : [listState(GroupCacheService.getGroupsMetaData().groupsLoadingState)]),
    ...(showsChannels.value ? [listState(channelCache.loadingState())] : []),
  ])
  const clearSearch = () => void (searchInput.value = '')

  const posts = useTemplateRef<Part>('posts')
  const todos = useTemplateRef<Part>('todos')
  const isLoaded = computed(() =>
    Boolean(appearance.value && states.value.every(({ loading, refreshing }) => !loading || refreshing)),
  )
  /** At the very first time the chats would change places while their newest messages come. */
  const isOrderKnown = () => isLoaded.value && entries.value.every(({ newestBadgeDate }) => newestBadgeDate)
  const isSettled = ref(isKnown || isOrderKnown())
  if (!isSettled.value) {
    function settle() {
      arrange()
      isSettled.value = true
    }
    watch(isOrderKnown, settle, { once: true })
    const timer = setTimeout(settle, LONGEST_WAIT)
    onScopeDispose(() => clearTimeout(timer))
  }
  /** The list is whole, so that nothing moves away under a finger. */
  const isReady = computed(() => isSettled.value && isLoaded.value)
  /** Loads everything that the page shows. */
  function doRefresh() {
    appEvents.send('menu:refresh')
    todos.value?.refresh()
    posts.value?.refresh()
  }

  ZvUpdateService.onResumeOrOnline(
    'dashboard',
    (reason) => {
      if (reason !== 'Online') clearSearch() // its user is typing
      void GroupCacheService.refreshLatestMessagesForGroupsIfDirty()
    },
    true,
  )
  useRefreshWhileShown('newest-messages', GroupCacheService.lookForDeletedMessages, LOOK_FOR_DELETED)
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
    roomOf,
    searchInput,
    showsChannels,
    recentList,
    shownList: computed(() => matching(recentList.value, searchInput.value)),
    isReady,
    isSettled,
    error: computed(() => states.value.find(({ error }) => error)?.error),
    doRefresh,
  }
}
