import { computed } from 'vue'
import { StartService } from '@/shell/session/StartService'
import { useViewEvents } from '@/shell/viewEvents'
import { PublicOverviewCacheService } from './PublicOverviewCacheService'

const { getLoadingState, getPublicArticles, getPublicArticlesLoadingPromise } = PublicOverviewCacheService
const load = (anew?: boolean) => void getPublicArticlesLoadingPromise(anew).catch(() => undefined) // the state tells

/** The public posts, for a screen on which visitors can begin: each entry to it ends what was before. */
export function usePublicPosts() {
  useViewEvents({
    entered() {
      StartService.onAppStartLoggedOut()
      load()
    },
  })
  return {
    articles: computed(getPublicArticles),
    isLoading: computed(() => getLoadingState() === 'posts_loading'),
    hasFailed: computed(() => getLoadingState() === 'posts_loading_error'),
    reload: () => load(true),
    pulled(done: () => void) {
      load(true)
      done()
    },
  }
}
