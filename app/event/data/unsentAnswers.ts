import { createWaitingItems, type Waiting } from '@/shell/outbox/waitingItems'
import type { Id } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { UNSENT_ANSWERS } from '@/shell/storage/keys'
import type { Event, PossibleEventDate, PossibleLocation, UserParticipation } from './Event'

/** What the user has said to an event and the server doesn't have yet. Its number is the event's id: only the last word counts. */
export interface UnsentAnswer extends Waiting {
  groupId: Id
  /** The event's, as it was. */
  name?: string
  /** What it is an answer to. */
  seen: string
  participation?: Omit<UserParticipation, 'userId'>
  /** Yes or no by the ids of a poll's options. */
  votes?: Record<Id, boolean>
}

export const unsentAnswers = createWaitingItems<UnsentAnswer>({
  key: UNSENT_ANSWERS,
  isWhole: ({ groupId, participation, votes }) => groupId && (participation ?? votes),
  placeOf: ({ cmId }) => cmId,
})

function addVote(option: PossibleEventDate | PossibleLocation, userId: Id, isYes: boolean) {
  const { usersAlreadyVoted = [], usersPositivelyVoted = [] } = option
  option.usersAlreadyVoted = [...new Set([...usersAlreadyVoted, userId])]
  option.usersPositivelyVoted = [...usersPositivelyVoted.filter((id) => id !== userId), ...(isYes ? [userId] : [])]
  option.currentUserHasPositivelyVoted = isYes
}

/** Puts the answer that waits into a record of the server, which doesn't know it yet. */
export function addUnsentAnswer(event: Event) {
  const { hasFailed, participation, votes } = unsentAnswers.find(event.id) ?? {}
  const userId = UserService.getUserId()
  if (hasFailed || !userId) return
  if (participation) event.userParticipation = { userId, ...participation }
  if (!votes) return
  for (const option of [...event.possibleEventDates, ...event.possibleLocations])
    if (option.id && option.id in votes) addVote(option, userId, votes[option.id]!)
  event.usersAlreadyVoted = [...new Set([...event.usersAlreadyVoted, userId])]
  event.userHasToVoteForDates = event.userHasToVoteForLocations = false
}
