/*
 * Serves the calls that list, create, change, order and delete channels, mark favourites and add
 * owners. The handlers find the tenant and the caller, work on the records in channelsOf and
 * mostly answer with the channel as that caller sees it. Where a body is read, it is awaited
 * before the records are looked up, so no other call can come between a lookup and the change that
 * rests on it.
 */
import { Hono } from 'hono'
import type { Channel } from '@/channel/data/Channel'
import { dropFile } from '../document/files'
import { bodyOf, refuse, signedIn, signedInAdmin, textOf, type CallEnv } from '../frame/call'
import { edit, noteEdit, orderCall } from '../frame/edits'
import { membersOf } from '../frame/membership'
import { isPresent } from '../frame/rights'
import { createdByClients } from '../frame/sentBefore'
import { newId, touch } from '../frame/tenant'
import { forgetTop } from '../notification/badges'
import { allChannels, channelFor, channelsOf, channelsOfUser, ownChannelOfCall, setFavorite } from './channels'
import { filesOf } from './files'
import { latestOf } from './latest'
import { channelSeenBy, postsOf, postsOfChannel } from './posts'
import { renumber } from './publishing'
import { writeChannel } from './writing'

export const channelCalls = new Hono<CallEnv>()
const created = createdByClients('channels')

channelCalls.get('/user', (call) => {
  const { tenant, me } = signedIn(call)
  return call.json(allChannels(tenant).flatMap((channel) => channelSeenBy(tenant, me, channel) ?? []))
})

channelCalls.get('/admin', (call) => {
  const { tenant, me } = signedInAdmin(call)
  return call.json(allChannels(tenant).map((channel) => channelFor(tenant, me, channel)))
})

channelCalls.get('/latest', (call) => {
  const { tenant, me } = signedIn(call)
  const latest = channelsOfUser(tenant, me).flatMap((channel) => {
    // The pair is wrapped twice because flatMap takes off one level. A channel without a newest
    // post is left out of the answer.
    const newest = latestOf(tenant, me, channel.id)
    return newest ? [[channel.id, newest.entry()]] : []
  })
  return call.json({ latest: Object.fromEntries(latest) })
})

channelCalls.post('/', async (call) => {
  const body = await bodyOf(call)
  const { tenant, me } = signedInAdmin(call)
  const sentBefore = channelsOf(tenant).get(created.find(tenant, me, body.cmId) ?? '')
  // A repeated creation whose channel was edited since gets the channel as it stands, so the old
  // body can't overwrite the edit. An unedited one is written again under the same id.
  if (sentBefore && created.isEdited(tenant, me, body.cmId, sentBefore))
    return call.json(channelFor(tenant, me, sentBefore))
  // With channels at 1 to 4 the new one gets 5. The cast hides fields that are still unset, so
  // writeChannel has to run before the record enters the map.
  const channel = sentBefore ?? ({ id: newId('c'), position: channelsOf(tenant).size + 1, favorite: false } as Channel)
  writeChannel(tenant, me, channel, body)
  noteEdit(channel)
  channelsOf(tenant).set(channel.id, channel)
  created.note(tenant, me, body.cmId, channel.id, channel)
  return call.json(channelFor(tenant, me, channel))
})

// Stands before the route for a single channel, which would otherwise take "order" for a channel's
// id.
channelCalls.put(
  '/order',
  orderCall('channelOrders', 'channelId', (tenant, id) => channelsOf(tenant).get(id)),
)

channelCalls.put('/:channelId', async (call) => {
  const body = await bodyOf(call)
  const { tenant, me, channel } = ownChannelOfCall(call)
  // Taken before the edit, because writeChannel changes this same record. With u1, u2 and u3
  // before and u1 and u3 after, lost holds u2.
  const before = membersOf(tenant, channel)
  edit(channel, body, () => writeChannel(tenant, me, channel, body))
  renumber(tenant, channel)
  const after = membersOf(tenant, channel)
  const lost = [...before].filter((id) => !after.has(id))
  forgetTop(tenant, 'channel', channel.id, lost)
  return call.json(channelFor(tenant, me, channel))
})

channelCalls.delete('/:channelId', (call) => {
  const { tenant, channel } = ownChannelOfCall(call)
  // Posts live in a map of their own, so deleting the channel alone would leave them and their
  // files behind.
  for (const post of postsOfChannel(tenant, channel.id)) {
    filesOf(post).forEach((galleryId) => dropFile(tenant, galleryId))
    postsOf(tenant).delete(post.id)
  }
  channelsOf(tenant).delete(channel.id)
  forgetTop(tenant, 'channel', channel.id)
  return call.body(null, 204)
})

channelCalls.put('/:channelId/favorite', async (call) => {
  const { favorite } = await bodyOf(call)
  const { tenant, me } = signedIn(call)
  const channel = channelsOf(tenant).get(call.req.param('channelId'))
  if (!channel || !channelSeenBy(tenant, me, channel)) return refuse(404, 'no such channel')
  setFavorite(tenant, me.id, channel.id, favorite === true)
  touch(channel)
  return call.json(channelSeenBy(tenant, me, channel))
})

channelCalls.put('/:channelId/owner', async (call) => {
  const userId = textOf((await bodyOf(call)).userId)
  const { tenant, me, channel } = ownChannelOfCall(call)
  // This is the record's own array, so the push below changes the channel itself. Naming an
  // existing owner again adds nothing.
  const { userIds } = channel.ownerRestriction
  if (!isPresent(tenant, userId)) refuse(404, 'no such user')
  if (!userIds.includes(userId)) userIds.push(userId)
  noteEdit(channel)
  return call.json(channelFor(tenant, me, channel))
})
