/** What the card of an event says. */
import { mdiCheck, mdiClose, mdiHelp } from '@quasar/extras/mdi-v7'
import type { GroupWrapper } from '@/group/GroupWrapper'
import { t, type KeyUnder } from '@/shell/languages/texts'
import { ZvDateFormatService } from '@/shell/languages/ZvDateFormatService'
import type { Event, EventWrapper, ParticipationState } from '../data/Event'
import { EventService } from '../data/EventService'

/** What the user is asked to do, and until when. */
export function taskOf({ event, needsUsersVote, needsUsersParticipationDecision }: EventWrapper) {
  // The state picks which request and which deadline belong together. When the user isn't asked,
  // key is false or undefined, so a deadline alone gives no text.
  const [key, limit] =
    event.state === 'VOTE'
      ? [needsUsersVote && ('needs_your_vote' as const), event.reminder?.voteTimeLimit]
      : [
          needsUsersParticipationDecision && ('needs_your_participation_decision' as const),
          event.reminder?.participationTimeLimit,
        ]
  if (!key) return undefined
  return limit
    ? t(`events.label.${key}_until`, { date: ZvDateFormatService.formatDateAndTime(limit) })
    : t(`events.label.${key}`)
}

const answers: Record<
  ParticipationState,
  [icon: string, now: KeyUnder<'events.label'>, past: KeyUnder<'events.label'>]
> = {
  JOIN: [mdiCheck, 'you_are_going', 'you_were_going'],
  MAYBE: [mdiHelp, 'you_are_maybe_going', 'you_were_maybe_going'],
  DECLINE: [mdiClose, 'you_are_not_going', 'you_were_not_going'],
}

/** What the user has answered. Nobody goes to a canceled event, or was there. */
export function answerOf({ event }: EventWrapper, group: GroupWrapper['group'] | undefined) {
  const isHeld = event.state === 'FINALIZED' && event.published && !event.canceled
  // Falsy when the event isn't held and also when the user hasn't answered yet; the card shows no
  // answer in both cases.
  const state = isHeld && event.userParticipation?.participationState
  if (!state) return undefined
  const [icon, now, past] = answers[state]
  const [other, ...more] = event.otherUserParticipation ?? []
  // Speaking for both needs certainty about the second person: exactly one other participation, a
  // JOIN, in a rapid group restricted to two users. With three ids in userIds somebody may still
  // be silent, so the text stays 'you_are_going'. An archived event takes its past form instead.
  const areBoth =
    state === 'JOIN' &&
    !event.archived &&
    other?.participationState === 'JOIN' &&
    !more.length &&
    group?.rapid &&
    group.ownerRestriction.userIds.length === 2
  const key = areBoth ? 'you_both_are_going' : event.archived ? past : now
  return { icon, text: t(`events.label.${key}`), isGoing: state === 'JOIN' }
}

/** What others have done since the user last looked. */
export function activityOf({ event, usersWhoVotedList, usersWhoChangedParticipationList }: EventWrapper) {
  if (event.archived) return undefined
  // A poll counts votes, any other state counts changed answers; an empty list is treated like a
  // missing one.
  if (event.state === 'VOTE')
    return usersWhoVotedList?.length ? t('events.label.event_poll_reported_somebody_voted') : undefined
  return usersWhoChangedParticipationList?.length
    ? t('events.label.event_reported_somebody_changed_his_participation')
    : undefined
}

/** What has become of the event since the user last looked. */
export function newsOf(wrapper: EventWrapper) {
  const { archived, canceled, state } = wrapper.event
  const isPoll = state === 'VOTE'
  const kind = isPoll ? 'event_poll_reported' : 'event_reported'
  // The texts come out in this order. A canceled event can still be new, canceled or updated, but
  // loses 'finalized' and the reminder, which would suggest that it takes place.
  const keys: (KeyUnder<'events.label'> | false | undefined)[] = [
    wrapper.wasReportedAsNew && `${kind}_new`,
    wrapper.wasReportedAsCanceled && 'event_reported_canceled',
    wrapper.wasReportedAsUpdated && `${kind}_updated`,
    wrapper.wasReportedAsFinalized && !isPoll && !canceled && 'event_reported_finalized',
    wrapper.wasReminded && !canceled && 'event_reminder_short',
  ]
  // Flags that are off leave false or undefined in keys; flatMap drops those and translates the
  // rest.
  return archived ? [] : keys.flatMap((key) => (key ? [t(`events.label.${key}`)] : []))
}

export function placesOf({ state, selectedLocation, possibleLocations }: Event) {
  // Options are listed only for a poll without a chosen place. An empty list falls through to the
  // last line, so the result has at least one entry.
  const options = state === 'VOTE' && !selectedLocation ? EventService.sortPossibleLocations(possibleLocations) : []
  if (options.length) return options.map(({ location }) => location)
  return [selectedLocation || t('events.label.no_location')]
}

/** "March", with the year when it isn't the current one. */
export function monthOf({ event }: EventWrapper) {
  // The event needs a date here: destructuring undefined would throw.
  const { year, month } = dateOf(event)!
  // Date counts months from 0 too. Without a day it takes the first, so a date on the 31st can't
  // roll over into the next month.
  return ZvDateFormatService.format(new Date(year, month), year === new Date().getFullYear() ? 'MMMM' : 'MMMM YYYY')
}

/** The day under which an event stands in lists. */
export const dateOf = (event: Event) => (event.state === 'VOTE' ? event.earliestPossibleEventDate : event.selectedDate)
