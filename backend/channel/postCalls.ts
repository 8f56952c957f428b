/*
 * Routes that list, write, order, publish, mark and delete the posts of one channel. Handlers with
 * a body await it first and only then look up user, channel and post, so the rights they check
 * still hold when they change the post. `answer` builds the article when it is called, hence after
 * the change. Hono runs matching handlers in the order of registration, so `/draft`, `/published`
 * and `/order` must stay above `/:articleId`, or they would be taken for post ids.
 */
import { Hono } from 'hono'
import { bodyOf, refuse, signedIn, textOf, type Call, type CallEnv } from '../frame/call'
import { arrange, edit, noteEdit, refuseLate } from '../frame/edits'
import { isMember, isOwner } from '../frame/membership'
import { serverDateFrom } from '../frame/wallClock'
import { channelOfCall, channelsOf, isAuthor, mayWrite } from './channels'
import {
  articleFor,
  channelSeenBy,
  isPublicPost,
  mayEdit,
  mayRewrite,
  maySee,
  orderOf,
  pageOf,
  postOfCall,
  postsOf,
  postsOfChannel,
  seenPostOfCall,
} from './posts'
import { deletePost, publish, renumber, withdraw } from './publishing'
import { isAsCreated, newPost, postSentBefore, writePost } from './writing'

/** Calls on the posts of one channel. */
export const postCalls = new Hono<CallEnv>()

postCalls.get('/published', (call) => {
  const { tenant, me } = signedIn(call)
  const channel = channelsOf(tenant).get(call.req.param('channelId') ?? '')
  if (!channel || !channelSeenBy(tenant, me, channel)) return refuse(404, 'no such channel')
  const isReader = isMember(tenant, channel, me)
  const posts = postsOfChannel(tenant, channel.id).filter((post) => (isReader ? post.published : isPublicPost(post)))
  // The query values arrive as text or not at all, and pageOf settles them: no fetchSize gives one
  // post, "0" also one, "1000" gives at most 500.
  const page = pageOf(tenant, posts, orderOf(channel), call.req.query('fromArticleId'), call.req.query('fetchSize'))
  return call.json(page.map((post) => articleFor(tenant, me, post)))
})

postCalls.get('/draft', (call) => {
  const { tenant, me, channel } = channelOfCall(call)
  // Posts that wait for their date and withdrawn ones are listed as well, since both have
  // `published` false.
  const drafts = postsOfChannel(tenant, channel.id).filter(
    (post) => !post.published && maySee(tenant, channel, me, post),
  )
  return call.json(drafts.map((post) => articleFor(tenant, me, post)))
})

postCalls.post('/', async (call) => {
  const body = await bodyOf(call)
  const { tenant, me, channel } = channelOfCall(call)
  if (!mayWrite(tenant, channel, me)) refuse(400, 'you may not write here')
  const sentBefore = postSentBefore(postsOfChannel(tenant, channel.id), me, body)
  // A repeated request must not add a second post. One that has moved on since its creation goes
  // back untouched; otherwise the same record is filled again below and stored under its old id.
  if (sentBefore && !isAsCreated(sentBefore)) return call.json(articleFor(tenant, me, sentBefore))
  const post = sentBefore ?? newPost(channel, me.id, textOf(body.cmId))
  writePost(tenant, channel, post, me, body)
  if (body.imageUpdated === true) post.lastModifiedImage = post.createdAt
  postsOf(tenant).set(post.id, post)
  return call.json(articleFor(tenant, me, post))
})

postCalls.put('/order', async (call) => {
  const { channelArticleOrders } = await bodyOf(call)
  const { tenant, me, channel } = channelOfCall(call)
  if (!me.admin && !isAuthor(tenant, channel, me)) refuse(400, 'for authors only')
  // The lookup covers this channel's undeleted posts only, so an id from another channel finds
  // nothing.
  arrange(channelArticleOrders, 'articleId', (id) => postsOfChannel(tenant, channel.id).find((post) => post.id === id))
  // Turns the new order into clean positions: a published, a withdrawn and a published post get 1,
  // 1.001 and 2. Channels that don't keep an order are left alone.
  renumber(tenant, channel)
  return call.body(null, 204)
})

