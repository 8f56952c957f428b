/*
 * Lets readers mark a post as read, follow it, like it and have it translated. Most routes find
 * the post through seenPostOfCall, so public posts are open to those outside the channel, too.
 * Changes are made for `me`, the signed-in user, not for the id in the body.
 */
import { Hono } from 'hono'
import { noteAct } from '../frame/acts'
import { bodyOf, refuse, signedInAs, textOf, type CallEnv } from '../frame/call'
import { choose, touch } from '../frame/tenant'
import { articleFor, postOfCall, seenPostOfCall } from './posts'
import { setLike } from './reactions'
import { translateArticle } from './translation'

/** What readers do with a post. */
export const readerCalls = new Hono<CallEnv>()

readerCalls.put('/:articleId/read', async (call) => {
  const { userId } = await bodyOf(call)
  signedInAs(call, textOf(userId))
  const { tenant, me, post } = seenPostOfCall(call)
  // Who has looked through a draft hasn't read what comes out.
  if (post.published && !post.readers.has(me.id)) {
    // Only the first reading is stored and counted. bringOut empties `readers` when a post returns
    // after more than half a week, and then it counts anew.
    post.readers.set(me.id, true)
    noteAct(tenant, me.id, 'readCount')
    touch(post)
  }
  return call.json({ userReadDetails: articleFor(tenant, me, post).userReadDetails })
})

readerCalls.put('/:articleId/notice', async (call) => {
  const { userId, enabled } = await bodyOf(call)
  signedInAs(call, textOf(userId))
  const { me, post, answer } = seenPostOfCall(call)
  choose(post.followers, me.id, enabled === true)
  touch(post)
  return answer()
})

readerCalls.put('/:articleId/reaction', async (call) => {
  const { userId, enabled, reactionType } = await bodyOf(call)
  signedInAs(call, textOf(userId))
  // Unlike its neighbours, this route takes postOfCall: a post being public isn't enough for
  // liking it.
  const { tenant, me, channel, post, answer } = postOfCall(call)
  // Where reactions are switched off, taking back an earlier like is refused as well.
  if (!post.reactionAllowed || reactionType !== 'LIKE') refuse(400, 'no reactions here')
  setLike(tenant, channel, post, me.id, enabled === true)
  return answer()
})

readerCalls.put('/:articleId/translation', async (call) => {
  const { language, isoCode639_1: target } = await bodyOf(call)
  const { tenant, me, post } = seenPostOfCall(call)
  return call.json(translateArticle(articleFor(tenant, me, post), textOf(language), textOf(target)))
})

/** How good the translation was: nobody evaluates it here. */
readerCalls.put('/:articleId/translation/evaluate', async (call) => {
  // A missing score becomes NaN, which fails both comparisons below and is refused; 2.5 passes.
  const score = Number((await bodyOf(call)).score)
  seenPostOfCall(call)
  return score >= 1 && score <= 5 ? call.body(null, 204) : refuse(400, 'one to five stars')
})
