import { Hono } from 'hono'
import type { ChatMessage } from '@/group/Group'
import { newsSums, otherNews, resetTypeOf, type BadgeKey, type OtherTop, type TopType } from '@/shell/Badge'
import type { Id } from '@/shell/records'
import type { User } from '@/user/data/User'
import { bodyOf, refuse, signedInAs, type Call, type CallEnv } from '../frame/call'
import { groupsOf } from '../frame/groupList'
import type { Tenant } from '../frame/tenant'
import { isMember } from '../frame/membership'
import {
  clearAllBadges,
  clearBadges,
  lastDisplayOf,
  mayOpen,
  newsOf,
  noteDisplay,
  noteOpened,
  topsOf,
  type BadgeEntry,
  type HistoryEntry,
  type Top,
} from './badges'

/** Whether a message moves its group to the top: votes, answers to an event, who has come or left only stand in the chat. */
const isNews = ({ systemMessage, content }: Readonly<ChatMessage>) =>
  !systemMessage ||
  !/"type":"(GROUP_(MEMBER_REMOVED|INVITATION_JOINED)|EVENT_UPDATED_(VOTE_POLL|FINALIZED_PARTICIPATION))/.test(content)

const memberKeys: readonly string[] = newsSums.group.memberSum

/** Whether the user is still in the group: people also lose one when their profile or a user group changes. */
function isIn(tenant: Tenant, groupId: Id, userId: Id) {
  const [group, user] = [tenant.groups.get(groupId), tenant.users.get(userId)]
  return Boolean(group && user && isMember(tenant, group, user))
}

/** The badge lists of a group, without new members who have left again. */
const groupLists = (tenant: Tenant, groupId: Id, lists: Top['lists']): Top['lists'] =>
  Object.fromEntries(
    Object.entries(lists).map(([key, list]) => {
      if (!memberKeys.includes(key)) return [key, list]
      return [key, { ...list, values: list.values.filter(({ id }) => isIn(tenant, groupId, id)) }]
    }),
  )

const otherTops = Object.keys(otherNews) as OtherTop[]
const otherLists = (tenant: Tenant, me: User, news: ReturnType<typeof newsOf>) =>
  Object.fromEntries(
    otherTops.map((topType) => [
      otherNews[topType].lists,
      topsOf(tenant, me, topType, news).map(([, { lists }]) => lists),
    ]),
  )

/** All badge lists of a user, with an entry for each group: its date decides the order on the start page. */
function badgesFor(tenant: Tenant, me: User) {
  const news = newsOf(tenant, me.id)
  const groups = groupsOf(tenant, me).map((group) => {
    const top = news.top('group', group.id)
    const lastMessage = tenant.messages.get(group.id)?.records.findLast(isNews)?.creationDate ?? group.creationDate
    const lastModifiedDisplay = [top.lastModifiedDisplay, new Date(lastMessage).toISOString()].sort().at(-1)
    return [group.id, { ...groupLists(tenant, group.id, top.lists), groupSeen: top.groupSeen, lastModifiedDisplay }]
  })
  const listed = (topType: TopType) =>
    Object.fromEntries(
      topsOf(tenant, me, topType, news).map(([id, { lists, lastModifiedDisplay }]) => [
        id,
        { ...lists, lastModifiedDisplay },
      ]),
    )
  return {
    badges: Object.fromEntries(groups),
    channelBadges: listed('channel'),
    formBadges: listed('form'),
    ...otherLists(tenant, me, news),
  }
}

export const badgeService = new Hono<CallEnv>()

badgeService.get('/user/:userId', (call) => {
  const { tenant, me } = signedInAs(call, call.req.param('userId'))
  return call.json(badgesFor(tenant, me))
})

badgeService.put('/user/reset', async (call) => {
  const { userId } = await bodyOf(call)
  const { tenant, me } = signedInAs(call, String(userId))
  clearAllBadges(tenant, me.id)
  return call.json(badgesFor(tenant, me))
})

/**
 * Tells which entries are of something that the user still has: the news of lost groups and channels go along, as do
 * those of hidden chats.
 */
