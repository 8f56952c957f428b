import type { ParticipationState, UserParticipation } from '@/event/data/Event'
import type { Id } from '@/shell/records'
import type { User } from '@/user/data/User'
import { refuse } from '../frame/call'
import { isMember, membersOf } from '../frame/membership'
import type { Tenant } from '../frame/tenant'
import { canSignIn } from '../user/users'
import { announceReply } from './announce'
import { allEvents, isOpen, isVoteOver, touchEvent, type DateChoice, type StoredEvent } from './events'

/** Refuses a reply to an event that can't be answered any more, or not yet. */
export function checkIsOpen(event: StoredEvent, state: StoredEvent['state']) {
  if (event.state !== state) refuse(409, state === 'VOTE' ? 'the poll is closed' : 'there is no date yet')
  if (!isOpen(event)) refuse(400, 'the event is not open')
}

/** Says yes to the named choices of a poll, and no to all others. */
export function vote(tenant: Tenant, event: StoredEvent, userId: Id, yes: { dates: Id[]; places: Id[] }) {
  checkIsOpen(event, 'VOTE')
  if (isVoteOver(event)) refuse(409, 'the time for votes is over')
  const isKnown = (choices: { id: Id }[], ids: Id[]) => ids.every((id) => choices.some((choice) => choice.id === id))
  if (!isKnown(event.dates, yes.dates) || !isKnown(event.places, yes.places)) refuse(409, 'the choices have changed')
  for (const { id, votes } of event.dates) votes.set(userId, yes.dates.includes(id))
  for (const { id, votes } of event.places) votes.set(userId, yes.places.includes(id))
  touchEvent(tenant, event)
  announceReply(tenant, event, userId, 'EVENT_UPDATED_VOTE_POLL')
}

const answerKinds: Record<ParticipationState, 'YES' | 'MAYBE' | 'NO'> = { JOIN: 'YES', MAYBE: 'MAYBE', DECLINE: 'NO' }

/** Says whether somebody comes to a scheduled event. */
export function answer(tenant: Tenant, event: StoredEvent, { userId, ...reply }: UserParticipation) {
  checkIsOpen(event, 'FINALIZED')
  const { participationState, additionalParticipants: others } = reply
  if (participationState === 'MAYBE' && !event.options.participationStateMaybeAllowed) refuse(400, 'yes or no, please')
  event.answers.set(userId, reply)
  touchEvent(tenant, event)
  if (!participationState) return
  const kind = answerKinds[participationState]
  const guests = others > 1 ? '_ADDITIONAL_PEOPLE' : others ? '_ADDITIONAL_SINGLE_PERSON' : ''
  const type = kind === 'NO' ? (`${kind}` as const) : (`${kind}${guests}` as const)
  announceReply(tenant, event, userId, `EVENT_UPDATED_FINALIZED_PARTICIPATION_STATE_${type}`)
}

const plainYes = () => ({ participationState: 'JOIN' as const, additionalParticipants: 0 })

/** Those who can reply to an event. */
const presentAt = (tenant: Tenant, { groupId }: StoredEvent) =>
  [...membersOf(tenant, tenant.groups.get(groupId)!)].filter((id) => canSignIn(tenant.users.get(id)!))

/** What people have said goes with them: they weren't at what came later. */
export function dropLeavers(tenant: Tenant, event: StoredEvent) {
  const present = new Set(presentAt(tenant, event))
  for (const userId of event.answers.keys()) if (!present.has(userId)) event.answers.delete(userId)
}

/** Whoever has made a poll comes to what it becomes, if the day suits them. Nobody else is taken for coming by their votes. */
export function presumeAuthor({ createdBy, options, answers }: StoredEvent, { votes }: DateChoice) {
  if (options.yesAsDefaultCreator && votes.get(createdBy)) answers.set(createdBy, plainYes())
}

/**
 * The replies that an event presumes of its author and of all others until they give their own. Who can't sign in couldn't take
 * them back.
 */
export function presumeReplies(tenant: Tenant, event: StoredEvent) {
  const { yesAsDefaultCreator, yesAsDefaultAllOthers } = event.options
  for (const userId of presentAt(tenant, event)) {
    if (!(userId === event.createdBy ? yesAsDefaultCreator : yesAsDefaultAllOthers)) continue
    if (event.state === 'FINALIZED') {
      if (!event.answers.has(userId)) event.answers.set(userId, plainYes())
    } else for (const { votes } of [...event.dates, ...event.places]) if (!votes.has(userId)) votes.set(userId, true)
  }
}

/**
 * Whoever joins the group or registers later starts like all others: a year of rehearsals would wait for their answers. To be
 * called before they see events, since people also come into groups by their profiles.
 */
export function presumeRepliesOf(tenant: Tenant, newcomer: User) {
  for (const event of allEvents(tenant)) {
    const { state, fromVote, options, answers, createdBy } = event
    const presumes = state === 'FINALIZED' && !fromVote && options.yesAsDefaultAllOthers && createdBy !== newcomer.id
    if (!presumes || answers.has(newcomer.id) || !isOpen(event)) continue
    if (!isMember(tenant, tenant.groups.get(event.groupId)!, newcomer)) continue
    answers.set(newcomer.id, plainYes())
    touchEvent(tenant, event)
  }
}
