import type { EventRecord, UserParticipation } from '@/event/data/Event'
import type { Id, Iso } from '@/shell/records'
import type { Group } from '@/group/Group'
import type { User } from '@/user/data/User'
import { nextChange } from '../document/feeds'
import { findFile } from '../document/files'
import { onlyThatDeleted } from '../frame/deleted'
import { isMember, mayMakeEvents } from '../frame/membership'
import { LargeMap } from '../frame/store/large'
import { now, ownRecords, touch, type Tenant } from '../frame/tenant'
import { momentOf } from '../frame/wallClock'
import { onChangedMembers } from '../group/memberChanges'
import { endOf, type Span } from './dates'
import { labelDocuments } from './eventDocuments'

interface Choice {
  id: Id
  /** The votes of users, yes or no. */
  votes: LargeMap<boolean>
}
export type DateChoice = Choice & Span
export type PlaceChoice = Choice & { location: string }

type Answer = Omit<UserParticipation, 'userId'>

/** What the record of an event says to everybody alike. */
type CommonFields = Omit<
  EventRecord,
  | 'possibleEventDates'
  | 'possibleLocations'
  | 'usersAlreadyVoted'
  | 'userHasToVoteForDates'
  | 'userHasToVoteForLocations'
  | 'userParticipation'
  | 'otherUserParticipation'
>

export interface StoredEvent extends CommonFields {
  dates: DateChoice[]
  places: PlaceChoice[]
  answers: LargeMap<Answer>
  checkedIn: Set<Id>
  createdBy: Id
  /**
   * Whose clock its dates mean: that of whoever has made the event. Who changes them later changes what is read there, also
   * on a journey.
   */
  timeZone?: string
  publishedAt?: Iso
  /** The number of the last change, for the change feed. */
  change: number
}

const eventsOf = ownRecords('events', () => new Map<Id, StoredEvent>())
/** All events, but for those whose group was deleted. */
export const allEvents = (tenant: Tenant) =>
  [...eventsOf(tenant).values()].filter(({ groupId }) => tenant.groups.has(groupId))
export const findEvent = (tenant: Tenant, id: Id) => eventsOf(tenant).get(id)

type Needed = 'id' | 'groupId' | 'name' | 'description' | 'options' | 'reminder' | 'state' | 'createdBy'

/** Adds an event, which nobody knows of yet unless it says so. */
export function addEvent(tenant: Tenant, own: Partial<StoredEvent> & Pick<StoredEvent, Needed>) {
  const event: StoredEvent = {
    published: false,
    canceled: false,
    archived: false,
    markedAsTrash: false,
    fromVote: false,
    lastModified: '',
    dates: [],
    places: [],
    answers: new LargeMap(),
    checkedIn: new Set(),
    documentGalleryIds: [],
    tasks: [],
    change: 0,
    ...own,
  }
  eventsOf(tenant).set(event.id, event)
  touchEvent(tenant, event)
  labelDocuments(tenant, event)
  return event
}

/** To be called after each change, so that the clients take the record for a new one. */
export function touchEvent(tenant: Tenant, event: StoredEvent) {
  touch(event)
  event.change = nextChange(tenant)
}

/** Whether the user sees an event: drafts are for those who may finish them. */
export const maySee = (tenant: Tenant, group: Group, user: User, event: StoredEvent) =>
  event.published || mayMakeEvents(tenant, group, user)

/** A choice as the record has it. */
const choiceFor = <Kind extends Choice>({ votes, ...choice }: Kind, userId: Id) => ({
  ...choice,
  usersAlreadyVoted: [...votes.keys()],
  usersPositivelyVoted: [...votes].filter(([, isYes]) => isYes).map(([voter]) => voter),
  currentUserHasPositivelyVoted: votes.get(userId) === true,
})

/** The choices with the votes that count: those of people who have left the group don't. */
function countedIn<Kind extends Choice>(tenant: Tenant, { groupId }: StoredEvent, choices: Kind[]): Kind[] {
  const group = tenant.groups.get(groupId)!
  const counts = ([userId]: [Id, boolean]) => isMember(tenant, group, tenant.users.get(userId)!)
  return choices.map((choice) => ({ ...choice, votes: new LargeMap([...choice.votes].filter(counts)) }))
}

/** Renews polls when people join or leave, since clients take one with other votes only for a newer one. */
export const renewPolls = (tenant: Tenant) =>
  onChangedMembers(tenant, (groupId) => {
    for (const event of allEvents(tenant))
      if (event.groupId === groupId && event.state === 'VOTE' && !event.archived) touchEvent(tenant, event)
  })

/** Whether people can still say something to the event. */
export const isOpen = ({ published, canceled, archived, markedAsTrash }: StoredEvent) =>
  published && !canceled && !archived && !markedAsTrash

export const isVoteOver = ({ reminder: { voteTimeLimit } }: StoredEvent) =>
  voteTimeLimit !== undefined && Date.parse(voteTimeLimit) < now()

/** Whether a poll waits for somebody's vote on one of these choices. */
export const waitsForVote = (event: StoredEvent, choices: Choice[], userId: Id) =>
  event.state === 'VOTE' && !isVoteOver(event) && choices.some(({ votes }) => !votes.has(userId))

/** The record as one user sees it. */
export function eventFor(tenant: Tenant, { id: userId }: User, event: StoredEvent): EventRecord {
  // Phones find its entry in their calendar by the date.
  if (event.markedAsTrash) return onlyThatDeleted<EventRecord>(event, 'id', 'state', 'selectedDate', 'selectedEnd')
  const {
    dates: allDates,
    places: allPlaces,
    answers,
    checkedIn: _checkedIn,
    createdBy: _createdBy,
    timeZone: _timeZone,
    publishedAt: _publishedAt,
    change: _change,
    ...common
  } = event
  const [dates, places] = [countedIn(tenant, event, allDates), countedIn(tenant, event, allPlaces)]
  const answersOf = [...answers].map(([participant, answer]) => ({ userId: participant, ...answer }))
  return {
    ...common,
    documentGalleryIds: common.documentGalleryIds.filter((id) => findFile(tenant, event.groupId, id)),
    possibleEventDates: dates.map((choice) => choiceFor(choice, userId)),
    possibleLocations: places.map((choice) => choiceFor(choice, userId)),
    usersAlreadyVoted: [...new Set([...dates, ...places].flatMap(({ votes }) => [...votes.keys()]))],
    userHasToVoteForDates: waitsForVote(event, dates, userId),
    userHasToVoteForLocations: waitsForVote(event, places, userId),
    userParticipation: answersOf.find((answer) => answer.userId === userId),
    otherUserParticipation: answersOf.filter((answer) => answer.userId !== userId),
  }
}

/** The moment from which nothing of the event lies ahead any more. */
export function lastMomentOf(tenant: Tenant, { state, dates, selectedEnd, timeZone }: StoredEvent) {
  const ends = state === 'FINALIZED' ? [selectedEnd!] : dates.map(({ end }) => end)
  return Math.max(...ends.map((end) => momentOf(tenant, endOf(end), timeZone)))
}
