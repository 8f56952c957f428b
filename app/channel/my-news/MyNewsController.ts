import { ref, shallowRef, watch } from 'vue'
import { appEvents } from '@/shell/events'
import { useRefreshWhileShown } from '@/shell/update/refreshWhileShown'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { ArticleStream, ArticleWrapper } from '../ChannelWrapper'
import { ChannelCacheService } from '../data/ChannelCacheService'

const FIRST_PAGE = 16
const NEXT_PAGE = 6
const CAUSES = [
  'badges:channels',
  'update:new-article-published',
  'update:article-unpublished',
  'update:article-deleted',
  'channels:latest-article-or-comment-loaded',
] as const

const isStillThere = ({ article }: ArticleWrapper) =>
  Boolean(ChannelCacheService.findArticle(article.id)?.article.published)

/**
 * The later pages that stay under a new first one, for whoever has come further down; none when it doesn't lead to
 * them.
 */
export function withLaterPages(first: ArticleWrapper[], held: ArticleWrapper[]) {
  const firstIds = first.map(({ article }) => article.id)
  const end = held.findIndex(({ article }) => article.id === firstIds.at(-1))
  // One of the later posts can have come out anew, and is among the first now.
  const isLater = (wrapper: ArticleWrapper) => isStillThere(wrapper) && !firstIds.includes(wrapper.article.id)
  return end < 0 ? [] : held.slice(end + 1).filter(isLater)
}

/** The newest posts of all channels, page by page. */
export function useMyNewsController() {
  const articleWrappers = shallowRef<ArticleWrapper[]>([])
  const hasMore = ref(false)
  const loadingState = ref<`articles_${'loading' | 'refreshing' | 'loaded' | 'loading_error' | 'refreshing_error'}`>()
  const isLoadingMore = ref(false)
  const hasMoreFailed = ref(false)
  /** Counts the loads: pages that were asked for before the newest one no longer follow its answer. */
  let newest = 0

  function show({ articleWrappers: first, moreDashboardArticlesAvailable }: ArticleStream) {
    const later = withLaterPages(first, articleWrappers.value)
    articleWrappers.value = [...first, ...later]
    if (!later.length) hasMore.value = moreDashboardArticlesAvailable
  }

  async function doRefresh() {
    if (loadingState.value === 'articles_loading') return
    const mine = ++newest
    const isHeld = articleWrappers.value.length > 0
    isLoadingMore.value = hasMoreFailed.value = false
    loadingState.value = isHeld ? 'articles_refreshing' : 'articles_loading'
    const showStored = (stored: ArticleStream) => {
      if (isHeld) return
      show(stored)
      loadingState.value = 'articles_refreshing'
    }
    try {
      const page = await ChannelCacheService.loadArticlesOfAllChannels(undefined, FIRST_PAGE, false, showStored)
      if (mine !== newest) return
      show(page)
      loadingState.value = 'articles_loaded'
    } catch (error) {
      if (mine !== newest) return
      reportFailure(error, 'MyArticlesChannelController: Error loading articles')
      loadingState.value = articleWrappers.value.length ? 'articles_refreshing_error' : 'articles_loading_error'
    }
  }

  async function showMore() {
    const last = articleWrappers.value.at(-1)
    if (!hasMore.value || isLoadingMore.value || !last) return
    const mine = newest
    isLoadingMore.value = true
    try {
      const page = await ChannelCacheService.loadArticlesOfAllChannels(last.article.id, NEXT_PAGE)
      if (mine !== newest) return
      const held = new Set(articleWrappers.value.map(({ article }) => article.id))
      const added = page.articleWrappers.filter(({ article }) => !held.has(article.id))
      articleWrappers.value = [...articleWrappers.value, ...added]
      hasMore.value = page.moreDashboardArticlesAvailable
      hasMoreFailed.value = false
    } catch (error) {
      if (mine !== newest) return
      reportFailure(error, 'MyArticlesChannelController: Error loading more articles')
      hasMoreFailed.value = true
    }
    isLoadingMore.value = false
  }

  ZvUpdateService.afterStartup('my-articles', doRefresh, true)
  watch(
    () => ChannelCacheService.getStreamedChannelIds().join(),
    () => void doRefresh(),
  )
  for (const cause of CAUSES) appEvents.use(cause, () => void doRefresh())
  useRefreshWhileShown('my-articles', doRefresh)

  return { articleWrappers, hasMore, loadingState, isLoadingMore, hasMoreFailed, doRefresh, showMore }
}
