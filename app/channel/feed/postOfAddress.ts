import { onScopeDispose } from 'vue'
import type { Id } from '@/shell/records'
import { router } from '@/shell/router'
import { ArticleService } from '../ArticleService'

const postOf = ({ query: { articleId } }: { query: Record<string, unknown> }) =>
  typeof articleId === 'string' ? articleId : undefined

/** Whether the address names a post that is still to open. */
export const isPostLinked = () => Boolean(postOf(router.currentRoute.value))

/** Opens the post that the address names; without access to its channel says so and leads home. */
export function openPostOfAddress(channelId: Id, hasAccess: boolean) {
  const articleId = postOf(router.currentRoute.value)
  if (!articleId) return
  if (hasAccess) void ArticleService.showArticle(channelId, articleId)
  else ArticleService.refusePostOf(channelId)
}

/** Calls back when a link on the channel's own screen leads to another of its posts. */
export function onLinkToPost(channelId: Id, opened: () => void) {
  const stop = router.afterEach((to, from, failure) => {
    const isHere = to.name === from.name && to.params.channelId === channelId && from.params.channelId === channelId
    if (!failure && isHere && postOf(to) !== postOf(from)) opened()
  })
  onScopeDispose(stop)
}
