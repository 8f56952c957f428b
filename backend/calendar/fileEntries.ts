import type { Calendar } from '@/calendar/data/Calendar'
import type { Iso, Multilingual } from '@/shell/records'
import { partOf } from '../frame/call'
import { momentText, type FileEntry } from './calendarFile'

/** The clocks that are furthest ahead of UTC. */
const AHEAD = 13 * 3_600_000

/**
 * Which day it was on the clock of whoever has written the entry: a whole day is stored as the moment of its midnight there,
 * somewhere between New Zealand and Hawaii.
 */
const dayText = (midnight: Iso) => momentText(new Date(Date.parse(midnight) + AHEAD)).slice(0, 8)

/** Everything in some calendars, in one language where there is a text in it. */
export function fileEntriesOf(calendars: Calendar[], language = 'de'): FileEntry[] {
  const textOf = (texts: Multilingual = {}) => partOf(texts, language) || Object.values(texts).find(Boolean)
  return calendars.flatMap(({ entries }) =>
    entries.map(({ entryId, isAllDay, start, end, names, descriptions, locations }) => ({
      id: entryId,
      name: textOf(names) ?? '',
      description: textOf(descriptions),
      location: textOf(locations),
      start: isAllDay ? dayText(start) : momentText(new Date(start)),
      end: isAllDay ? dayText(end) : momentText(new Date(end)),
    })),
  )
}
