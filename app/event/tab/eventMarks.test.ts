/*
 * Follows the marks on event wrappers through one visit: badges are added, wrappers are marked,
 * and clearing forgets it all. The marks object remembers what it was given, while markAll writes
 * the result onto the wrappers themselves.
 */
import { expect, test } from 'vitest'
import type { GroupBadgeSummary } from '@/shell/Badge'
import type { EventWrapper } from '../data/Event'
import { createEventMarks } from './eventMarks'

const wrapperOf = (id: string, fromVote = false) => ({ event: { id, fromVote } }) as EventWrapper
const badges = (lists: Partial<GroupBadgeSummary>) => lists as GroupBadgeSummary
const entry = (id: string, originatorUserId?: string) => ({ id, originatorUserId })

test('events are marked by what is new, also those that come later, until the user looks again', () => {
  const marks = createEventMarks()
  const [scheduled, closedPoll, late] = [wrapperOf('a'), wrapperOf('b', true), wrapperOf('c')]
  // Both a and b are in the same list, and fromVote decides: b counts as finalized, a as new.
  // Votes by u1, u2 and u1 again give each voter once.
  marks.add(
    badges({
      eventFinalizedList: [entry('a'), entry('b')],
      eventSomebodyVotedList: [entry('c', 'u1'), entry('c', 'u2'), entry('c', 'u1')],
    }),
  )
  marks.markAll([scheduled, closedPoll])
  expect(scheduled).toMatchObject({ wasReportedAsNew: true, wasReportedAsFinalized: false })
  expect(closedPoll).toMatchObject({ wasReportedAsNew: false, wasReportedAsFinalized: true })

  // Empty badges take no mark away, and c still gets its voters although its wrapper comes only
  // now.
  marks.add(badges({})) // the server has been told
  marks.markAll([scheduled, closedPoll, late])
  expect(scheduled.wasReportedAsNew).toBe(true)
  expect(late.usersWhoVotedList).toEqual(['u1', 'u2'])

  marks.clear()
  marks.markAll([late])
  expect(late.usersWhoVotedList).toEqual([])
})
