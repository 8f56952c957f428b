import type { ServerDate } from '@/shell/records'

export interface TimeOfDay {
  /** What was typed can be 24, the midnight after the day, or lie below 0: after "24:00" somebody has typed an earlier time. */
  hour: number
  minute: number
}

const MINUTE = 60_000
const DEFAULT_HOUR = 18

export const isAllDay = ({ hour }: ServerDate) => hour === undefined || hour === null

export const isSameDay = (a: ServerDate, b: ServerDate) => a.year === b.year && a.month === b.month && a.day === b.day

/** The date in local time; without one the current time. */
export const createRealDate = (date?: ServerDate) =>
  date ? new Date(date.year, date.month, date.day, date.hour ?? 0, date.minute ?? 0) : new Date()

export const dayOf = (date: Date): ServerDate => ({
  year: date.getFullYear(),
  month: date.getMonth(),
  day: date.getDate(),
})

/** What clocks show, counted as if they were never changed: else a day in spring had 23 hours. */
const wallClock = ({ year, month, day, hour, minute }: ServerDate) =>
  Date.UTC(year, month, day, hour ?? 0, minute ?? 0) / MINUTE

export const calculateDurationInMinutes = (start: ServerDate, end: ServerDate) => wallClock(end) - wallClock(start)

/** The end becomes the start plus the minutes, and a whole day when the start is one. */
export function moveEndDateRelativeToDuration(start: ServerDate, end: ServerDate, minutes: number) {
  const moved = new Date((wallClock(start) + minutes) * MINUTE)
  end.year = moved.getUTCFullYear()
  end.month = moved.getUTCMonth()
  end.day = moved.getUTCDate()
  if (isAllDay(start)) return removeTime(end)
  end.hour = moved.getUTCHours()
  end.minute = moved.getUTCMinutes()
}

/** Whole days last one day, all others an hour. */
export function generateDefaultEnd(date: ServerDate): ServerDate {
  const end = { ...date }
  moveEndDateRelativeToDuration(date, end, isAllDay(date) ? 0 : 60)
  return { year: end.year, month: end.month, day: end.day, ...(isAllDay(end) ? {} : timeOf(end)) }
}

/** The end that goes with a start. Older records of whole days can have an end with a time. */
export function completeEnd(start: ServerDate, end?: ServerDate | null): ServerDate {
  if (!end) return generateDefaultEnd(start)
  return isAllDay(start) ? { year: end.year, month: end.month, day: end.day } : end
}

/** Moves an end that doesn't lie after its start; whole days may begin and end on one day. */
export function correctEnd(start: ServerDate, end: ServerDate) {
  const minutes = calculateDurationInMinutes(start, end)
  if (minutes < 0 || (minutes === 0 && !isAllDay(start)))
    moveEndDateRelativeToDuration(start, end, isAllDay(start) ? 0 : 60)
}

const DAY = 24 * 60

/** The first time of the end after the start: what ends earlier than it begins ends on the next day. */
export function moveEndToNextTime(start: ServerDate, end: ServerDate) {
  const minutes = calculateDurationInMinutes(start, end) % DAY
  moveEndDateRelativeToDuration(start, end, minutes < 0 ? minutes + DAY : minutes)
}

const LONGEST_NIGHT = 13 * 60

/** No longer than a night shift: it may pass midnight, but nobody thinks of it as two days. */
export const isAtMostOneNight = (start: ServerDate, end: ServerDate) =>
  calculateDurationInMinutes(start, end) <= LONGEST_NIGHT

const timeOf = ({ hour, minute }: ServerDate) => ({ hour, minute })

function removeTime(date: ServerDate) {
  delete date.hour
  delete date.minute
}

/** Takes the times away from both, or gives them the usual ones. */
export function toggleAllDay(start: ServerDate, end: ServerDate) {
  if (!isAllDay(start)) {
    removeTime(start)
    return removeTime(end)
  }
  const duration = calculateDurationInMinutes(start, end)
  Object.assign(start, { hour: DEFAULT_HOUR, minute: 0 })
  moveEndDateRelativeToDuration(start, end, duration || 60)
}