postCalls.get('/:articleId', (call) => seenPostOfCall(call).answer())

/** A post for those who may edit it: its writer, and the channel's authors and owners. */
function editedPostOfCall(call: Call) {
  const found = postOfCall(call)
  return mayEdit(found.tenant, found.channel, found.me, found.post) ? found : refuse(400, 'not your own post')
}

/** A post for those who may change what it says. */
export function rewrittenPostOfCall(call: Call) {
  const found = postOfCall(call)
  return mayRewrite(found.tenant, found.channel, found.me, found.post) ? found : refuse(400, 'you may not write here')
}

postCalls.put('/:articleId', async (call) => {
  const body = await bodyOf(call)
  const { tenant, me, channel, post, answer } = rewrittenPostOfCall(call)
  edit(post, body, () => writePost(tenant, channel, post, me, body))
  // The date is copied after the edit, so that both dates agree. If a client sends both flags, the
  // update wins.
  if (body.imageUpdated === true) post.lastModifiedImage = post.lastModified
  else if (body.imageDeleted === true) delete post.lastModifiedImage
  return answer()
})

postCalls.delete('/:articleId', (call) => {
  const { tenant, channel, post } = editedPostOfCall(call)
  deletePost(tenant, post)
  // deletePost has renumbered once already, but while the post still held a withdrawn place. This
  // pass no longer sees it and closes the gap: a withdrawn neighbour at 1.002 moves to 1.001.
  renumber(tenant, channel)
  return call.body(null, 204)
})

postCalls.put('/:articleId/publish', async (call) => {
  const { enabled } = await bodyOf(call)
  const { tenant, me, channel, post, answer } = editedPostOfCall(call)
  // Anything but true, even a missing value, asks for withdrawal, which also ends the wait of a
  // scheduled post.
  if (enabled === true) {
    // Whoever may no longer write here still has the own drafts.
    if (!mayWrite(tenant, channel, me)) refuse(400, 'you may not write here')
    publish(tenant, post, me.id)
  } else if (isAuthor(tenant, channel, me)) withdraw(tenant, post)
  else refuse(400, 'only authors and owners withdraw posts')
  return answer()
})

/** What owners and administrators decide about a post. */
const marks = { pin: 'pinEnabled', important: 'importantEnabled', accentuate: 'accentuateEnabled' } as const

postCalls.put('/:articleId/:mark{pin|important|accentuate}', async (call) => {
  const { enabled, accentuateScheduledEnd } = await bodyOf(call)
  const { tenant, me, channel, post, answer } = postOfCall(call)
  if (!me.admin && !isOwner(tenant, channel, me)) refuse(400, 'for owners only')
  // The pattern in the path lets only the three keys of `marks` through; the cast relies on that.
  const mark = marks[call.req.param('mark') as keyof typeof marks]
  post[mark] = enabled === true
  // The end date lives only as long as the highlight. Without a date, keepSchedules never finds it
  // due, and it stays until switched off.
  if (mark === 'accentuateEnabled')
    post.accentuateScheduledEnd = post[mark] ? serverDateFrom(accentuateScheduledEnd) : undefined
  noteEdit(post)
  return answer()
})

/** Only administrators let visitors read a post. Editors send its present state again after each change. */
postCalls.put('/:articleId/public', async (call) => {
  const body = await bodyOf(call)
  const isWanted = body.enabled === true
  const { me, post, answer } = postOfCall(call)
  // The state is compared before the checks, so an editor who isn't an administrator can send back
  // the value that the post already has and still get the article.
  if (post.publicEnabled !== isWanted) {
    refuseLate(post, body)
    if (!me.admin) refuse(400, 'for administrators only')
    post.publicEnabled = isWanted
    noteEdit(post)
  }
  return answer()
})
