/*
 * Takes what members say to an event, lets owners turn a poll into a scheduled event, and checks
 * guests in. Each call reads its body before eventOfCall finds the event, so the checks see its
 * state after the wait. Votes need the state VOTE, answers and check-ins need FINALIZED, and the
 * finalization call leads from one to the other.
 */
import { Hono } from 'hono'
import type { CheckInResult, ParticipationState } from '@/event/data/Event'
import { bodyOf, refuse, textOf, type CallEnv } from '../frame/call'
import { isMember, isOwner } from '../frame/membership'
import { announceChange } from './announce'
import { idsIn } from './eventFields'
import { eventOfCall } from './eventOfCall'
import { touchEvent } from './events'
import { answer, checkIsOpen, presumeAuthor, vote } from './replies'

/** Votes, answers and tickets. */
export const replyCalls = new Hono<CallEnv>()

replyCalls.put('/:eventId/group/:groupId/finalization', async (call) => {
  const { possibleEventDateId, possibleLocationId, message } = await bodyOf(call)
  const { tenant, me, group, event, answer: answerWithEvent } = eventOfCall(call)
  if (!isOwner(tenant, group, me)) refuse(400, 'for owners only')
  // The time limit for votes plays no part: an owner can decide before it as well as after.
  checkIsOpen(event, 'VOTE')
  const date = event.dates.find(({ id }) => id === possibleEventDateId) ?? refuse(409, 'the date is gone')
  const place = event.places.find(({ id }) => id === possibleLocationId)
  // A place is needed only if the poll offers some. Both 409s meet owners whose choice was removed
  // by an edit in the meantime.
  if (event.places.length && !place) refuse(409, 'the place is gone')
  const selection = { selectedDate: date.date, selectedEnd: date.end, selectedLocation: place?.location }
  // The choices and their votes stay on the record. fromVote keeps presumeRepliesOf from saying
  // yes for people who join later.
  Object.assign(event, { state: 'FINALIZED', fromVote: true, ...selection })
  presumeAuthor(event, date)
  touchEvent(tenant, event)
  announceChange(tenant, event, me, 'EVENT_FINALIZED', textOf(message))
  return answerWithEvent()
})

replyCalls.put('/:eventId/group/:groupId/voting', async (call) => {
  const { dateVotes, locationVotes } = await bodyOf(call)
  const { tenant, me, event, answer: answerWithEvent } = eventOfCall(call)
  // Only the yes votes are named, and each call replaces the earlier votes. With dates o1 and o2,
  // sending o2 alone stores no for o1 and yes for o2.
  vote(tenant, event, me.id, { dates: idsIn(dateVotes), places: idsIn(locationVotes) })
  return answerWithEvent()
})

const states: ParticipationState[] = ['JOIN', 'MAYBE', 'DECLINE']
const MOST_GUESTS = 9999

replyCalls.put('/:eventId/group/:groupId/userparticipation', async (call) => {
  const { participationState, personalNote, additionalParticipants } = await bodyOf(call)
  const { tenant, me, event, answer: answerWithEvent } = eventOfCall(call)
  // A missing number counts as 0 and "2" as 2, while 1.5 and "x" are refused.
  const guests = Number(additionalParticipants ?? 0)
  if (!Number.isInteger(guests) || guests < 0 || guests > MOST_GUESTS) refuse(400, 'how many others?')
  answer(tenant, event, {
    userId: me.id,
    participationState: states.find((state) => state === participationState),
    personalNote: textOf(personalNote) || undefined,
    additionalParticipants: guests,
  })
  return answerWithEvent()
})

/** At the entrance an owner scans the tickets. */
replyCalls.put('/:eventId/group/:groupId/usercheckin', async (call) => {
  const userId = textOf((await bodyOf(call)).userId)
  const { tenant, me, group, event } = eventOfCall(call)
  if (!isOwner(tenant, group, me)) refuse(400, 'for owners only')
  checkIsOpen(event, 'FINALIZED')
  const guest = tenant.users.get(userId)
  const result = (state: CheckInResult['state'], more: Partial<CheckInResult> = {}) =>
    call.json({ state, userAlias: '', ...more })
  if (!guest || !isMember(tenant, group, guest)) return result('USER_NOT_VALID')
  const userAlias = guest.alias ?? ''
  const { participationState, personalNote, additionalParticipants } = event.answers.get(userId) ?? {}
  // MAYBE, DECLINE and no answer at all are turned away alike, though with the name.
  if (participationState !== 'JOIN') return result('USER_DOES_NOT_PARTICIPATE_ON_EVENT', { userAlias })
  // Read before the id is added, or the first scan would already report a second one. The event
  // isn't touched, as eventFor leaves check-ins out of the record.
  const isHere = event.checkedIn.has(userId)
  event.checkedIn.add(userId)
  return result(isHere ? 'USER_HAS_ALREADY_CHECKED_IN' : 'OK', { userAlias, personalNote, additionalParticipants })
})
