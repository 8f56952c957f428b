import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { appEvents } from '@/shell/events'
import { popupTexts } from '@/shell/languages/popupTexts'
import type { Id } from '@/shell/records'
import { tellOnce } from '@/ui/modal/tellIfImpossible'
import type { ChannelWrapper } from '../ChannelWrapper'
import { removeArticle } from './articleLists'
import { articleStore } from './articleStore'
import { channelCache } from './channelCache'
import { ContentDataService } from './ContentDataService'
import { isCommentWritten } from './unsentComments'

export const tellArticleIsGone = () =>
  tellOnce(...popupTexts('mynotifications.notification', 'post_not_available_anymore'))

/**
 * For requests about a post on screen that have failed: when somebody has deleted or withdrawn it meanwhile, it leaves
 * the screen, and its reader is told why. False for all other failures.
 */
export function dropIfGone(error: unknown, channelWrapper: ChannelWrapper, articleId: Id) {
  if (!ServerErrorService.notFound(error)) return false
  if (!articleStore.find(articleId)) return true // another request was quicker
  removeArticle(channelWrapper, articleId)
  if (!isCommentWritten(articleId)) appEvents.send('close-article-modal') // a comment can still be copied
  appEvents.send('update:article-deleted', { channelWrapper })
  void channelCache.reload() // its whole channel can have gone
  tellArticleIsGone()
  return true
}

/** The same for requests about a comment, which can be gone alone. */
export async function dropIfGoneWithComment(error: unknown, channelWrapper: ChannelWrapper, articleId: Id) {
  if (!ServerErrorService.notFound(error)) return false
  return ContentDataService.loadArticle(channelWrapper.channel.id, articleId).then(
    () => false,
    (reason: unknown) => dropIfGone(reason, channelWrapper, articleId),
  )
}
