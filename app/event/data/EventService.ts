import { toRaw } from 'vue'
import { serverClock } from '@/shell/http/serverClock'
import type { Iso } from '@/shell/records'
import { ImageUrlService } from '@/tenant/ImageUrlService'
import { dateInfosOf, initPossibleEventDates } from '@/ui/date-choice/possibleEventDates'
import { completeEnd, createRealDate } from '@/ui/date-choice/serverDates'
import type { EditedEvent, EventReminder, EventWrapper, PossibleLocation } from './Event'
import { getParticipants } from './participation'

/** Fills in everything that screens show of an event beside what the server sends. */
function initEvent(event: EditedEvent) {
  const { id, groupId, lastModified, newEventOrUpdatedImageAndImageNotUploadedYet: isWaiting } = event
  // Nobody knows whether there is a picture: it is asked for when the event is seen.
  if (id && !isWaiting) event.imageUrl = ImageUrlService.eventPreview(groupId, id, lastModified)
  initDates(event)
}

/** Fills in the dates as moments, which are others in another time zone. */
function initDates(event: EditedEvent) {
  const options = initPossibleEventDates(event.possibleEventDates ?? [])
  const [first] = options
  event.possibleEventDates = options.map(toRaw)
  event.earliestPossibleEventDate = first?.date
  if (event.state === 'FINALIZED' && event.selectedDate) {
    event.selectedEnd = completeEnd(event.selectedDate, event.selectedEnd)
    event.selectedDateInfos = dateInfosOf(event.selectedDate, event.selectedEnd)
  }
  const start = event.selectedDateInfos?.startAsRealDate ?? createRealDate(first?.date)
  const ends = event.selectedDateInfos ? [event.selectedDateInfos] : options.map(({ dateInfos }) => dateInfos!)
  event.sortDate = start.toISOString()
  event.latestDate = new Date(
    Math.max(Number(start), ...ends.map((infos) => Number(infos.endAsRealDate))),
  ).toISOString()
  initReminder(event.reminder)
}

function initReminder(reminder?: EventReminder) {
  if (!reminder) return
  for (const limit of ['voteTimeLimit', 'participationTimeLimit'] as const) reminder[limit] = asUtc(reminder[limit])
  for (const list of ['voteReminders', 'participationReminders', 'selectedDateReminders'] as const)
    reminder[list]?.sort((a, b) => a.hours - b.hours)
}

const asUtc = (date?: Iso) => (!date || /(Z|\+0000)$/.test(date) ? date : `${date}Z`)

const isVoteOver = ({ reminder }: Pick<EditedEvent, 'reminder'>) =>
  Boolean(reminder?.voteTimeLimit) && Date.parse(reminder!.voteTimeLimit!) < serverClock.now()

/** Finds out whether the event asks something of the user. */
function initEventWrapper(wrapper: EventWrapper) {
  const { event } = wrapper
  const isOpen = event.published && !event.archived && !event.canceled
  const isPoll = event.state === 'VOTE'
  wrapper.isVoteOver = isVoteOver(event)
  wrapper.needsUsersVote =
    isOpen && isPoll && !wrapper.isVoteOver && (event.userHasToVoteForDates || event.userHasToVoteForLocations)
  wrapper.needsUsersParticipationDecision = isOpen && !isPoll && !event.userParticipation?.participationState
}

const sortPossibleLocations = (locations: PossibleLocation[]) =>
  locations.toSorted((a, b) => a.location.toLowerCase().localeCompare(b.location.toLowerCase()))

/** What the app derives from the records of events. */
export const EventService = {
  initEvent,
  initDates,
  initEventWrapper,
  isVoteOver,
  getParticipants,
  sortPossibleLocations,
}
