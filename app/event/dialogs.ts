import type { Group } from '@/group/Group'
import type { GroupWrapper } from '@/group/GroupWrapper'
import { asSheet, fromBottom, fromRight } from '@/ui/modal/ZvModalService'
import type { VisibleUser } from '@/user/data/userDirectory'
import type { EventShowParameters } from './show/EventShowController'
import type { EditedEvent, Event, EventOptions, EventWrapper, Price } from './data/Event'
import type { VoteParameters } from './vote/EventVoteAndFinalizeController'

/** Without a wrapper the event is new. */
export interface EditEventParameters {
  groupWrapper: GroupWrapper
  eventWrapper?: EventWrapper
}
/** What was saved, or what somebody else has made of the event meanwhile. */
export type EditEventResult = Event | EventWrapper | 'deleted'

export interface ParticipationParameters {
  eventWrapper: EventWrapper
  members: VisibleUser[]
}

export interface SetParticipationParameters {
  group: Group
  eventWrapper: EventWrapper
  /** What the user wants to add to the answer. */
  adds?: 'guest' | 'comment'
}

export interface ChosenOptions {
  options: EventOptions
  price?: Price
}

export const dialogs = {
  showEventDetails: fromRight<EventShowParameters, undefined>(() => import('./show/EventShow.vue')),
  showEditEventPoll: fromBottom<EditEventParameters, EditEventResult>(() => import('./edit/EditPoll.vue')),
  showEditEventFinalized: fromBottom<EditEventParameters, EditEventResult>(() => import('./edit/EditFinalized.vue')),
  /** Gives the event when votes were saved, or when the poll is closed. */
  showVoteEvent: fromRight<VoteParameters, EventWrapper>(() => import('./vote/EventVoteAndFinalize.vue')),
  showEventParticipants: fromRight<ParticipationParameters, undefined>(
    () => import('./participation/Participants.vue'),
  ),
  /** Gives the event when an answer was saved. */
  showEventSetParticipation: asSheet<SetParticipationParameters, EventWrapper>(
    () => import('./participation/SetParticipation.vue'),
  ),
  showEventOptions: asSheet<{ event: EditedEvent }, ChosenOptions>(() => import('./options/EventOptions.vue')),
}
