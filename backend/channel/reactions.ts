import type { Channel } from '@/channel/data/Channel'
import type { Id } from '@/shell/records'
import { noteAct } from '../frame/acts'
import { newId, now, touch, type Tenant } from '../frame/tenant'
import { withdrawBadge } from '../notification/badges'
import { tellAbout } from './news'
import type { Post, StoredComment } from './posts'

type Written = Pick<StoredComment, 'authorUserId' | 'text' | 'documentEmbeddedGalleryIds' | 'cmId'>

/** Drafts' numbers come again after a while; until then the same number and text is the same comment. */
const SAME_COMMENT = 24 * 3600 * 1000

/** The comment that its writer has sent before, when the answer was lost on the way. */
export const commentSentBefore = ({ comments }: Post, { authorUserId, text, cmId }: Written) =>
  [...comments.values()].findLast(
    (comment) =>
      cmId &&
      comment.cmId === cmId &&
      comment.authorUserId === authorUserId &&
      comment.text === text &&
      Date.parse(comment.createdAt) > now() - SAME_COMMENT,
  )

/** Whoever comments follows the post from then on. */
export function addComment(tenant: Tenant, channel: Channel, post: Post, written: Written) {
  const createdAt = new Date(now()).toISOString()
  const comment: StoredComment = {
    ...written,
    commentId: newId('k'),
    createdAt,
    lastModified: createdAt,
    likes: new Set(),
  }
  post.comments.set(comment.commentId, comment)
  noteAct(tenant, written.authorUserId, 'commentCount')
  touch(post)
  tellAbout(tenant, channel, post, 'articleCommentNew', comment.commentId, written.authorUserId)
  post.followers.add(written.authorUserId)
  return comment
}

/** Takes note of a like, or of its end. Each user likes a post once, however often it is said. */
export function setLike(tenant: Tenant, channel: Channel, post: Post, userId: Id, isLiked: boolean) {
  if (post.likes.has(userId) === isLiked) return
  const likeId = `${post.id}like${userId}`
  if (isLiked) {
    post.likes.set(userId, new Date(now()).toISOString())
    tellAbout(tenant, channel, post, 'articleReactionNew', likeId, userId)
  } else {
    post.likes.delete(userId)
    withdrawBadge(tenant, 'channel', channel.id, likeId)
  }
  touch(post)
}
