/*
 * Turns the unchecked body of a call into the fields that an event stores, and refuses with 400
 * what can't stand. A poll takes detailsFrom and choicesFrom, a scheduled event detailsFrom and
 * scheduleFrom; the callers merge the results into the record. Nothing is saved here, so a refusal
 * leaves a stored event as it was.
 */
import type { EventDetails, EventOptions, EventReminder, Price } from '@/event/data/Event'
import type { Id, Whole } from '@/shell/records'
import { isSameDay } from '@/ui/date-choice/serverDates'
import { flagsOf, isRecord, nameFrom, recordOf, recordsIn, refuse, textOf, type Sent } from '../frame/call'
import { LargeMap } from '../frame/store/large'
import { newId } from '../frame/tenant'
import { momentFrom } from '../frame/wallClock'
import { remindersIn } from '../notification/reminders'
import { spanFrom } from './dates'
import type { DateChoice, PlaceChoice, StoredEvent } from './events'

/** What polls and scheduled events have in common, without their documents. */
export function detailsFrom(body: Sent): Whole<Omit<EventDetails, 'documentGalleryIds'>> {
  const name = nameFrom(body.name)
  if (!name) refuse(400, 'name is missing')
  return {
    name,
    description: textOf(body.description),
    options: optionsFrom(body.options),
    price: priceFrom(body.price),
    reminder: reminderFrom(body.reminder),
  }
}

const optionsFrom = (value: unknown): Whole<EventOptions> =>
  flagsOf(value, [
    'generateTicket',
    'payable',
    'participationStateMaybeAllowed',
    'hideParticipationStateNotHavingReplied',
    'yesAsDefaultCreator',
    'yesAsDefaultAllOthers',
  ])

/**
 * No record means no price. A record needs its currency even without an amount, and an amount that
 * isn't a number is dropped: "12" with EUR becomes undefined with EUR, while -1 is refused.
 */
function priceFrom(value: unknown): Whole<Price> | undefined {
  if (!isRecord(value)) return undefined
  const currency = textOf(value.currency)
  if (!/^[A-Z]{3}$/.test(currency)) refuse(400, 'unknown currency')
  const { amount } = value
  if (typeof amount === 'number' && amount < 0) refuse(400, 'a price is not negative')
  return { amount: typeof amount === 'number' && Number.isFinite(amount) ? amount : undefined, currency }
}

function reminderFrom(value: unknown): Whole<EventReminder> {
  const reminder = recordOf(value)
  return {
    voteTimeLimit: momentFrom(reminder.voteTimeLimit),
    participationTimeLimit: momentFrom(reminder.participationTimeLimit),
    voteReminders: remindersIn(reminder.voteReminders),
    participationReminders: remindersIn(reminder.participationReminders),
    selectedDateReminders: remindersIn(reminder.selectedDateReminders),
  }
}

/** The choices of a poll. Those that it has had before keep their votes, unless they are moved to another day. */
export function choicesFrom(body: Sent, before?: Pick<StoredEvent, 'dates' | 'places'>) {
  const dates = recordsIn(body.possibleEventDates).map((entry): DateChoice => {
    const [{ id, votes }, span] = [keptOrNew(before?.dates, entry.id), spanFrom(entry)]
    // Who can come on one day hasn't said so of another.
    const isMoved = before?.dates.some((choice) => choice.id === id && !isSameDay(choice.date, span.date))
    // A kept choice takes over the very map of its votes, not a copy. A moved one keeps its id and
    // starts with an empty map.
    return { id, votes: isMoved ? new LargeMap() : votes, ...span }
  })
  const places = recordsIn(body.possibleLocations).map((entry): PlaceChoice => ({
    ...keptOrNew(before?.places, entry.id),
    location: nameFrom(entry.location) || refuse(400, 'a place has no name'),
  }))
  // An unknown id is replaced by a new one, so this catches a known id sent twice, whose two
  // entries would share one map of votes.
  const ids = [...dates, ...places].map(({ id }) => id)
  if (new Set(ids).size < ids.length) refuse(400, 'a choice is there twice')
  // One date with two places will do, as will two dates without a place. One date with one place
  // is refused, and so are three places without a date.
  if (dates.length < 2 && !(dates.length && places.length >= 2)) refuse(400, 'nothing to choose from')
  return { dates, places }
}

function keptOrNew(choices: { id: Id; votes: LargeMap<boolean> }[] = [], id: unknown) {
  const kept = choices.find((choice) => choice.id === id)
  return { id: kept?.id ?? newId('o'), votes: kept?.votes ?? new LargeMap<boolean>() }
}

/** The date and place of a scheduled event. */
export function scheduleFrom(date: unknown, place: unknown) {
  const span = spanFrom(date)
  // Without a place the key is still there as undefined, so that merging it into an event clears
  // the former place.
  const location = nameFrom(recordOf(place).location) || undefined
  return { selectedDate: span.date, selectedEnd: span.end, selectedLocation: location }
}

/** The ids of the choices that somebody says yes to. */
export const idsIn = (value: unknown) => recordsIn(value).map(({ id }) => String(id))
