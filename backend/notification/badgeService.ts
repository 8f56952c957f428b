import { Hono } from 'hono'
import type { ChatMessage } from '@/group/Group'
import { EVENT_KEYS } from '@/shell/Badge'
import type { Id } from '@/shell/records'
import type { User } from '@/user/data/User'
import { bodyOf, refuse, signedInAs, type Call, type CallEnv } from '../frame/call'
import { groupsOf } from '../frame/groupList'
import { now, type Tenant } from '../frame/tenant'
import { isMember } from '../frame/membership'
import {
  badgesOfUser,
  clearAllBadges,
  clearBadges,
  mayOpen,
  topOf,
  topsOf,
  type BadgeEntry,
  type HistoryEntry,
  type Top,
  type TopType,
} from './badges'

const documentKeys = ['galleryDocumentNew', 'galleryDocumentUnread']
const formKeys = ['templateFormAssignment', 'templateFormConfirm', 'templateFormCancel']

/** The names of the lists in addresses: "MESSAGE_NEW" is messageNew. */
const resetTypes: Record<'group' | 'channel' | 'template', Record<string, string>> = {
  group: byType(['messageNew', 'memberNew', 'memberAdminNew', ...documentKeys, ...EVENT_KEYS]),
  channel: {
    ARTICLE_PUBLISHED: 'articleNew',
    ARTICLE_COMMENT_NEW: 'articleCommentNew',
    ARTICLE_REACTION_NEW: 'articleReactionNew',
  },
  template: byType(formKeys),
}
function byType(keys: string[]) {
  return Object.fromEntries(keys.map((key) => [key.replace(/[A-Z]/g, '_$&').toUpperCase(), key]))
}

/** That somebody votes or comes to an event stands in the chat, but moves no group to the top. */
const isNews = ({ systemMessage, content }: ChatMessage) =>
  !systemMessage || !/"type":"EVENT_UPDATED_(VOTE_POLL|FINALIZED_PARTICIPATION)/.test(content)

const memberKeys = ['memberNew', 'memberAdminNew']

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

/** All badge lists of a user, with an entry for each group: its date decides the order on the start page. */
function badgesFor(tenant: Tenant, me: User) {
  const { dispatch } = badgesOfUser(tenant, me.id)
  const groups = groupsOf(tenant, me).map((group) => {
    const top = topOf(tenant, me.id, 'group', group.id)
    const lastMessage = tenant.messages.get(group.id)?.findLast(isNews)?.creationDate ?? group.creationDate
    const lastModifiedDisplay = [top.lastModifiedDisplay, new Date(lastMessage).toISOString()].sort().at(-1)
    return [group.id, { ...groupLists(tenant, group.id, top.lists), groupSeen: top.groupSeen, lastModifiedDisplay }]
  })
  const listed = (topType: TopType) =>
    Object.fromEntries(
      topsOf(tenant, me, topType).map(([id, { lists, lastModifiedDisplay }]) => [
        id,
        { ...lists, lastModifiedDisplay },
      ]),
    )
  return {
    badges: Object.fromEntries(groups),
    channelBadges: listed('channel'),
    formBadges: listed('form'),
    dispatchMappingBadges: [...dispatch.values()].map(({ lists }) => lists),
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
  const { lastDisplay, history } = badgesOfUser(tenant, me.id)
  return call.json({ lastDisplay, badges: history.filter(isHeld(tenant, me)) })
})

badgeService.put('/user/:userId/history/lastdisplay', (call) => {
  const { tenant, me } = signedInAs(call, call.req.param('userId'))
  badgesOfUser(tenant, me.id).lastDisplay = new Date(now()).toISOString()
  return call.body(null, 204)
})

/** A route that takes the matching entries out of the caller's lists. Entries that are gone already don't matter. */
function resetRoute(path: string, topType: TopType, topParam: string, matching: (call: Call) => Matches) {
  badgeService.delete(`/user/:userId/${path}`, (call) => {
    const { tenant, me } = signedInAs(call, call.req.param('userId'))
    clearBadges(tenant, me.id, topType, call.req.param(topParam) ?? '', matching(call))
    return call.body(null, 204)
  })
}
type Matches = (key: string, entry: BadgeEntry) => boolean

const ofType =
  (kind: keyof typeof resetTypes) =>
  (call: Call): Matches => {
    const wanted = resetTypes[kind][call.req.param('type') ?? ''] ?? refuse(400, 'unknown type')
    return (key) => key === wanted
  }
const ofRecord =
  (param: string, keys?: string[]) =>
  (call: Call): Matches =>
  (key, { id }) =>
    id === call.req.param(param) && (!keys || keys.includes(key))

badgeService.use('/user/:userId/group/:groupId/type/MEMBER_NEW', async (call, next) => {
  const { tenant, me } = signedInAs(call, call.req.param('userId'))
  const top = badgesOfUser(tenant, me.id).group.get(call.req.param('groupId'))
  if (top) top.groupSeen = true
  await next()
})
resetRoute('group/:groupId/type/:type', 'group', 'groupId', ofType('group'))
resetRoute('group/:groupId/event/:eventId', 'group', 'groupId', ofRecord('eventId', [...EVENT_KEYS]))
resetRoute('group/:groupId/document/:galleryId', 'group', 'groupId', ofRecord('galleryId', documentKeys))
resetRoute('channel/:channelId/type/:type', 'channel', 'channelId', ofType('channel'))
resetRoute('channel/:channelId/article/:articleId/all', 'channel', 'channelId', (call) => {
  const articleId = call.req.param('articleId')
  return (key, { id, parentId }) => (key === 'articleNew' ? id : parentId) === articleId
})
resetRoute('template/:templateId/type/:type', 'form', 'templateId', ofType('template'))
resetRoute('template/:templateId/form/:formId', 'form', 'templateId', ofRecord('formId'))
resetRoute('dispatch/mapping/:mappingId/entry/:entryId', 'dispatch', 'mappingId', ofRecord('entryId'))

badgeService.delete('/user/:userId/dispatch/mapping', (call) => {
  const { tenant, me } = signedInAs(call, call.req.param('userId'))
  for (const mappingId of badgesOfUser(tenant, me.id).dispatch.keys())
    clearBadges(tenant, me.id, 'dispatch', mappingId, () => true)
  return call.body(null, 204)
})
