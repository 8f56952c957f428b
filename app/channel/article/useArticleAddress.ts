import { onScopeDispose } from 'vue'
import type { RouteLocationRaw } from 'vue-router'
import { afterSignIn } from '@/navigation/afterSignIn'
import { router } from '@/shell/router'
import { usePageTitle } from '@/ui/blocks/usePageTitle'
import type { Article } from '../data/Channel'
import { ChannelCacheService } from '../data/ChannelCacheService'

/** The dialog whose post the page's address names. */
let owner: object | undefined

const browserAddress = () => router.resolve(router.options.history.location)

/**
 * Changes what the browser shows and nothing else. The router doesn't hear of it: this ends no move that is under way, and
 * every link to a post, also to the one that was open last, is a new place to the router.
 */
function showInBrowser(place: RouteLocationRaw) {
  const { fullPath } = router.resolve(place)
  router.options.history.replace(fullPath)
  afterSignIn.wants(fullPath) // whose session ends here finds the post again
}

/**
 * Names the post in the page's address. Only the screen of its channel opens it again; for visitors every page with
 * posts does.
 */
function nameInBrowser({ id, channelId }: Article, isForVisitors: boolean) {
  const { params } = router.currentRoute.value
  const { path, query: shown } = browserAddress()
  const query = { ...shown, articleId: id }
  const isThere = isForVisitors || params.channelId === channelId
  showInBrowser(isThere ? { path, query } : { name: 'home.main.content', params: { channelId }, query })
}

function cleanBrowser() {
  const { path, query } = router.currentRoute.value
  showInBrowser({ path, query: { ...query, articleId: undefined } })
}

/** While the calling dialog is open, the page's address can be copied as a link to its post, and bookmarks have its name. */
export function useArticleAddress(article: Article, isForVisitors: boolean) {
  usePageTitle(() => ChannelCacheService.getArticleDisplayName(article))
  const mine = {}
  owner = mine
  const write = () => void (owner === mine && nameInBrowser(article, isForVisitors))

  const { articleId: linked, ...query } = router.currentRoute.value.query
  if (linked) void router.replace({ query })
  write()
  // After "back", which closes the dialog, the browser is still on its way to the entry that it has left.
  const stop = router.afterEach((_to, _from, failure) => void (failure || write()))
  onScopeDispose(() => {
    stop()
    if (owner !== mine) return // another post has been opened from here
    owner = undefined
    if (browserAddress().query.articleId === article.id) cleanBrowser()
  })
}
