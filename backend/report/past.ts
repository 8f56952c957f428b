/*
 * Builds the history of a tenant that has none yet, so that reports can look back at once. First
 * the range of days is set, then come the acts found in the records, then the arrivals of people
 * and groups, and last the standing of each day that is over. Days before the start also get
 * made-up acts. All numbers pass through count and keepStanding, and countMessage serves newly
 * sent messages as well.
 */
import type { ChatMessage } from '@/group/Group'
import type { Id, Iso, Ms } from '@/shell/records'
import { postsOf } from '../channel/posts'
import { allEvents } from '../event/events'
import type { Act } from '../frame/acts'
import type { Tenant } from '../frame/tenant'
import { registrationOf } from '../user/registrations'
import { presentUsers } from '../user/users'
import { actsOn, daysSince, daysToRegister, wasActive } from './demo/madeUp'
import { count, dayOf, historyOf, keepStanding, standingOn, startOf } from './history'

/** So many days before the start are part of the history. */
const BEFORE = 89

const kinds = {
  TEXT: 'textSentCount',
  VOICE: 'voiceSentCount',
  DOCUMENT: 'docSentCount',
  IMAGE: 'imageSentCount',
} as const

/** Counts a message, and the documents and pictures in it. */
export function countMessage(tenant: Tenant, message: ChatMessage, day?: number) {
  // A missing day stays undefined, so that count falls back to its default, the day that goes on.
  const { messageType, userId, documentEmbeddedGalleryIds = [], imageEmbeddedGalleryIds = [] } = message
  count(tenant, userId, kinds[messageType], 1, day)
  // An empty list gives 0 times, which count leaves out. A DOCUMENT message with two embedded
  // documents adds 3 in all, while its sender becomes active only once.
  count(tenant, userId, 'docSentCount', documentEmbeddedGalleryIds.length, day)
  count(tenant, userId, 'imageSentCount', imageEmbeddedGalleryIds.length, day)
}

/**
 * Where startOf is 0, as with few people, each record dated after the beginning of 1970 is real.
 */
const isReal = (tenant: Tenant, at: Iso | Ms) => new Date(at).getTime() > startOf(tenant)

/** Counts what the records still tell of what people have written since the start. */
function recallActs(tenant: Tenant) {
  // Moments that are missing or lie before the start are skipped. Without by nobody becomes
  // active, and without times it counts once.
  const recall = (at: Iso | undefined, act: Act, by?: Id, times?: number) => {
    if (at && isReal(tenant, at)) count(tenant, by, act, times, dayOf(tenant, at))
  }
  for (const message of [...tenant.messages.values()].flatMap((chat) => [...chat.values()]))
    if (!message.systemMessage && isReal(tenant, message.creationDate))
      countMessage(tenant, message, dayOf(tenant, message.creationDate))
  for (const { published, publishedAt, readers, comments } of postsOf(tenant).values()) {
    if (published) recall(publishedAt, 'articlePublishedCount')
    recall(publishedAt, 'readCount', undefined, readers.size) // most people read a post on its day
    for (const { createdAt, authorUserId } of comments.values()) recall(createdAt, 'commentCount', authorUserId)
  }
  // An event without publishedAt has not come out and is passed over by recall.
  for (const { publishedAt, state } of allEvents(tenant))
    recall(publishedAt, state === 'VOTE' ? 'pollPublishedCount' : 'fixPublishedCount')
}

/** Counts who and what has come on which day: a made-up one for what the demo has had from the start. */
function recallArrivals(tenant: Tenant, firstRealDay: number) {
  // With 20000 as the first real day, a demo record that came 24 days before gets day 19976.
  const arrivalOf = ({ id, createdAt }: { id: Id; createdAt: Iso }, comesInWaves = false) =>
    isReal(tenant, createdAt) ? dayOf(tenant, createdAt) : firstRealDay - daysSince(id, comesInWaves)
  const users = presentUsers(tenant).map((user) => {
    const invited = arrivalOf(user, true)
    const completedAt = registrationOf(tenant, user.id)?.completedAt
    // Demo users register 1 to 6 days after the invitation, but before the first real day. Invited
    // on 19997 with 5 days to go, and 20000 as the first real day, it is 19999 instead of 20002.
    const madeUp = isReal(tenant, user.createdAt)
      ? invited
      : Math.min(invited + daysToRegister(user.id), firstRealDay - 1)
    const registered = completedAt ? dayOf(tenant, completedAt) : madeUp
    // Infinity is later than any day, so those who are not confirmed stay among the invited on
    // each day.
    return { id: user.id, invited, registered: user.state === 'CONFIRMED' ? registered : Infinity }
  })
  const groups = [...tenant.groups.values()].map((group) => ({ isChat: group.rapid, came: arrivalOf(group) }))
  for (const { invited, registered } of users) {
    // Arrivals before firstDay are dropped by count, yet the standing of the first days still
    // includes these people.
    count(tenant, undefined, 'invitedCount', 1, invited)
    if (registered < Infinity) count(tenant, undefined, 'confirmedCount', 1, registered)
  }
  for (const { isChat, came } of groups)
    count(tenant, undefined, isChat ? 'rapidCreatedCount' : 'privateCreatedCount', 1, came)
  return { users, groups }
}

/** Fills the history until now, for an organisation that has none yet. */
export function recallPast(tenant: Tenant) {
  const today = dayOf(tenant)
  const isMadeUp = startOf(tenant) > 0
  const firstRealDay = isMadeUp ? dayOf(tenant, startOf(tenant)) : today
  // Has to come before anything is counted: count drops days before firstDay and places the bits
  // of activeDays from it. With 20000 as the first real day the history begins at 19911.
  Object.assign(historyOf(tenant), { firstDay: firstRealDay - BEFORE, lastDay: today })
  recallActs(tenant)
  const { users, groups } = recallArrivals(tenant, firstRealDay)
  // Today's figures are the measure for earlier days: with 50 registered now and 20 by that day, a
  // count of 10 becomes 4.
  const now = standingOn(tenant, today)
  for (let day = firstRealDay - BEFORE; day < today; day++) {
    const here = users.filter(({ invited }) => invited <= day)
    const members = here.filter(({ registered }) => registered <= day)
    // There were fewer events and settings as well.
    const fewer = Object.entries(now).map(([name, count]) => [
      name,
      Math.round((count * members.length) / (now.registered || 1)),
    ])
    // The names after the spread replace the scaled figures, since arrivals tell these exactly.
    keepStanding(tenant, day, {
      ...(Object.fromEntries(fewer) as typeof now),
      registered: members.length,
      invited: here.length - members.length,
      groups: groups.filter(({ isChat, came }) => !isChat && came <= day).length,
      chats: groups.filter(({ isChat, came }) => isChat && came <= day).length,
      likes: isMadeUp && day < firstRealDay ? makeUp(tenant, day, members) : standingOn(tenant, day).likes,
    })
  }
}

/** Fills a day before the start; the result are its likes. */
function makeUp(tenant: Tenant, day: number, members: { id: Id }[]) {
  const active = members.filter(({ id }) => wasActive(id, day))
  // Without an act and with 0 times, this only sets the person's bit and raises activeCount.
  for (const { id } of active) count(tenant, id, undefined, 0, day)
  // Likes are no act that is counted; they belong to the standing of the day, so they go back to
  // the caller.
  const { likes, ...acts } = actsOn(day, active.length)
  for (const [act, times] of Object.entries(acts)) count(tenant, undefined, act as Act, times, day)
  return likes
}
