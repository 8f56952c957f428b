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
/** The last load, and of which organisation. A user can have published something since. */
let last: { tenantKey: string; hadUser(): boolean; result: Promise<ArticleWrapper[]> } | undefined
let loads = 0

/** Loads them once for all who ask. The last answer counts, also a failure, until somebody wants them anew. */
function getPublicArticlesLoadingPromise(anew = false): Promise<ArticleWrapper[]> {
  const { serverTenantKey: tenantKey } = BASE_CONFIG.settings
  if (last?.tenantKey !== tenantKey) articles.value = []
  else if (!anew && !last.hadUser()) return last.result
  last = { tenantKey, hadUser: watchSession(), result: loadArticles(++loads) }
  return last.result
}

async function loadArticles(load: number) {
  const isNewest = () => load === loads
  state.value = 'posts_loading'
  try {
    const loaded = isInUse('channels') ? (await ContentDataService.loadPublicArticles()).map(initPublicArticle) : []
    if (isNewest()) {
      articles.value = loaded
      state.value = 'posts_loaded'
    }
    return loaded
  } catch (error) {
    reportFailure(error, 'PublicOverviewCacheService: Error loading public articles')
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
