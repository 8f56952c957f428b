import { computed } from 'vue'
import { appEvents } from '@/shell/events'
import { StartService } from '@/shell/session/StartService'
import { useViewEvents } from '@/shell/viewEvents'
import { PublicOverviewCacheService } from './PublicOverviewCacheService'

const { getLoadingState, getPublicArticles, getPublicArticlesLoadingPromise } = PublicOverviewCacheService
const load = (anew?: boolean) => void getPublicArticlesLoadingPromise(anew).catch(() => undefined) // the state tells

/** All that visitors see is asked for again. */
function refreshPublicArea() {
  appEvents.send('menu:refresh')
  load(true)
}

/** For pages that are pulled down. */
export function pulled(done: () => void) {
  refreshPublicArea()
  done()
}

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
    reload: refreshPublicArea,
    pulled,
  }
}
