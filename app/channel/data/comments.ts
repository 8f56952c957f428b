import { reactive } from 'vue'
import type { BadgeEntry } from '@/shell/Badge'
import type { Id } from '@/shell/records'
import { sameSession } from '@/shell/session/sameSession'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { ArticleWrapper, ChannelWrapper, CommentWrapper } from '../ChannelWrapper'
import { findDocuments } from './articleDocuments'
import { dropIfGone } from './articleGone'
import { articleStore, findAuthor } from './articleStore'
import type { Comment } from './Channel'
import { channelStore } from './channelStore'
import { ContentDataService } from './ContentDataService'
import { newestPosts } from './newestPosts'

/** Documents and author follow when they are there. */
async function complete(wrapper: CommentWrapper, channelId: Id) {
  const { documentEmbeddedGalleryIds: ids, authorUserId } = wrapper.comment
  void findAuthor(authorUserId).then((profile) => (wrapper.smallProfile = profile))
  wrapper.commentDocuments = (await findDocuments(channelId, ids)) ?? []
}

function initCommentWrapper(channelId: Id, comment: Comment, newComments: BadgeEntry[] = []): CommentWrapper {
  const commentWasReportedAsNew = newComments.some(({ id }) => id === comment.commentId)
  const wrapper = reactive<CommentWrapper>({ comment, commentDocuments: [], commentWasReportedAsNew })
  void complete(wrapper, channelId)
  return wrapper
}

async function send<T>(request: Promise<T>, failure: string) {
  try {
    return await sameSession(request)
  } catch (error) {
    const tell: [string, string] = [`channel.notification.body.${failure}`, `channel.notification.title.${failure}`]
    reportFailure(error, `ChannelCacheService: ${failure}`, { tell })
    throw error
  }
}

/** The post's object can hold another record by now. */
function count({ article }: ArticleWrapper, difference: number) {
  articleStore.order.note(article.id)
  article.countComments += difference
  channelStore.changed()
  void newestPosts.refresh()
}

/** A comment that is on screen keeps its object, and with it what its reader has opened there. */
function refresh(held: CommentWrapper, channelId: Id, comment: Comment, newComments: BadgeEntry[] = []) {
  const isChanged = held.comment.lastModified !== comment.lastModified
  held.comment = comment
  held.commentWasReportedAsNew ||= newComments.some(({ id }) => id === comment.commentId)
  if (isChanged) void complete(held, channelId)
  return held
}

/** All of them, the oldest first. `shown` are those of an earlier answer. */
async function loadArticleComments(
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
      .map((comment) => {
        const wrapper = held.get(comment.commentId)
        return wrapper
          ? refresh(wrapper, channel.id, comment, newComments)
          : initCommentWrapper(channel.id, comment, newComments)
      })
  } catch (error) {
    if (!dropIfGone(error, channelWrapper, article.id))
      reportFailure(error, `ChannelCacheService: Error loading the comments of post ${article.id}`)
    throw error
  }
}

/** `cmId` is the draft's number: sent again after a lost answer, it stays one comment. */
async function createArticleComment(
  { channel }: ChannelWrapper,
  wrapper: ArticleWrapper,
  text: string,
  documentEmbeddedGalleryIds: Id[],
  cmId?: string,
) {
  const create = ContentDataService.createArticleComment
  const request = create(channel.id, wrapper.article.id, text, documentEmbeddedGalleryIds, cmId)
  const comment = await send(request, 'save_post_comment_error')
  wrapper.article.notificationActive = true // who has written hears of answers
  count(wrapper, 1)
  return initCommentWrapper(channel.id, comment)
}

async function updateArticleComment(
  { channel }: ChannelWrapper,
  { article }: ArticleWrapper,
  wrapper: CommentWrapper,
  text: string,
  documentEmbeddedGalleryIds: Id[],
) {
  const update = ContentDataService.updateArticleComment
  const request = update(channel.id, article.id, wrapper.comment.commentId, text, documentEmbeddedGalleryIds)
  wrapper.comment = await send(request, 'update_comment_error')
  void complete(wrapper, channel.id)
  void newestPosts.refresh()
  return wrapper
}

async function deleteArticleComment({ channel }: ChannelWrapper, wrapper: ArticleWrapper, { comment }: CommentWrapper) {
  const request = ContentDataService.deleteArticleComment(channel.id, wrapper.article.id, comment.commentId)
  await send(request, 'delete_comment_error')
  count(wrapper, -1)
}

export const comments = {
  initCommentWrapper,
  loadArticleComments,
  createArticleComment,
  updateArticleComment,
  deleteArticleComment,
}
