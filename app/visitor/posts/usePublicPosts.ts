import { computed, onScopeDispose, watch } from 'vue'
import { openPost } from '@/channel/post/openPost'
import { sayPostNotPublic } from '@/navigation/signedOut'
import { appEvents } from '@/shell/events'
import { router } from '@/shell/router'
import { StartService } from '@/shell/session/StartService'
import { pauseAfter } from '@/shell/update/lifecycle'
import { useViewEvents } from '@/shell/useViewEvents'
import { useVisitorRefresh } from '@/ui/utilities/visitorRefresh'
import { PublicOverviewCacheService } from './PublicOverviewCacheService'

const { getLoadingState, getPublicArticles, getPublicArticlesLoadingPromise } = PublicOverviewCacheService
const load = (anew?: boolean) => void getPublicArticlesLoadingPromise(anew).catch(() => undefined) // the state tells

/** Asks for all that visitors see again. */
export function refreshPublicArea() {
  appEvents.send('menu:refresh')
  load(true)
}

/** Opens the post that a shared link or a reloaded page names. Those that aren't public wait for a sign-in. */
async function openLinked() {
  const { articleId, ...query } = router.currentRoute.value.query
  if (!articleId) return
  const find = async (anew?: boolean) =>
    (await getPublicArticlesLoadingPromise(anew)).find(({ article }) => article.id === articleId)
  const articleWrapper = (await find()) ?? (await find(true)) // it can have just come out
  if (router.currentRoute.value.query.articleId !== articleId) return // the visitor has gone on
  await router.replace({ query })
  if (articleWrapper) await openPost({ articleWrapper, showForPublicArea: true })
  else sayPostNotPublic()
}
const followLink = () => void openLinked().catch(() => undefined) // the state tells

/** The public posts, for a screen on which visitors can begin: each entry to it ends what was before. */
export function usePublicPosts() {
  const isShown = useViewEvents({
    entered() {
      StartService.onAppStartLoggedOut()
      load()
      followLink()
    },
  })
  useVisitorRefresh(isShown, () => load())
  // Links also lead to posts of the page that is open.
  const { path } = router.currentRoute.value
  const stop = router.afterEach((to, from) => {
    if (to.path === path && from.path === path && to.query.articleId !== from.query.articleId) followLink()
  })
  onScopeDispose(stop)

  function reload() {
    refreshPublicArea()
    followLink() // which had to wait for it
  }
  let failures = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  /** Without an account nothing else tells that the server is back. */
  function tryAgain(state: string) {
    clearTimeout(timer)
    if (state === 'posts_loaded') failures = 0
    if (state === 'posts_loading_error') timer = setTimeout(reload, pauseAfter(++failures))
  }
  watch(getLoadingState, tryAgain, { immediate: true })
  onScopeDispose(() => clearTimeout(timer))

  return {
    articles: computed(getPublicArticles),
    isLoading: computed(() => getLoadingState() === 'posts_loading'),
    errorKey: computed(
      () => getLoadingState() === 'posts_loading_error' && 'public-area.hint.text.public_posts_not_loaded',
    ),
    reload,
  }
}
