import type { GroupReference } from '@/shell/caches'
import type { Id } from '@/shell/records'
import type {
  CheckInResult,
  EditedEvent,
  Event,
  EventInfos,
  EventsMetaData,
  EventWrapper,
  ParticipationState,
} from './Event'
import type { Vote } from './EventDataService'

interface GroupRecord {
  id: Id
}

interface EventCache {
  start(): void

  getEventWrapper(groupId: Id, eventId: Id): EventWrapper | undefined
  /** Loads an event that isn't held, behind a spinner. Nothing when it was deleted; fails when it can't be loaded. */
  getOrLoadEventWrapper(groupId: Id, eventId: Id): Promise<EventWrapper | undefined>
  getCachedEventWrapperWithoutGroupId(eventId: Id): EventWrapper | undefined
  /** Of all groups, the next first. */
  getAllUpcomingAndCanceledEventWrappers(): EventWrapper[]
  getEventInfos(groupId: Id): EventInfos
  /** Live: the lists of the open group and how their loading goes. */
  getEventsMetaData(): EventsMetaData
  /** For records from elsewhere, such as what a search finds. They aren't kept. */
  initEventComplete(event: Event): EventWrapper

  /** Loads what has changed in all groups. Never fails: the loading state tells. */
  refreshEvents(): Promise<void>
  /** Loads one event; gives nothing when it is over or deleted. */
  load(group: GroupRecord, eventId: Id): Promise<Event | undefined>
  /** Loads the group's events in the background. */
  getEvents(groupWrapper: GroupReference): void
  getArchivedEvents(groupWrapper: GroupReference): Promise<void>

  createEvent(isPoll: boolean, event: EditedEvent, group: GroupRecord, imagePending: boolean): Promise<Event>
  updateEvent(
    isPoll: boolean,
    event: EditedEvent,
    group: GroupRecord,
    imagePending: boolean,
    notify?: boolean,
    message?: string,
  ): Promise<Event>
  publishEvent(event: EditedEvent, group: GroupRecord, notify?: boolean, message?: string): Promise<EventWrapper>
  cancelEvent(event: EditedEvent, group: GroupRecord, notify?: boolean, message?: string): Promise<EventWrapper>
  removeEvent(group: GroupRecord, event: EditedEvent, notify?: boolean, message?: string): Promise<void>
  vote(group: GroupRecord, eventId: Id, dateVotes: Vote[], locationVotes: Vote[]): Promise<EventWrapper>
  finalize(
    group: GroupRecord,
    eventId: Id,
    dateId: Id,
    locationId: Id | undefined,
    notify?: boolean,
    message?: string,
  ): Promise<EventWrapper>
  saveUserParticipation(
    group: GroupRecord,
    eventId: Id,
    state: ParticipationState | undefined,
    personalNote: string,
    additionalParticipants: number,
  ): Promise<EventWrapper>
  checkIn(group: GroupRecord, eventId: Id, userId: Id): Promise<CheckInResult>

  removeFromCachedList(groupId: Id, eventId: Id, deleteCalendarEntry: boolean): void
  /** Looks up the attached documents again. */
  refreshDocumentInfos(wrapper: EventWrapper): Promise<void>
  /** Writes the event into the device's calendar, or what has changed of it. False when the user chose no calendar. */
  createUpdateOrDeleteCalendarEntry(wrapper: EventWrapper, oldEvent?: Event): Promise<boolean>
}

/** The events of all groups of the signed-in user. */
export const EventCacheService = { start: () => undefined } as unknown as EventCache
