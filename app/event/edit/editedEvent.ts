import { is } from 'quasar'
import type { Id, ServerDate, Whole } from '@/shell/records'
import { BASE_CONFIG } from '@/shell/config'
import { chosenReminders } from '@/ui/date-choice/chosenReminders'
import { eveningPeriod } from '@/ui/date-choice/period'
import { correctEnd } from '@/ui/date-choice/serverDates'
import { visibleText } from '@/ui/utilities/visibleText'
import { detailsOf, type EditedEvent, type EventOptions, type EventReminder } from '../data/Event'

const defaultOptions = (): EventOptions => ({
  generateTicket: false,
  payable: false,
  participationStateMaybeAllowed: false,
  hideParticipationStateNotHavingReplied: Boolean(
    BASE_CONFIG.switches.defaultValueForHideParticipationStateNotHavingReplied,
  ),
  yesAsDefaultCreator: true,
  yesAsDefaultAllOthers: false,
})

export const newEvent = (groupId: Id, state: EditedEvent['state']): EditedEvent => ({
  groupId,
  state,
  name: '',
  possibleEventDates: [],
  possibleLocations: [],
  documentGalleryIds: [],
  tasks: [],
  published: false,
  reminder: {},
  options: defaultOptions(),
})

export function firstPeriod(now?: Date) {
  const { date, end } = eveningPeriod(now)
  return { selectedDate: date, selectedEnd: end }
}

/** The event with all its fields, of which old records lack some. */
export const completed = (event: EditedEvent): EditedEvent => ({
  ...event,
  options: event.options ?? defaultOptions(),
  reminder: event.reminder ?? {},
})

/** A record without its empty fields: servers leave them out, or send them as `null`. */
function filled<T>(value: T): T {
  if (Array.isArray(value)) return value.map(filled) as T
  if (!is.object(value)) return value
  const fields = Object.entries(value).filter(([, field]) => (field ?? '') !== '')
  return Object.fromEntries(fields.map(([name, field]) => [name, filled(field)])) as T
}

const dateOf = ({ year, month, day, hour, minute }: ServerDate): ServerDate => ({ year, month, day, hour, minute })
const setReminders = (reminder: EventReminder = {}): Whole<EventReminder> => ({
  voteTimeLimit: reminder.voteTimeLimit,
  participationTimeLimit: reminder.participationTimeLimit,
  voteReminders: chosenReminders(reminder.voteReminders),
  participationReminders: chosenReminders(reminder.participationReminders),
  selectedDateReminders: chosenReminders(reminder.selectedDateReminders),
})

/** What somebody can change of an event, without what the app derives from it. */
export function editedFields<T extends EditedEvent>(event: T) {
  const { selectedDate, selectedEnd, selectedLocation } = event
  return filled({
    ...detailsOf(event),
    documentGalleryIds: event.documentGalleryIds ?? [],
    reminder: setReminders(event.reminder),
    possibleEventDates: event.possibleEventDates?.map(({ id, date, end }) => ({
      id,
      date: dateOf(date),
      end: end && dateOf(end),
    })),
    possibleLocations: event.possibleLocations,
    selectedDate: selectedDate && dateOf(selectedDate),
    selectedEnd: selectedEnd && dateOf(selectedEnd),
    selectedLocation,
  })
}

/** What a save overwrites, without what the server adds: ids, votes and answers. */
export const savedFields = (event: EditedEvent) => ({
  ...editedFields(completed(event)),
  possibleEventDates: event.possibleEventDates?.map(({ date, end }) => [dateOf(date), end && dateOf(end)]),
  possibleLocations: event.possibleLocations?.map(({ location }) => location),
  canceled: Boolean(event.canceled),
})

/** What is still missing before an event can be saved, as the last part of the texts that say so. */
export function missingIn({ state, name, selectedDate, possibleEventDates = [], possibleLocations = [] }: EditedEvent) {
  const isPoll = state === 'VOTE'
  if (!visibleText(name)) return `event_${isPoll ? 'poll' : 'finalized'}_name_missing` as const
  if (!isPoll) return selectedDate ? undefined : 'event_finalized_date_missing'
  const hasChoice = possibleEventDates.length >= 2 || (possibleEventDates.length && possibleLocations.length >= 2)
  return hasChoice ? undefined : 'event_poll_date_or_location_options_missing'
}

/**
 * The event as it is sent: an end that was typed a moment ago may still lie before its start, and a reminder row be
 * empty.
 */
export function readyToSend(event: EditedEvent): EditedEvent {
  const { selectedDate, selectedEnd, possibleEventDates = [] } = event
  if (selectedDate && selectedEnd) correctEnd(selectedDate, selectedEnd)
  for (const { date, end } of possibleEventDates) if (end) correctEnd(date, end)
  return { ...event, name: event.name?.trim(), reminder: setReminders(event.reminder) }
}
