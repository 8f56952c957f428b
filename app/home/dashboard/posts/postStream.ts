import { ref, shallowRef } from 'vue'
import type { ArticleStream, ArticleWrapper } from '@/channel/ChannelWrapper'
import { ChannelCacheService } from '@/channel/data/ChannelCacheService'
import { singleFlight } from '@/shell/singleFlight'
import { reportFailure } from '@/ui/modal/reportFailure'

/** The first posts of all channels, or of the highlighted ones. What is there stays while they load, and when that fails. */
export function postStream(count: () => number, highlightedOnly: boolean, failureText: string) {
  const wrappers = shallowRef<ArticleWrapper[]>([])
  const loadingState = ref<`posts_${'loading' | 'refreshing' | 'loaded' | 'loading_error' | 'refreshing_error'}`>()

  const loads = singleFlight(async (isOver) => {
    const showStored = ({ articleWrappers }: ArticleStream) => {
      if (!wrappers.value.length) wrappers.value = articleWrappers
    }
    loadingState.value = wrappers.value.length ? 'posts_refreshing' : 'posts_loading'
    try {
      const load = ChannelCacheService.loadArticlesOfAllChannels
      const { articleWrappers } = await load(undefined, count(), highlightedOnly, showStored)
      if (isOver()) return
      wrappers.value = articleWrappers
      loadingState.value = 'posts_loaded'
    } catch (error) {
      if (isOver()) return
      reportFailure(error, failureText)
      loadingState.value = wrappers.value.length ? 'posts_refreshing_error' : 'posts_loading_error'
    }
  })
  /** `refresh` never fails: the loading state tells. A load that runs may have been answered before the change. */
  return { wrappers, loadingState, refresh: () => void loads.joinNext() }
}
