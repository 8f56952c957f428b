/*
 * Answers questions that span channels: public posts for visitors, a search over chosen channels,
 * and short records for given ids. The lists go through pageOf with newestFirst, because pins and
 * a channel's own order mean nothing across channels.
 */
import { Hono } from 'hono'
import type { ArticleInfo } from '@/channel/data/Channel'
import { bodyOf, signedIn, textsOf, type CallEnv } from '../frame/call'
import { isMember } from '../frame/membership'
import { channelsOf } from './channels'
import { articleFor, isPublicPost, maySee, newestFirst, pageOf, postsOf } from './posts'

/** Calls on the posts of all channels together. */
export const streams = new Hono<CallEnv>()

/** The posts that visitors read, too. */
streams.get('/public', (call) => {
  const tenant = call.get('tenant')
  const posts = [...postsOf(tenant).values()].filter(isPublicPost)
  // There is no post to start from, so visitors get just the newest ones, 500 at most.
  const page = pageOf(tenant, posts, newestFirst, undefined, call.req.query('fetchSize'))
  return call.json(page.map((post) => articleFor(tenant, undefined, post)))
})

streams.put('/search', async (call) => {
  const { channelIds, fetchSize, fromArticleId, accentuateEnabled } = await bodyOf(call)
  const { tenant, me } = signedIn(call)
  const wanted = textsOf(channelIds)
  const readable = wanted.filter((id) => {
    const channel = channelsOf(tenant).get(id)
    return channel && isMember(tenant, channel, me)
  })
  // In channels that the user reads, every published post counts; in the other wanted ones, only
  // public posts do. Deleted posts need no test of their own, as deletePost withdraws them and
  // `published` is then false.
  const posts = [...postsOf(tenant).values()].filter(
    (post) =>
      (readable.includes(post.channelId) ? post.published : wanted.includes(post.channelId) && isPublicPost(post)) &&
      (accentuateEnabled !== true || post.accentuateEnabled),
  )
  const page = pageOf(tenant, posts, newestFirst, fromArticleId, fetchSize)
  return call.json(page.map((post) => articleFor(tenant, me, post)))
})

/** Posts in short, for lists that only name them. What is gone or hidden is left out. */
streams.put('/info/search', async (call) => {
  const { articleIds } = await bodyOf(call)
  const { tenant, me } = signedIn(call)
  // An empty array drops an id without failing the call, so the answer can be shorter than the
  // question. Drafts are included for those who may see them.
  const infos = textsOf(articleIds).flatMap((id): ArticleInfo[] => {
    const post = postsOf(tenant).get(id)
    const channel = channelsOf(tenant).get(post?.channelId ?? '')
    if (!post || post.deleted || !channel || !isMember(tenant, channel, me) || !maySee(tenant, channel, me, post))
      return []
    const { channelId, languages, showAuthorEnabled } = post
    return [{ articleId: id, channelId, languages, showAuthorEnabled }]
  })
  return call.json(infos)
})
