/*
 * Decides which posts the start page shows, how many, and whether their section appears at all.
 * Two streams load them, one for a single highlighted post and one for the newest, and computed
 * values cut the results down to the user's choice, the tenant's setting and the device. `refresh`
 * reloads both streams; it runs at once, when the choice, the needed number or the streamed
 * channels change, and after the listed app events.
 */
import { computed, onScopeDispose, ref, watch } from 'vue'
import type { Appearance } from '@/account/appearance/appearance'
import { ChannelCacheService } from '@/channel/data/ChannelCacheService'
import { getDefaultDashboardArticleCount } from '@/channel/defaultArticleCount'
import { appEvents } from '@/shell/events'
import { useRefreshWhileShown } from '@/shell/update/refreshWhileShown'
import { useTenant } from '@/tenant/tenantRecord'
import { listState } from '@/ui/blocks/listState'
import { ZvScreenDimensionsService } from '@/ui/screen/ZvScreenDimensionsService'
import { BESIDE_CHATS } from '../besideChats'
import { postStream } from './postStream'

const CAUSES = [
  'badges:channels',
  'update:new-article-published',
  'update:article-unpublished',
  'update:article-deleted',
  'update:article-changed',
  'channels:latest-article-or-comment-loaded',
] as const

function useWindow() {
  const isSmall = ref(false)
  const isNarrow = ref(false)
  // This stays a named function because `removeCallback` needs the same reference that was
  // registered.
  function measure(width: number, _height: number, isPhone: boolean, isTablet: boolean) {
    isSmall.value = isPhone || isTablet
    isNarrow.value = width < BESIDE_CHATS
  }
  ZvScreenDimensionsService.onInitAndResize(measure)
  onScopeDispose(() => ZvScreenDimensionsService.removeCallback(measure))
  return { isSmall, isNarrow }
}

/** The posts of the start page: a highlighted one, and the newest of all others. */
export function useDashboardPostsController(appearance: () => Appearance | undefined) {
  const tenant = useTenant()
  const { isSmall, isNarrow } = useWindow()
  const counts = computed(() => {
    // A missing choice becomes NaN, and NaN as well as 0 falls through to the tenant's count and
    // then to the default.
    const chosen = Number(appearance()?.articleCount)
    const { dashboardArticleDesktopCount, dashboardArticleMobileCount } = tenant.value
    const { desktop, mobile } = getDefaultDashboardArticleCount()
    return {
      desktop: chosen || dashboardArticleDesktopCount || desktop,
      mobile: chosen || dashboardArticleMobileCount || mobile,
    }
  })
  // Loads posts for every width of the window, and one more, since the highlighted post can be among them.
  const needed = computed(() => Math.max(counts.value.desktop, counts.value.mobile) + 1)
  const highlighted = postStream(() => 1, true, 'DashboardController: Error loading highlight articles')
  const newest = postStream(() => needed.value, false, 'DashboardController: Error loading articles')

  const hero = computed(() => highlighted.wrappers.value[0])
  // The highlighted post goes before the cut, so the list stays full. With 5 wanted on desktop and
  // 3 on mobile, 6 are loaded; without the highlighted one 5 are left, and a phone shows 3.
  const posts = computed(() =>
    newest.wrappers.value
      .filter(({ article }) => article.id !== hero.value?.article.id)
      .slice(0, isSmall.value ? counts.value.mobile : counts.value.desktop),
  )

  /** How the loading goes. Without channels there are no posts yet, and perhaps no way to them: they count then. */
  const state = computed(() => {
    const channels = listState(ChannelCacheService.getChannelsLoadingState())
    const isKnown = ChannelCacheService.getCachedChannels().length > 0
    // Once a channel is cached, a running or failed load of the channels no longer matters here.
    return isKnown || !(channels.loading || channels.error) ? listState(newest.loadingState.value) : channels
  })
  const isEmpty = computed(() => !hero.value && !posts.value.length)
  const isShown = computed(() => {
    if (!appearance()?.showArticles) return false
    // An error with nothing to show keeps the section visible, so that the failure can be seen.
    if (state.value.error && isEmpty.value) return true
    // This comes before the check for loading: without a new post the section stays hidden even
    // while posts load.
    if (appearance()!.onlyNewArticles) return [hero.value, ...posts.value].some((post) => post?.wasReportedAsNew)
    return !isEmpty.value || state.value.loading
  })

  function refresh() {
    // Hidden posts cost no requests; the watcher below loads them as soon as they are switched on.
    if (!appearance()?.showArticles) return
    highlighted.refresh()
    newest.refresh()
  }
  // Joined to one text, the ids compare by value: a new array with the same ids would count as a
  // change.
  const channelIds = () => ChannelCacheService.getStreamedChannelIds().join()
  watch([() => appearance()?.showArticles, needed, channelIds], refresh, { immediate: true })
  for (const cause of CAUSES) appEvents.use(cause, refresh)
  useRefreshWhileShown('dashboard-posts', refresh)

  return { hero, posts, state, isEmpty, isShown, isNarrow, refresh }
}
