/*
 * Sends a change of one post to the server and files the returned record in the lists of its
 * channel, so the screen follows the server's answer and not the click. Most of the exports are
 * built by one factory, which takes the request and returns the function to call. Publishing adds
 * events and reloads to that, since it can move a post between drafts and published posts. Noting
 * a reader goes its own way: it files nothing and handles its own failures.
 */
import { appEvents } from '@/shell/events'
import type { ServerDate } from '@/shell/records'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { sameSession } from '@/shell/session/sameSession'
import type { ArticleWrapper, ChannelWrapper } from '../ChannelWrapper'
import { dropIfGone } from './articleGone'
import { fileArticle } from './articleLists'
import * as articlePages from './articlePages'
import type { Article } from './Channel'
import { channelCache } from './channelCache'
import { ContentDataService } from './ContentDataService'
import { newestPosts } from './newestPosts'

type Send = (channelId: string, articleId: string, enabled: boolean) => Promise<Article>

/** Switches something about a post. Fails without telling the user: that is up to who has asked. */
const switching =
  (send: Send, isChange = false) =>
  async (wrapper: ChannelWrapper, { article }: ArticleWrapper, enabled: boolean) => {
    const answer = await sameSession(send(wrapper.channel.id, article.id, enabled))
    const changed = fileArticle(wrapper, answer)
    // Sent after the filing, so that listeners find the new record in the lists.
    if (isChange) appEvents.send('update:article-changed')
    return changed
  }

export async function highlightArticle(
  wrapper: ChannelWrapper,
  articleWrapper: ArticleWrapper,
  enabled: boolean,
  end: ServerDate,
) {
  // The factory passes on three arguments only, so the end date is bound here.
  const send: Send = (channelId, articleId) => ContentDataService.highlightArticle(channelId, articleId, enabled, end)
  return switching(send, true)(wrapper, articleWrapper, enabled)
}

/** Brings a post out, or withdraws it. One with a date that is still to come waits for it. */
export async function publishArticle(channelWrapper: ChannelWrapper, articleWrapper: ArticleWrapper, enabled = true) {
  const changed = await switching(ContentDataService.publishArticle)(channelWrapper, articleWrapper, enabled)
  // With a date ahead, the answer to enabled = true is still unpublished: neither event is sent.
  if (changed.article.published) appEvents.send('update:new-article-published', { channelWrapper })
  else if (!enabled) appEvents.send('update:article-unpublished', { channelWrapper })
  // Not awaited: the caller gets the filed post without waiting for the lists to reload.
  void articlePages.followChange(channelWrapper)
  void newestPosts.refresh()
  return changed
}

/** Counts the user among the readers. Never fails: the reader has the text. */
export async function markArticleAsReadForStatistics(channelWrapper: ChannelWrapper, wrapper: ArticleWrapper) {
  const { id } = wrapper.article
  try {
    const answer = await sameSession(ContentDataService.markArticleAsReadForStatistics(channelWrapper.channel.id, id))
    // Only the reading details are taken over; the post keeps its place and its other fields.
    wrapper.article.userReadDetails = answer.userReadDetails
    channelCache.changed()
  } catch (error) {
    if (dropIfGone(error, channelWrapper, id)) return
    zvRemoteLogger.error(`ChannelCacheService: Error marking post ${id} as read`, error)
  }
}

export const pinArticle = switching(ContentDataService.pinArticle)
export const markArticleAsImportant = switching(ContentDataService.markArticleAsImportant, true)
export const makeArticlePublic = switching(ContentDataService.makeArticlePublic)
export const subscribeArticle = switching(ContentDataService.subscribeArticle)
