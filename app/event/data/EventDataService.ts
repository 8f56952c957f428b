import { BaseUrl } from '@/shell/config'
import { get, post, put } from '@/shell/http/answers'
import { newCmId } from '@/shell/http/newCmId'
import { mayComeTwice } from '@/shell/http/sendNew'
import type { Id } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import {
  detailsOf,
  isPoll,
  type CheckInResult,
  type EditedEvent,
  type Event,
  type PossibleEventDate,
  type StoredEvent,
  type UserParticipation,
} from './Event'

/** Whether the members hear of a change, and what its author says about it. */
export interface Notice {
  notify?: boolean
  message?: string
}
/** An option of a poll that the user votes for. */
export interface Vote {
  id: Id
}

/** Ids also come from links into the app: each stays one segment of the path. */
const url = (...path: string[]) => BaseUrl.event + path.map(encodeURIComponent).join('/')
const eventUrl = (groupId: Id, eventId: Id, ...path: string[]) => url(eventId, 'group', groupId, ...path)

/** Servers that don't take its number leave it to `findSent` whether a lost one has come through. */
async function create(address: string, event: object) {
  const numbered = { ...event, cmId: newCmId() }
  return post<Event>(address, numbered, mayComeTwice(numbered))
}

/** A change of which the members hear. */
const tell = async (address: string, notice?: Notice, body?: object) =>
  put<Event>(address, { ...body, ...notice }, { zvSetsOff: true })

/** What only the app needs. */
const derived: string[] = [
  'imageUrl',
  'earliestPossibleEventDate',
  'selectedDateInfos',
  'sortDate',
  'latestDate',
  'newEventOrUpdatedImageAndImageNotUploadedYet',
  'dateInfos',
  'firstEntryOfMonth',
] satisfies (keyof Event | keyof PossibleEventDate | keyof PossibleEventDate['date'])[]
const recordOf = (event: EditedEvent) =>
  JSON.parse(JSON.stringify(event, (name, value) => (derived.includes(name) ? undefined : value))) as EditedEvent

/** The event service's calls. */
export const EventDataService = {
  load: (groupId: Id, eventId: Id) => get<Event>(eventUrl(groupId, eventId)),
  /** The events to come, and those that the user may still edit. */
  loadEvents: (groupId: Id) => get<Event[]>(url('group', groupId, 'future')),
  loadArchivedEvents: (groupId: Id) => get<Event[]>(url('group', groupId, 'archive')),
  /** What has changed in all groups since the mark that the last answer gave; without one everything. */
  loadEventsSinceLastUpdate: (lastUpdate?: string) =>
    get<{ lastUpdate: string; userEventResponse?: Event[] }>(
      url('user', UserService.getUserId() ?? '') + (lastUpdate ? `?lastUpdate=${encodeURIComponent(lastUpdate)}` : ''),
    ),
  /** The event as a calendar file. */
  loadIcsFile: async (eventId: Id, groupId: Id) => {
    const options = { headers: { Accept: 'text/calendar' }, responseType: 'text' as const }
    return { iCal: await get<string>(eventUrl(groupId, eventId, 'ical'), options) }
  },

  createEvent: (event: EditedEvent, groupId: Id) =>
    isPoll(event)
      ? create(url('group', groupId), recordOf(event))
      : create(url('group', groupId, 'final'), {
          ...detailsOf(event),
          date: { date: event.selectedDate, end: event.selectedEnd },
          location: { location: event.selectedLocation },
          published: false,
        }),
  updateEvent: (event: StoredEvent, groupId: Id, notice?: Notice) =>
    isPoll(event)
      ? tell(eventUrl(groupId, event.id), notice, recordOf(event))
      : tell(eventUrl(groupId, event.id, 'finalization', 'selection'), notice, {
          ...detailsOf(event),
          lastModified: event.lastModified,
          selectedDate: { id: null, date: event.selectedDate, end: event.selectedEnd },
          selectedLocation: { id: null, location: event.selectedLocation },
        }),
  publishEvent: (eventId: Id, groupId: Id, notice?: Notice) => tell(eventUrl(groupId, eventId, 'publication'), notice),
  cancelEvent: (eventId: Id, groupId: Id, notice?: Notice) => tell(eventUrl(groupId, eventId, 'cancellation'), notice),
  moveToTrash: (groupId: Id, eventId: Id, notice?: Notice) =>
    tell(eventUrl(groupId, eventId, 'trash'), notice, { markedAsTrash: true }),

  /** The options with a yes; all others count as no. */
  vote: (groupId: Id, eventId: Id, dateVotes: Vote[], locationVotes: Vote[]) =>
    put<Event>(eventUrl(groupId, eventId, 'voting'), { dateVotes, locationVotes }),
  finalize: (groupId: Id, eventId: Id, possibleEventDateId: Id, possibleLocationId?: Id, notice?: Notice) =>
    tell(eventUrl(groupId, eventId, 'finalization'), notice, { possibleEventDateId, possibleLocationId }),
  saveUserParticipation: (groupId: Id, eventId: Id, answer: Omit<UserParticipation, 'userId'>) =>
    put<Event>(eventUrl(groupId, eventId, 'userparticipation'), answer),
  checkIn: async (groupId: Id, eventId: Id, userId: Id) =>
    put<CheckInResult>(eventUrl(groupId, eventId, 'usercheckin'), { userId }, { zvSetsOff: true }),
}
