import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import type { Group } from '@/group/Group'
import type { Id, Iso, ServerDate, Whole } from '@/shell/records'
import type { DateInfos, PossibleEventDate } from '@/ui/date-choice/possibleEventDates'
import type { SmallProfile } from '@/user/data/User'

/** Reminders so many hours ahead. */
type Hours = { hours: number }[]

export type { PossibleEventDate }

/** One of the places on which members vote. An option that is new has no id and no votes. */
export interface PossibleLocation extends Pick<
  PossibleEventDate,
  'id' | 'usersAlreadyVoted' | 'usersPositivelyVoted' | 'currentUserHasPositivelyVoted'
> {
  location: string
}

export type ParticipationState = 'JOIN' | 'MAYBE' | 'DECLINE'

export interface UserParticipation {
  userId: Id
  participationState?: ParticipationState
  personalNote?: string
  additionalParticipants: number
}

export interface EventOptions {
  generateTicket: boolean
  payable: boolean
  participationStateMaybeAllowed: boolean
  hideParticipationStateNotHavingReplied: boolean
  yesAsDefaultCreator: boolean
  yesAsDefaultAllOthers: boolean
}

export interface Price {
  amount?: number
  currency: string
}

export interface EventReminder {
  voteTimeLimit?: Iso
  participationTimeLimit?: Iso
  voteReminders?: Hours
  participationReminders?: Hours
  selectedDateReminders?: Hours
}

/** What the editors of an event change, beside its dates and places. */
export interface EventDetails {
  name: string
  /** Plain text. */
  description: string
  options: EventOptions
  price?: Price
  documentGalleryIds: Id[]
  reminder: EventReminder
}

/** An event as the server sends it. */
export interface EventRecord extends EventDetails {
  id: Id
  groupId: Id
  /** A poll, or an event whose date is fixed. */
  state: 'VOTE' | 'FINALIZED'
  published: boolean
  canceled: boolean
  /** The event is over. */
  archived: boolean
  markedAsTrash: boolean
  /** The event was a poll before. */
  fromVote: boolean
  /** Changes with every change of the record; only compared for equality. */
  lastModified: Iso
  possibleEventDates: PossibleEventDate[]
  possibleLocations: PossibleLocation[]
  usersAlreadyVoted: Id[]
  userHasToVoteForDates: boolean
  userHasToVoteForLocations: boolean
  selectedDate?: ServerDate
  selectedEnd?: ServerDate
  selectedLocation?: string
  /** The user's own answer. */
  userParticipation?: UserParticipation
  otherUserParticipation: UserParticipation[]
  tasks: { description: string }[]
}

/** An event with what the app derives for showing it. */
export interface Event extends EventRecord {
  imageUrl?: string
  earliestPossibleEventDate?: ServerDate
  selectedDateInfos?: DateInfos
  /** The date by which lists are ordered. */
  sortDate?: Iso
  /** The time from which the event is over, and due to move to the archive. */
  latestDate?: Iso
  newEventOrUpdatedImageAndImageNotUploadedYet?: boolean
}

/** An event as an editor holds it: a new one lacks what only the server gives. */
export type EditedEvent = Partial<Event> & Pick<Event, 'groupId' | 'state'>

export const isPoll = ({ state }: Pick<Event, 'state'>) => state === 'VOTE'

/** One that the server has already. */
export type StoredEvent = EditedEvent & { id: Id }

/** The group that an event belongs to. */
export type GroupRecord = Pick<Group, 'id'>

export const detailsOf = (event: EditedEvent): Whole<Partial<EventDetails>> => ({
  name: event.name,
  description: event.description,
  options: event.options,
  price: event.price,
  documentGalleryIds: event.documentGalleryIds,
  reminder: event.reminder,
})

export interface EventWrapper {
  event: Event
  eventDocuments?: DocumentMetadata[]
  /** The id of the event's entry in the device's calendar. */
  calendarEntryId?: string
  /** The deadline for votes has passed. */
  isVoteOver?: boolean
  needsUsersVote?: boolean
  needsUsersParticipationDecision?: boolean
  /** News since the user last looked, from the group's badges. */
  wasReportedAsNew?: boolean
  wasReportedAsCanceled?: boolean
  wasReportedAsUpdated?: boolean
  wasReportedAsFinalized?: boolean
  wasReminded?: boolean
  usersWhoVotedList?: Id[]
  usersWhoChangedParticipationList?: Id[]
}

/** Somebody who can see the event, with the answer. */
export interface Participant extends UserParticipation {
  smallProfile?: SmallProfile
  hasChangedHisParticipation?: boolean
}

/** Everybody by what they have answered, if anything. */
export type Participants = Record<ParticipationState | 'NONE', Participant[]>

/** What a group's events ask of the user. */
export interface EventInfos {
  userHasToVote?: boolean
  userHasToRSVP?: boolean
}

export type EventsLoadingState =
  | 'first_loading'
  | 'loading'
  | 'refreshing'
  | 'loaded'
  | 'error_loading'
  | 'error_refreshing'

/** The lists of the group on screen and how their loading goes. */
export interface EventsMetaData {
  eventsLoadingState: EventsLoadingState
  archivedEventsLoadingState: EventsLoadingState
  readonly eventWrappersForActiveGroup?: EventWrapper[]
  readonly archivedEventWrappersForActiveGroup?: EventWrapper[]
}

export interface CheckInResult {
  state: 'OK' | 'USER_HAS_ALREADY_CHECKED_IN' | 'USER_DOES_NOT_PARTICIPATE_ON_EVENT' | 'USER_NOT_VALID'
  userAlias: string
  additionalParticipants?: number
  personalNote?: string
}
