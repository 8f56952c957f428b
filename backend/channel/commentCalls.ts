/*
 * Lists, adds, changes, deletes, likes and translates the comments of one post. Writing and
 * editing share sentComment, which checks what was sent, while calls on an existing comment find
 * it through commentOfCall. Edits and likes are made on a copy of the comment, which takes effect
 * when it is set in post.comments under the same id.
 */
import { Hono } from 'hono'
import { bodyOf, refuse, signedInAs, textOf, textsOf, type Call, type CallEnv } from '../frame/call'
import { isOwner } from '../frame/membership'
import { choose, touch } from '../frame/tenant'
import { withdrawBadge } from '../notification/badges'
import { dropUnused, usableFiles } from './files'
import { commentFor, postOfCall, shownComments } from './posts'
import { addComment, commentSentBefore } from './reactions'
import { translate } from './translation'

/** Calls on the comments of one post. */
export const commentCalls = new Hono<CallEnv>()

commentCalls.get('/', (call) => {
  const { me, post } = postOfCall(call)
  return call.json(Array.from(shownComments(post).values(), (comment) => commentFor(me, comment)))
})

/** Reads what the caller has written. */
async function sentComment(call: Call) {
  // The only await comes first, so the post is looked up after the body has arrived and can't be
  // outdated by the wait.
  const { text, userId, documentEmbeddedGalleryIds, cmId } = await bodyOf(call)
  signedInAs(call, textOf(userId))
  const found = postOfCall(call)
  const { tenant, me, channel, post } = found
  if (!post.commentAllowed) refuse(400, 'no comments here')
  const files = usableFiles(tenant, channel, me, textsOf(documentEmbeddedGalleryIds))
  // Counts the files that usableFiles returned, not those that were sent. Blank text with one such
  // file passes, blank text with none is refused.
  if (!textOf(text).trim() && !files.length) refuse(400, 'an empty comment')
  // The cmId stays outside written, so an edit, which spreads written over the comment, keeps the
  // cmId of its creation.
  return { ...found, cmId: textOf(cmId), written: { text: textOf(text), documentEmbeddedGalleryIds: files } }
}

commentCalls.post('/', async (call) => {
  const { tenant, me, channel, post, cmId, written } = await sentComment(call)
  const sent = { ...written, cmId, authorUserId: me.id }
  // A repeated sending is answered with the comment that it made the first time, and addComment
  // doesn't run again.
  const comment = commentSentBefore(post, sent) ?? addComment(tenant, channel, post, sent)
  return call.json(commentFor(me, comment))
})

function commentOfCall(call: Call) {
  const found = postOfCall(call)
  const comment = found.post.comments.get(call.req.param('commentId') ?? '')
  return comment ? { ...found, comment } : refuse(404, 'no such comment')
}

commentCalls.put('/:commentId', async (call) => {
  const { written, post } = await sentComment(call)
  const { me, comment } = commentOfCall(call)
  // Stricter than deleting: administrators and channel owners may remove somebody else's comment,
  // but not change its words.
  if (comment.authorUserId !== me.id) refuse(400, 'not your own comment')
  // The order of the spreads matters: text and files come from written, while id, author and likes
  // stay as they were.
  const next = { ...comment, ...written }
  touch(next)
  post.comments.set(next.commentId, next)
  touch(post)
  return call.json(commentFor(me, next))
})

commentCalls.delete('/:commentId/user/:userId', (call) => {
  signedInAs(call, call.req.param('userId'))
  const { tenant, me, channel, post, comment } = commentOfCall(call)
  if (comment.authorUserId !== me.id && !me.admin && !isOwner(tenant, channel, me)) refuse(400, 'not your own comment')
  post.comments.delete(comment.commentId)
  touch(post)
  // Runs after the comment has left the post, so the comment itself can't count as a use of its
  // files. Their ids are still at hand in the local variable.
  dropUnused(tenant, channel.id, comment.documentEmbeddedGalleryIds)
  withdrawBadge(tenant, 'channel', channel.id, comment.commentId)
  return call.body(null, 204)
})

/** A like leaves the comment's date alone, by which clients see that the text was changed. */
commentCalls.put('/:commentId/reaction', async (call) => {
  const { userId, enabled, reactionType } = await bodyOf(call)
  signedInAs(call, textOf(userId))
  const { me, post, comment } = commentOfCall(call)
  if (!post.reactionAllowed || reactionType !== 'LIKE') refuse(400, 'no reactions here')
  // Copied so that the stored comment's set stays untouched until the new record replaces it.
  // Being a set, it holds a user once however often the like is sent.
  const likes = new Set(comment.likes)
  choose(likes, me.id, enabled === true)
  const next = { ...comment, likes }
  post.comments.set(next.commentId, next)
  return call.json(commentFor(me, next))
})

commentCalls.put('/:commentId/translation', async (call) => {
  const language = textOf((await bodyOf(call)).isoCode639_1)
  const { me, comment } = commentOfCall(call)
  // Only the answer carries the translation; the stored comment keeps its own text.
  return call.json({ ...commentFor(me, comment), text: translate(comment.text, language) })
})
