import { reactive } from 'vue'
import { ZvDocumentCacheService } from '@/document/data/ZvDocumentCacheService'
import type { BadgeEntry } from '@/shell/Badge'
import { appEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t, type PopupUnder } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { sameSession, watchSession } from '@/shell/session/sameSession'
import { reportFailure } from '@/ui/modal/reportFailure'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import type { ArticleWrapper, ChannelWrapper, CommentWrapper } from '../ChannelWrapper'
import { dropIfGone, tellArticleIsGone } from './articleGone'
import { articleStore, findWriter } from './articleStore'
import { failureKeys } from './articleTexts'
import type { Article, Comment } from './Channel'
import { channelCache } from './channelCache'
import { ContentDataService } from './ContentDataService'
import { newestPosts } from './newestPosts'

/** Brings the documents and the writer of a comment. */
async function complete(wrapper: CommentWrapper, channelId: Id) {
  const { documentEmbeddedGalleryIds: ids, authorUserId } = wrapper.comment
  void findWriter(authorUserId).then((profile) => (wrapper.smallProfile = profile))
  wrapper.commentDocuments = (await ZvDocumentCacheService.findDocumentsOfPost(channelId, ids)) ?? []
}

/** A comment on screen is `held`: it keeps its object, and with it what its reader has opened there. */
export function initCommentWrapper(
  channelId: Id,
  comment: Comment,
  newComments: BadgeEntry[] = [],
  held?: CommentWrapper,
) {
  const isChanged = !held || held.comment.lastModified !== comment.lastModified
  const wrapper = held ?? reactive<CommentWrapper>({ comment, commentDocuments: [] })
  wrapper.comment = comment
  wrapper.commentWasReportedAsNew ||= newComments.some(({ id }) => id === comment.commentId)
  if (isChanged) void complete(wrapper, channelId)
  return wrapper
}

/** Tells why no other try can help, if that is so. The post stays on screen, and with it what was written there. */
async function tellIfImpossible(error: unknown, { channelId, id }: Article) {
  if (!ServerErrorService.badRequest(error) && !ServerErrorService.notFound(error)) return false
  try {
    if ((await ContentDataService.loadArticle(channelId, id)).commentAllowed) return false
    const text = (part: 'title' | 'body') => t(`channel.notification.${part}.comments_not_allowed_anymore`)
    void ZvPopupService.alert(text('title'), text('body'))
  } catch (reason) {
    if (!ServerErrorService.notFound(reason)) return false
    // The whole channel can have gone: the way home, begun later, would ask an editor for its changes over the reason.
    await channelCache.reload()
    tellArticleIsGone()
  }
  return true
}

async function send<T>(
  article: Article,
  request: Promise<T>,
  failure: PopupUnder<'channel.notification'>,
  tells = (_error: unknown) => true,
) {
  const isOver = watchSession()
  try {
    return await sameSession(request)
  } catch (error) {
    if (isOver() || !tells(error) || (await tellIfImpossible(error, article))) throw error
    reportFailure(error, `ChannelCacheService: ${failure}`, { tell: failureKeys(failure) })
    throw error
  }
}

/** Changes the number of comments of a post. */
function count({ article }: ArticleWrapper, difference: number) {
  articleStore.order.note(article.id)
  article.countComments += difference
  channelCache.changed()
  void newestPosts.refresh()
}

/** Loads all comments of a post, the oldest first. `shown` are those of an earlier answer. */
export async function loadArticleComments(
  channelWrapper: ChannelWrapper,
  { article }: ArticleWrapper,
  newComments?: BadgeEntry[],
  shown: CommentWrapper[] = [],
) {
  const { channel } = channelWrapper
  const held = new Map(shown.map((wrapper) => [wrapper.comment.commentId, wrapper]))
  try {
    const comments = await sameSession(ContentDataService.getArticleComments(channel.id, article.id))
    return comments
      .toSorted((a, b) => (a.createdAt < b.createdAt ? -1 : a.createdAt > b.createdAt ? 1 : 0))
      .map((comment) => initCommentWrapper(channel.id, comment, newComments, held.get(comment.commentId)))
  } catch (error) {
    if (!dropIfGone(error, channelWrapper, article.id))
      reportFailure(error, `ChannelCacheService: Error loading the comments of post ${article.id}`)
    throw error
  }
}

/**
 * `cmId` is the draft's number: sent again after a lost answer, it stays one comment. `tells` says of which failures the writer
 * hears.
 */
export async function createArticleComment(
  { channel }: ChannelWrapper,
  wrapper: ArticleWrapper,
  text: string,
  documentEmbeddedGalleryIds: Id[],
  cmId?: string,
  tells?: (error: unknown) => boolean,
) {
  const create = ContentDataService.createArticleComment
  const request = create(channel.id, wrapper.article.id, text, documentEmbeddedGalleryIds, cmId)
  const comment = await send(wrapper.article, request, 'save_post_comment_error', tells)
  wrapper.article.notificationActive = true // who has written hears of answers
  count(wrapper, 1)
  return initCommentWrapper(channel.id, comment)
}

export async function updateArticleComment(
  { channel }: ChannelWrapper,
  { article }: ArticleWrapper,
  wrapper: CommentWrapper,
  text: string,
  documentEmbeddedGalleryIds: Id[],
) {
  const update = ContentDataService.updateArticleComment
  const request = update(channel.id, article.id, wrapper.comment.commentId, text, documentEmbeddedGalleryIds)
  wrapper.comment = await send(article, request, 'update_comment_error')
  void complete(wrapper, channel.id)
  appEvents.send('update:comment-changed')
  void newestPosts.refresh()
  return wrapper
}

export async function deleteArticleComment(
  { channel }: ChannelWrapper,
  wrapper: ArticleWrapper,
  { comment }: CommentWrapper,
) {
  const { id } = wrapper.article
  const remove = async () => {
    try {
      await ContentDataService.deleteArticleComment(channel.id, id, comment.commentId)
    } catch (error) {
      if (!ServerErrorService.notFound(error)) throw error
      return ContentDataService.loadArticle(channel.id, id) // somebody else was quicker
    }
    return undefined
  }
  const newest = await send(wrapper.article, remove(), 'delete_comment_error')
  appEvents.send('update:comment-changed')
  if (newest) articleStore.take(newest)
  else count(wrapper, -1)
}
