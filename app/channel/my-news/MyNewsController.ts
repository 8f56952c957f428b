import { ref, shallowRef, watch } from 'vue'
import type { Id } from '@/shell/records'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { useViewEvents } from '@/shell/useViewEvents'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { ArticleWrapper } from '../ChannelWrapper'
import { ChannelCacheService } from '../data/ChannelCacheService'
import { postStream, useNewPosts } from '../data/postStream'

const FIRST_PAGE = 16
const NEXT_PAGE = 6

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
  const first = postStream(() => FIRST_PAGE, false, 'MyArticlesChannelController: Error loading articles')
  const articleWrappers = shallowRef<ArticleWrapper[]>([])
  const hasMore = ref(false)
  const isLoadingMore = ref(false)
  const hasMoreFailed = ref(false)

  watch(first.page, (page, before) => {
    const held = articleWrappers.value
    const later = withLaterPages(page.articleWrappers, held)
    articleWrappers.value = [...page.articleWrappers, ...later]
    // Only a further page tells what follows it: a first one can be that of an earlier visit, which doesn't know.
    if (!later.length || held.length === before.articleWrappers.length)
      hasMore.value = page.moreDashboardArticlesAvailable
    hasMoreFailed.value = false
  })

  async function showMore() {
    const last = articleWrappers.value.at(-1)
    if (!hasMore.value || isLoadingMore.value || !last) return
    isLoadingMore.value = true
    const page = await ChannelCacheService.loadArticlesOfAllChannels(last.article.id, NEXT_PAGE).catch((error) =>
      reportFailure(error, 'MyArticlesChannelController: Error loading more articles'),
    )
    isLoadingMore.value = false
    if (last !== articleWrappers.value.at(-1)) return // the page doesn't follow the new list
    hasMoreFailed.value = !page
    if (!page) return
    const held = new Set(articleWrappers.value.map(({ article }) => article.id))
    const added = page.articleWrappers.filter(({ article }) => !held.has(article.id))
    articleWrappers.value = [...articleWrappers.value, ...added]
    hasMore.value = page.moreDashboardArticlesAvailable
  }

  /** As in a channel, a visit with something new begins at the top. */
  const visit = ref(0)
  let newestSeen: Id | undefined
  const newest = () => articleWrappers.value[0]?.article.id
  useViewEvents({
    left: () => void (newestSeen = newest()),
    returned: () => void (newest() === newestSeen || visit.value++),
  })

  ZvUpdateService.afterStartup('my-articles', first.refresh, true)
  useNewPosts('my-articles', first.refresh)

  return { ...first, articleWrappers, hasMore, isLoadingMore, hasMoreFailed, visit, showMore }
}
