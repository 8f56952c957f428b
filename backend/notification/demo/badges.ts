/*
 * Gives user u4 a history of badges in a demo tenant. Each row becomes a piece of news: those
 * already seen are raised and cleared one by one, those still waiting are raised and left
 * standing. The seen rows go first, so no clearing can touch a waiting one. At the end a display
 * is noted at a moment just after the last seen row.
 */
import type { BadgeKey, TopType } from '@/shell/Badge'
import type { Id } from '@/shell/records'
import { isoMoment } from '../../frame/moments'
import type { Tenant } from '../../frame/tenant'
import { clearBadges, noteDisplay, raiseBadge, type News } from '../badges'

/** The moment, what the news belong to, the badge list, the new thing, who caused it, and the post of a comment or like. */
type Row = [when: string, topType: TopType, topId: Id, key: BadgeKey, id: Id, by: Id, parentId?: Id]

/** What u4 has seen, oldest first. */
const seen: Row[] = [
  ['21 10:05', 'group', 'g12', 'memberNew', 'u31', 'u5'],
  ['19 09:30', 'channel', 'c1', 'articleNew', 'c1a20', 'u3'],
  ['18 16:00', 'dispatch', 'dm1', 'dispatchMappingEntryNew', 'de1', 'u3'],
  ['16 08:45', 'group', 'g3', 'memberAdminNew', 'u3', 'u1'],
  ['14 11:20', 'form', 't2', 'templateFormConfirm', 'f21', 'u1'],
  ['12 13:10', 'channel', 'c2', 'articleReactionNew', 'c2a1likeu2', 'u2', 'c2a1'],
  ['10 17:25', 'channel', 'c2', 'articleCommentNew', 'c2k1', 'u5', 'c2a1'],
  ['8 08:30', 'group', 'g1', 'eventNew', 'e1', 'u1'],
  ['8 09:20', 'group', 'g1', 'eventUpdatedVote', 'e1', 'u1'],
  ['7 09:00', 'group', 'g1', 'eventFinalized', 'e3', 'u1'],
  ['6 08:30', 'group', 'g1', 'galleryDocumentNew', 'gd1', 'u1'],
  ['5 15:00', 'group', 'g1', 'eventCanceled', 'e8', 'u1'],
  ['4 10:00', 'group', 'r3', 'messageNew', 'r3m0', 'u3'],
  ['4 14:15', 'form', 't5', 'templateFormCancel', 'f51', 'u2'],
  ['3 09:05', 'group', 'g6', 'messageNew', 'g6m2', 'u3'],
  ['2 17:40', 'group', 'g1', 'messageNew', 'g1m54', 'u3'],
  ['1 06:50', 'group', 'g12', 'messageNew', 'g12m0', 'u31'],
]

/** What waits for u4. */
const unseen: Row[] = [
  ['230', 'dispatch', 'dm1', 'dispatchMappingEntryNew', 'de2', 'u3'],
  ['200', 'form', 't1', 'templateFormAssignment', 'f11', 'u2'],
  ['150', 'group', 'g1', 'eventNew', 'e11', 'u1'],
  ['120', 'channel', 'c1', 'articleNew', 'c1a26', 'u3'],
  ['90', 'channel', 'c1', 'articleCommentNew', 'c1k5', 'u5', 'c1a25'],
  ['50', 'group', 'r1', 'messageNew', 'r1m3', 'u1'],
  ['31', 'group', 'g1', 'messageNew', 'g1m63', 'u1'],
  ['12', 'group', 'g1', 'messageNew', 'g1m64', 'u2'],
]

/**
 * Rows without a seventh item get an undefined `parentId`. `at` carries the row's own moment,
 * which `remindMembers`, for one, leaves out of its news.
 */
function newsOf([when, topType, topId, key, id, by, parentId]: Row): News {
  return { topType, topId, key, id, by, parentId, at: isoMoment(when) }
}

export function addBadges(tenant: Tenant) {
  for (const row of seen) {
    const news = newsOf(row)
    raiseBadge(tenant, ['u4'], news)
    // Compares the id alone and ignores the key. So e1 of g1, which comes as `eventNew` and again
    // as `eventUpdatedVote`, has to be cleared after each raise.
    clearBadges(tenant, 'u4', news.topType, news.topId, (_key, { id }) => id === news.id)
  }
  for (const row of unseen) raiseBadge(tenant, ['u4'], newsOf(row))
  // Ten minutes after the last seen row, '1 06:50', in the same notation.
  noteDisplay(tenant, 'u4', isoMoment('1 07:00'))
}
