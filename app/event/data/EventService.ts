import type { Id } from '@/shell/records'
import type { VisibleUser } from '@/user/data/userDirectory'
import type { EditedEvent, EventWrapper, ParticipationInfos, PossibleLocation, UserParticipation } from './Event'

interface EventRules {
  /** Fills in everything that screens show of an event beside what the server sends. */
  initEvent(event: EditedEvent): void
  /** Whether the event asks something of the user. */
  initEventWrapper(wrapper: EventWrapper): void
  /** Who comes, who doesn't, and how many they are; nothing for a poll. `ownAnswer` stands in for the saved one. */
  getParticipationInfos(
    wrapper: EventWrapper,
    members: VisibleUser[],
    ownAnswer?: UserParticipation,
  ): ParticipationInfos | undefined
  sortPossibleLocations(locations: PossibleLocation[]): PossibleLocation[]
  removeEvent(eventId: Id, list?: EventWrapper[]): void
  /** A moment after the last change of a date, moves an end that lies before its start. */
  correctValuesWithTimeout(event: EditedEvent): void
}

export const EventService = {} as EventRules
