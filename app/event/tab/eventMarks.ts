import type { BadgeEntry, GroupBadgeSummary } from '@/shell/Badge'
import type { Id } from '@/shell/records'
import type { EventWrapper } from '../data/Event'

const LISTS = [
  'eventNewList',
  'eventCanceledList',
  'eventUpdatedVoteList',
  'eventUpdatedFinalizedList',
  'eventFinalizedList',
  'eventSomebodyVotedList',
  'eventSomebodyChangedParticipationList',
  'eventRemindedList',
] as const
type ListName = (typeof LISTS)[number]

export const isNewsOf = (eventId: Id, badges?: GroupBadgeSummary) =>
  LISTS.some((name) => badges?.[name]?.some(({ id }) => id === eventId))

/**
 * What is new about the events of a group since the user last looked. The server forgets it as soon as the tab has been
 * opened, often before the events are there: it is kept here, so that they can be marked when they come.
 */
export function createEventMarks() {
  const entries = new Map<ListName, BadgeEntry[]>()

  function add(badges: GroupBadgeSummary | undefined) {
    for (const name of LISTS) entries.set(name, [...(entries.get(name) ?? []), ...(badges?.[name] ?? [])])
  }

  const has = (name: ListName, eventId: Id) => entries.get(name)?.some(({ id }) => id === eventId) ?? false
  const usersOf = (name: ListName, eventId: Id) => {
    const found = entries.get(name)?.filter(({ id, originatorUserId }) => id === eventId && originatorUserId) ?? []
    return [...new Set(found.map(({ originatorUserId }) => originatorUserId!))]
  }

  function mark(wrapper: EventWrapper) {
    const { id, fromVote } = wrapper.event
    const isFinalized = has('eventFinalizedList', id)
    wrapper.wasReportedAsNew = has('eventNewList', id) || (isFinalized && !fromVote)
    wrapper.wasReportedAsCanceled = has('eventCanceledList', id)
    wrapper.wasReportedAsUpdated = has('eventUpdatedVoteList', id) || has('eventUpdatedFinalizedList', id)
    wrapper.wasReportedAsFinalized = isFinalized && fromVote
    wrapper.wasReminded = has('eventRemindedList', id)
    wrapper.usersWhoVotedList = usersOf('eventSomebodyVotedList', id)
    wrapper.usersWhoChangedParticipationList = usersOf('eventSomebodyChangedParticipationList', id)
  }

  return {
    add,
    markAll: (wrappers: readonly EventWrapper[] = []) => wrappers.forEach(mark),
    clear: () => entries.clear(),
  }
}
