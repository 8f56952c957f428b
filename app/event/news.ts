/*
 * Turns news entries about events into texts, names, an icon and a way to open the event, and
 * hands all of it to createNews. An entry's topId serves as the group id and its id as the event
 * id throughout. Event names come from namedEvents: load asks it to fetch them, names reads them
 * for the texts, and forget is passed straight through to it.
 */
import { mdiAccountGroupOutline } from '@quasar/extras/mdi-v7'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { inPlace, placeOf } from '@/group/news'
import type { KeyIn } from '@/shell/Badge'
import { createNews, type News } from '@/shell/News'
import { showHeldEvent } from './data/eventDetails'
import { EventCacheService } from './data/EventCacheService'
import { namedEvents } from './data/namedEvents'

const texts: News<KeyIn<'eventSum'>>['texts'] = {
  // Unlike its neighbours, this text depends on the event itself, whose state is looked up in the
  // cache at the time of the call. An event that isn't cached compares as undefined, so it gets
  // the 'new_event' wording.
  eventNew(entry) {
    const isPoll = EventCacheService.getEventWrapper(entry.topId, entry.id)?.event.state === 'VOTE'
    return inPlace(isPoll ? 'new_event_poll' : 'new_event')(entry)
  },
  eventCanceled: inPlace('new_canceled_event'),
  eventUpdatedVote: inPlace('new_updated_event_poll'),
  eventUpdatedFinalized: inPlace('new_updated_finalized_event'),
  eventFinalized: inPlace('new_finalized_event'),
  eventUpdatedVotePoll: inPlace('new_vote_in_event_poll'),
  eventUpdatedFinalizedParticipationStateYes: inPlace('new_participation_state_yes_in_finalized_event'),
  eventUpdatedFinalizedParticipationStateYesAdditionalPeople: inPlace(
    'new_participation_state_yes_and_additional_people_in_finalized_event',
  ),
  eventUpdatedFinalizedParticipationStateYesAdditionalSinglePerson: inPlace(
    'new_participation_state_yes_and_one_additional_person_in_finalized_event',
  ),
  eventUpdatedFinalizedParticipationStateMaybe: inPlace('new_participation_state_maybe_in_finalized_event'),
  eventUpdatedFinalizedParticipationStateMaybeAdditionalPeople: inPlace(
    'new_participation_state_maybe_and_additional_people_in_finalized_event',
  ),
  eventUpdatedFinalizedParticipationStateMaybeAdditionalSinglePerson: inPlace(
    'new_participation_state_maybe_and_one_additional_person_in_finalized_event',
  ),
  eventUpdatedFinalizedParticipationStateNo: inPlace('new_participation_state_no_in_finalized_event'),
  eventVoteReminder: inPlace('event_vote_reminder'),
  eventParticipationReminder: inPlace('event_participation_reminder'),
  eventDateReminder: inPlace('event_date_reminder'),
}

/** What is new about the events of groups. */
export const eventNews = createNews<KeyIn<'eventSum'>>({
  texts,
  names: ({ topId, id }) => ({ ...placeOf(topId), eventName: namedEvents.nameOf(topId, id) }),
  icon: () => mdiAccountGroupOutline,
  isOff: ({ topId }) => GroupCacheService.isOff(topId),
  open: ({ topId, id }) => showHeldEvent(topId, id),
  // The keys of texts double as the filter: entries of a type without a text here request no name.
  // The rest are renamed to the groupId and eventId that namedEvents takes.
  load: (entries) =>
    namedEvents.load(
      entries.filter(({ type }) => type in texts).map(({ topId, id }) => ({ groupId: topId, eventId: id })),
    ),
  forget: namedEvents.forget,
})
