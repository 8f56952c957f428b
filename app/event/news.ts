import { mdiAccountGroupOutline } from '@quasar/extras/mdi-v7'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { placeOf } from '@/group/news'
import type { KeyIn } from '@/shell/Badge'
import { createNews, type News } from '@/shell/News'
import { showHeldEvent } from './data/eventDetails'
import { EventCacheService } from './data/EventCacheService'
import { namedEvents } from './data/namedEvents'

const texts: News<KeyIn<'eventSum'>>['texts'] = {
  eventNew: ({ topId, id }) =>
    EventCacheService.getEventWrapper(topId, id)?.event.state === 'VOTE' ? 'new_event_poll' : 'new_event',
  eventCanceled: 'new_canceled_event',
  eventUpdatedVote: 'new_updated_event_poll',
  eventUpdatedFinalized: 'new_updated_finalized_event',
  eventFinalized: 'new_finalized_event',
  eventUpdatedVotePoll: 'new_vote_in_event_poll',
  eventUpdatedFinalizedParticipationStateYes: 'new_participation_state_yes_in_finalized_event',
  eventUpdatedFinalizedParticipationStateYesAdditionalPeople:
    'new_participation_state_yes_and_additional_people_in_finalized_event',
  eventUpdatedFinalizedParticipationStateYesAdditionalSinglePerson:
    'new_participation_state_yes_and_one_additional_person_in_finalized_event',
  eventUpdatedFinalizedParticipationStateMaybe: 'new_participation_state_maybe_in_finalized_event',
  eventUpdatedFinalizedParticipationStateMaybeAdditionalPeople:
    'new_participation_state_maybe_and_additional_people_in_finalized_event',
  eventUpdatedFinalizedParticipationStateMaybeAdditionalSinglePerson:
    'new_participation_state_maybe_and_one_additional_person_in_finalized_event',
  eventUpdatedFinalizedParticipationStateNo: 'new_participation_state_no_in_finalized_event',
  eventVoteReminder: 'event_vote_reminder',
  eventParticipationReminder: 'event_participation_reminder',
  eventDateReminder: 'event_date_reminder',
}

/** What is new about the events of groups. */
export const eventNews = createNews<KeyIn<'eventSum'>>({
  texts,
  names: ({ topId, id }) => ({ ...placeOf(topId), eventName: namedEvents.nameOf(topId, id) }),
  icon: () => mdiAccountGroupOutline,
  isOff: ({ topId }) => GroupCacheService.isOff(topId),
  open: ({ topId, id }) => showHeldEvent(topId, id),
  load: (entries) =>
    namedEvents.load(
      entries.filter(({ type }) => type in texts).map(({ topId, id }) => ({ groupId: topId, eventId: id })),
    ),
  forget: namedEvents.forget,
})
