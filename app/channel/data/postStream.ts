import { computed, ref, shallowRef, watch } from 'vue'
import { appEvents } from '@/shell/events'
import { singleFlight } from '@/shell/singleFlight'
import { useRefreshWhileShown } from '@/shell/update/refreshWhileShown'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { ArticleStream } from '../ChannelWrapper'
import { ChannelCacheService } from './ChannelCacheService'
import { newestPosts } from './newestPosts'

/** The first posts of all channels, or of the highlighted ones. What is there stays while they load, and when that fails. */
export function postStream(count: () => number, highlightedOnly: boolean, failureText: string) {
  const page = shallowRef<ArticleStream>({ articleWrappers: [], moreDashboardArticlesAvailable: false })
  const isEmpty = () => !page.value.articleWrappers.length
  const state = ref<`posts_${'loading' | 'refreshing' | 'loaded' | 'loading_error' | 'refreshing_error'}`>()

  const loads = singleFlight(async (isOver) => {
    const showStored = (stored: ArticleStream) => {
      if (isEmpty()) page.value = stored
    }
    state.value = isEmpty() ? 'posts_loading' : 'posts_refreshing'
    try {
      const load = ChannelCacheService.loadArticlesOfAllChannels
      const answer = await load(undefined, count(), highlightedOnly, showStored)
      if (isOver()) return
      page.value = answer
      state.value = 'posts_loaded'
    } catch (error) {
      if (isOver()) return
      reportFailure(error, failureText)
      state.value = isEmpty() ? 'posts_loading_error' : 'posts_refreshing_error'
    }
  })
  return {
    page,
    /** Without channels there are no posts yet, and perhaps no way to them: they count then. */
    loadingState: computed(() => {
      const channels = ChannelCacheService.getChannelsLoadingState()
      return ChannelCacheService.getCachedChannels().length || channels.endsWith('loaded') ? state.value : channels
    }),
    /** Never fails: the loading state tells. A load that runs may have been answered before the change. */
    refresh: () => void loads.joinNext(),
  }
}

const CAUSES = [
  'badges:channels',
  'update:new-article-published',
  'update:article-unpublished',
  'update:article-deleted',
  'update:article-changed',
  'channels:latest-article-or-comment-loaded',
] as const

/** For a screen with such posts: calls back when there can be others. */
export function useNewPosts(name: string, refresh: () => void) {
  watch(() => ChannelCacheService.getStreamedChannelIds().join(), refresh)
  for (const cause of CAUSES) appEvents.use(cause, refresh)
  // Nothing tells of what was only corrected: the lines under the channels say the same as the posts, which follow them.
  useRefreshWhileShown(name, newestPosts.refresh)
}
