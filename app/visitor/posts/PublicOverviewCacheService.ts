import { ref, shallowRef } from 'vue'
import type { ArticleWrapper } from '@/channel/ChannelWrapper'
import { ContentDataService } from '@/channel/data/ContentDataService'
import { initPublicArticle } from '@/channel/data/publicArticle'
import { BASE_CONFIG } from '@/shell/config'
import { watchSession } from '@/shell/session/sameSession'
import { isInUse } from '@/tenant/inUse'
import { reportFailure } from '@/ui/modal/reportFailure'

type State = 'posts_loading' | 'posts_loaded' | 'posts_loading_error'

const articles = shallowRef<ArticleWrapper[]>([])
const state = ref<State>('posts_loading')
/** In milliseconds, and less than the minute after which an open page asks again: else it would miss every other one. */
const KEPT_FOR = 50_000
/** The last load, and of which organisation. A user can have published something since. */
let last: { tenantKey: string; hadUser(): boolean; at: number; result: Promise<ArticleWrapper[]> } | undefined
let loads = 0

/** Loads them once for all who ask. The last answer counts for a while, also a failure, unless somebody wants them anew. */
function getPublicArticlesLoadingPromise(anew = false): Promise<ArticleWrapper[]> {
  const { serverTenantKey: tenantKey } = BASE_CONFIG.settings
  const before = last
  const isOther = before?.tenantKey !== tenantKey
  if (isOther) {
    articles.value = []
    state.value = 'posts_loading'
  }
  const isAnew = anew || isOther || before.hadUser()
  if (!isAnew && Date.now() - before.at < KEPT_FOR) return before.result
  last = { tenantKey, hadUser: watchSession(), at: Date.now(), result: loadArticles(++loads, isAnew) }
  return last.result
}

/** Unless they are wanted anew, posts that nobody has changed stay on the page with their pictures and videos. */
async function loadArticles(load: number, anew: boolean) {
  const isNewest = () => load === loads
  if (state.value === 'posts_loading_error') state.value = 'posts_loading' // what has loaded stays as it is
  try {
    const known = new Map(anew ? [] : articles.value.map((wrapper) => [JSON.stringify(wrapper.article), wrapper]))
    const found = isInUse('channels') ? await ContentDataService.loadPublicArticles() : []
    const loaded = found.map((article) => known.get(JSON.stringify(article)) ?? initPublicArticle(article))
    if (isNewest()) {
      articles.value = loaded
      state.value = 'posts_loaded'
    }
    return loaded
  } catch (error) {
    reportFailure(error, 'PublicOverviewCacheService: Error loading public articles')
    if (!anew && state.value === 'posts_loaded') return articles.value // nobody has asked, and the next minute tries again
    if (isNewest()) state.value = 'posts_loading_error'
    throw error
  }
}

/** The posts that the organisation shows to everybody. They stay when they can't be loaded again. */
export const PublicOverviewCacheService = {
  getPublicArticlesLoadingPromise,
  /** Live, as is the state; the newest come first. */
  getPublicArticles: () => articles.value,
  getLoadingState: () => state.value,
}
