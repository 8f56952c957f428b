/*
 * Checks the rules that turn the server's badge lists into the sums and lists people see, with
 * plain records and no mocks. The summaries are compared with the lists behind them. A record is
 * then followed while it loses its empty lists, is emptied here and is reset by the server, one
 * function's result going into the next.
 */
import { describe, expect, it } from 'vitest'
import { resetTypeOf, type BadgeKey, type ServerBadges } from '@/shell/Badge'
import { summaryOf, groupSummary, newlyListed, totalsOf, withEmptied, withoutEmptyLists, withReset } from './badgeRules'

/**
 * The last character of an id becomes its day, so 'e6' dates from 2026-03-06 and ids must end in a
 * digit from 1 to 9. The list's own date lies between e1 and e6.
 */
const list = (...ids: string[]) => ({
  values: ids.map((id) => ({ id, createdAt: `2026-03-0${id.at(-1)}` })),
  lastModified: '2026-03-05',
})

it('sums up the lists of groups, channels and form templates', () => {
  const group = groupSummary({
    groupSeen: false,
    lastModifiedDisplay: '2026-03-05',
    messageNew: list('m1', 'm2'),
    memberNew: list('u1'),
    memberAdminNew: list('u2'),
    galleryNew: list('p1'),
    galleryDocumentNew: list('d1'),
    galleryDocumentUnread: list('d2'),
    eventNew: list('e1'),
    eventUpdatedFinalizedParticipationStateNo: list('e3'),
    eventUpdatedFinalizedParticipationStateYes: list('e1', 'e2'),
    eventUpdatedFinalizedParticipationStateMaybe: list('e2'), // an answer like the others
  })
  // 2 messages, 2 members, 2 documents and 4 events make 10. Five event entries give 4, since two
  // of them share a line.
  expect(group).toMatchObject({
    newGroup: true,
    messageSum: 2,
    memberSum: 2,
    gallerySum: 1,
    galleryDocumentSum: 2,
    eventSum: 4,
    sum: 10, // without pictures
    lastModifiedDisplay: '2026-03-05',
    eventCanceledList: [],
  })
  // Lists keep duplicates that the sums drop. Their order follows the keys in `newsLists`, not the
  // record, where e3 comes first.
  expect(group.eventSomebodyChangedParticipationList.map(({ id }) => id)).toEqual(['e1', 'e2', 'e2', 'e3'])
  expect(groupSummary({ groupSeen: true })).toMatchObject({ sum: 0, newGroup: false })
  expect(summaryOf('channel', { articleNew: list('a1'), articleReactionNew: list('l1', 'l2') })).toMatchObject({
    articleSum: 1,
    articleCommentSum: 0,
    articleReactionSum: 2,
    sum: 3,
  })
  const about = (parentId: string, ...ids: string[]) => ids.map((id) => ({ id, parentId }))
  const likes = [...about('a1', 'l1', 'l2', 'l3'), ...about('a2', 'l4')]
  // Four likes with two different parents count as 2, while the list still holds the four.
  expect(summaryOf('channel', { articleReactionNew: { values: likes } })).toMatchObject({
    sum: 2,
    articleReactionNewList: likes,
  })
  expect(groupSummary({ memberNew: list('u1', 'u2', 'u3'), eventUpdatedVotePoll: list('e1', 'e1') }).sum).toBe(2)
  expect(summaryOf('form', { templateFormAssignment: list('f1', 'f2'), templateFormCancel: list('f3') })).toMatchObject(
    {
      formAssignmentSum: 2,
      formConfirmSum: 0,
      formCancelSum: 1,
      sum: 3,
    },
  )
})

describe('what is newly listed', () => {
  const now: ServerBadges = { eventNew: { ...list('e1', 'e6', 'e7'), lastModified: '2026-03-07' } }
  it.each<[string, ServerBadges | undefined, string[]]>([
    ['at the first load', undefined, ['e1', 'e6', 'e7']],
    ['when nothing was listed', { messageNew: list('m1') }, ['e1', 'e6', 'e7']],
    ['when some was listed', { eventNew: list('e1') }, ['e6', 'e7']],
    ['when the list was emptied here only', withEmptied({ eventNew: list('e1') }, ['eventNew']), ['e6', 'e7']],
    ['when nothing has changed', now, []],
  ])('%s', (_when, held, ids) => {
    // The held list's `lastModified` decides, not its entries, and emptying keeps that date: e1
    // doesn't come back as news. The comparison is strict, so e7 isn't new against a list modified
    // on its own day.
    expect(newlyListed('eventNew', now, held).map(({ id }) => id)).toEqual(ids)
  })
})

it('tells lists that were emptied here from those that the server has emptied', () => {
  const badges = { groupSeen: false, lastModifiedDisplay: 'x', messageNew: list('m1'), eventNew: list() }
  const fresh = withoutEmptyLists(badges)
  expect(fresh).toEqual({ groupSeen: false, lastModifiedDisplay: 'x', messageNew: list('m1') })
  const emptied = withEmptied(fresh, ['messageNew', 'memberNew'])
  // The emptied list stays as a key without values; `memberNew` wasn't held, so it isn't added.
  expect(emptied).toEqual({ ...fresh, messageNew: list() })
  expect(withReset(emptied, 'messageNew')).toEqual({ groupSeen: false, lastModifiedDisplay: 'x' })
  expect(withReset(emptied, 'memberNew').groupSeen).toBe(true)
})

it.each<[BadgeKey, string]>([
  ['messageNew', 'MESSAGE_NEW'],
  ['articleNew', 'ARTICLE_PUBLISHED'],
  [
    'eventUpdatedFinalizedParticipationStateYesAdditionalSinglePerson',
    'EVENT_UPDATED_FINALIZED_PARTICIPATION_STATE_YES_ADDITIONAL_SINGLE_PERSON',
  ],
])('the server calls %s %s', (key, type) => {
  expect(resetTypeOf(key)).toBe(type)
})

it('adds everything up, without what is not there yet', () => {
  const groups = { newBadgeCountGroups: 2, newBadgeCountRapidGroups: 3 }
  expect(totalsOf({ groups })).toMatchObject({ allBadgeCount: 5 })
  // `toMatchObject` would let an extra 0 pass, so absence needs its own check.
  expect(totalsOf({ groups })).not.toHaveProperty('dispatchMappingBadgeCount')
  const forms = { newBadgeCountForms: 1, newBadgeCountCampaigns: 2, newBadgeCountSurveys: 4 }
  // 2 + 3 + 10 + 1 + 2 + 4 + 20 = 42.
  expect(totalsOf({ groups, forms, channels: 10, others: { dispatchMappingBadgeCount: 20 } })).toMatchObject({
    allBadgeCount: 42,
  })
})