function isHeld(tenant: Tenant, me: User) {
  const groupIds = new Set(groupsOf(tenant, me).map(({ id }) => id))
  const channelIds = new Set(topsOf(tenant, me, 'channel').map(([id]) => id))
  return ({ topType, topId, type, id }: HistoryEntry) => {
    if (topType === 'channel') return channelIds.has(topId)
    if (topType !== 'group') return mayOpen(tenant, me, topType, id)
    return groupIds.has(topId) && (!memberKeys.includes(type) || isIn(tenant, topId, id))
  }
}

badgeService.get('/user/:userId/history', (call) => {
  const { tenant, me } = signedInAs(call, call.req.param('userId'))
  const badges = newsOf(tenant, me.id).history(isHeld(tenant, me))
  return call.json({ lastDisplay: lastDisplayOf(tenant, me.id), badges })
})

badgeService.put('/user/:userId/history/lastdisplay', (call) => {
  const { tenant, me } = signedInAs(call, call.req.param('userId'))
  noteDisplay(tenant, me.id)
  return call.body(null, 204)
})

/**
 * A route that takes the matching entries out of the caller's lists. Its first parameter names the group, channel …; entries
 * that are gone already don't matter.
 */
function resetRoute(path: string, topType: TopType, matching: (call: Call, tenant: Tenant) => Matches) {
  const topParam = /:(\w+)/.exec(path)![1]!
  badgeService.delete(`/user/:userId/${path}`, (call) => {
    const { tenant, me } = signedInAs(call, call.req.param('userId'))
    clearBadges(tenant, me.id, topType, call.req.param(topParam) ?? '', matching(call, tenant))
    return call.body(null, 204)
  })
}
type Matches = (key: string, entry: BadgeEntry) => boolean

/** The lists by their names in addresses: "MESSAGE_NEW" is messageNew. */
const ofType =
  (sums: Record<string, readonly BadgeKey[]>) =>
  (call: Call, tenant: Tenant): Matches => {
    const isWanted = (key: BadgeKey) => resetTypeOf(key) === call.req.param('type')
    const wanted = Object.values(sums).flat().find(isWanted) ?? refuse(400, 'unknown type')
    const until = Number(call.req.query('until') ?? Infinity)
    const chat = tenant.messages.get(call.req.param('groupId') ?? '')
    return (key, { id }) => key === wanted && (chat?.get(id)?.creationDate ?? 0) <= until
  }
const ofRecord =
  (param: string, keys?: readonly string[]) =>
  (call: Call): Matches =>
  (key, { id }) =>
    id === call.req.param(param) && (!keys || keys.includes(key))

badgeService.use('/user/:userId/group/:groupId/type/MEMBER_NEW', async (call, next) => {
  const { tenant, me } = signedInAs(call, call.req.param('userId'))
  noteOpened(tenant, me.id, call.req.param('groupId'), true)
  await next()
})
resetRoute('group/:groupId/type/:type', 'group', ofType(newsSums.group))
resetRoute('group/:groupId/event/:eventId', 'group', ofRecord('eventId', newsSums.group.eventSum))
resetRoute('group/:groupId/document/:galleryId', 'group', ofRecord('galleryId', newsSums.group.galleryDocumentSum))
resetRoute('channel/:channelId/type/:type', 'channel', ofType(newsSums.channel))
resetRoute('channel/:channelId/article/:articleId/all', 'channel', (call) => {
  const articleId = call.req.param('articleId')
  return (key, { id, parentId }) => (key === 'articleNew' ? id : parentId) === articleId
})
resetRoute('template/:templateId/type/:type', 'form', ofType(newsSums.form))
resetRoute('template/:templateId/form/:formId', 'form', ofRecord('formId'))
resetRoute('dispatch/mapping/:mappingId/entry/:entryId', 'dispatch', ofRecord('entryId'))

for (const topType of otherTops)
  badgeService.delete(`/user/:userId/${otherNews[topType].path.join('/')}`, (call) => {
    const { tenant, me } = signedInAs(call, call.req.param('userId'))
    for (const topId of newsOf(tenant, me.id).topIds(topType)) clearBadges(tenant, me.id, topType, topId, () => true)
    return call.body(null, 204)
  })
