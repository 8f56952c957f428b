import type { Channel } from '@/channel/data/Channel'
import type { Id } from '@/shell/records'
import type { User } from '@/user/data/User'
import { refuse, signedIn, type Call } from '../frame/call'
import { isMember, isOwner, isOwnerOrAllowedAuthor } from '../frame/membership'
import { choose, ownRecords, type Tenant } from '../frame/tenant'

export const channelsOf = ownRecords('channels', () => new Map<Id, Channel>())

/** The favourites of users, as "user channel". */
const favoritesOf = ownRecords('channelFavorites', () => new Set<string>())

export const setFavorite = (tenant: Tenant, userId: Id, channelId: Id, favorite: boolean) =>
  choose(favoritesOf(tenant), `${userId} ${channelId}`, favorite)

/** The record as one user sees it. */
export const channelFor = (tenant: Tenant, user: User, channel: Channel): Channel => ({
  ...channel,
  favorite: favoritesOf(tenant).has(`${user.id} ${channel.id}`),
})

/** Whether the user is an owner or author: these write in every kind of channel. */
export const isAuthor = (tenant: Tenant, channel: Channel, user: User) =>
  isOwnerOrAllowedAuthor(tenant, channel, user, true)

export const mayWrite = (tenant: Tenant, channel: Channel, user: User) =>
  isAuthor(tenant, channel, user) || (channel.articleCreateForEveryoneEnabled && isMember(tenant, channel, user))

/** A channel as somebody sees it who only reads there what visitors read: its name, no people, and nothing to write. */
export const channelForGuest = (tenant: Tenant, user: User, channel: Channel): Channel => ({
  ...channelFor(tenant, user, channel),
  descriptions: {},
  articleCreateForEveryoneEnabled: false,
  readerRestriction: nobody,
  authorRestriction: nobody,
  ownerRestriction: nobody,
})
const nobody = { userIds: [], userGroupIds: [] }

const inOrder = (channels: Iterable<Channel>) => [...channels].sort((a, b) => a.position - b.position)

export const allChannels = (tenant: Tenant) => inOrder(channelsOf(tenant).values())

/** The channels that name the user, which administrators need as well. */
export const channelsOfUser = (tenant: Tenant, user: User) =>
  allChannels(tenant).filter((channel) => isMember(tenant, channel, user))

/** The channel that a call's address names; 404 for everybody who doesn't read it. */
export function channelOfCall(call: Call) {
  const { tenant, me } = signedIn(call)
  const channel = channelsOf(tenant).get(call.req.param('channelId') ?? '')
  return channel && isMember(tenant, channel, me) ? { tenant, me, channel } : refuse(404, 'no such channel')
}

/** The channel of a call that changes it: its owners and all administrators may, also those who don't read it. */
export function ownChannelOfCall(call: Call) {
  const { tenant, me } = signedIn(call)
  const channel = channelsOf(tenant).get(call.req.param('channelId') ?? '')
  if (!channel || !(me.admin || isMember(tenant, channel, me))) return refuse(404, 'no such channel')
  return me.admin || isOwner(tenant, channel, me) ? { tenant, me, channel } : refuse(400, 'for owners only')
}
