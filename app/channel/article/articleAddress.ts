import { onScopeDispose } from 'vue'
import { afterSignIn } from '@/navigation/afterSignIn'
import type { Id } from '@/shell/records'
import { router } from '@/shell/router'

/** The dialog whose post the page's address names. */
let owner: object | undefined

const browserAddress = () => router.resolve(router.options.history.location)

/**
 * Changes what the browser shows and nothing else. The router doesn't hear of it: this ends no move that is under way, and
 * every link to a post, also to the one that was open last, is a new place to the router.
 */
function nameInBrowser(articleId?: Id) {
  const { path, query } = browserAddress()
  const { fullPath } = router.resolve({ path, query: { ...query, articleId } })
  router.options.history.replace(fullPath)
  afterSignIn.wants(fullPath) // whose session ends here finds the post again
}

/** While the calling dialog is open, the page's address can be copied as a link to its post. */
export function useArticleAddress(articleId: Id) {
  const mine = {}
  owner = mine
  const write = () => void (owner === mine && nameInBrowser(articleId))

  const { articleId: linked, ...query } = router.currentRoute.value.query
  if (linked) void router.replace({ query })
  write()
  const stop = router.afterEach((_to, _from, failure) => failure || write())
  onScopeDispose(() => {
    stop()
    if (owner !== mine) return // another post has been opened from here
    owner = undefined
    if (browserAddress().query.articleId === articleId) nameInBrowser()
  })
}
