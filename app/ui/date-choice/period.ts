import type { ServerDate } from '@/shell/records'
import {
  calculateDurationInMinutes,
  correctEnd,
  dayOf,
  isAllDay,
  moveEndDateRelativeToDuration,
  moveEndToNextTime,
  toggleAllDay,
} from './serverDates'

/** From when to when something takes place. */
export interface Period {
  date: ServerDate
  end: ServerDate
}

const LAST_START_TODAY = 17

/** What is proposed for something new, an hour of the evening: today's, while that is to come. */
export function eveningPeriod(now = new Date()): Period {
  const isLate = now.getHours() > LAST_START_TODAY
  const day = dayOf(new Date(now.getFullYear(), now.getMonth(), now.getDate() + (isLate ? 1 : 0)))
  return { date: { ...day, hour: 18, minute: 0 }, end: { ...day, hour: 19, minute: 0 } }
}

/** Applies a change to a copy. */
function change(period: Period, apply: (copy: Period) => void): Period {
  const copy = { date: { ...period.date }, end: { ...period.end } }
  apply(copy)
  return copy
}

/** The period on another first day; its end keeps the distance. */
export const withStartDay = (period: Period, day: ServerDate) =>
  change(period, ({ date, end }) => {
    const duration = calculateDurationInMinutes(date, end)
    Object.assign(date, day)
    moveEndDateRelativeToDuration(date, end, duration)
  })

export const withEndDay = (period: Period, day: ServerDate) =>
  withEndCorrected(change(period, ({ end }) => void Object.assign(end, day)))

export const withEndCorrected = (period: Period) => change(period, ({ date, end }) => correctEnd(date, end))

/** For an end of which only the time was chosen, as that of a night shift. */
export const withEndAtNextTime = (period: Period) =>
  withEndCorrected(change(period, ({ date, end }) => moveEndToNextTime(date, end)))

/** From eight to eight is a duty of 24 hours. */
export const withWholeRound = (period: Period) =>
  change(period, ({ date, end }) => moveEndDateRelativeToDuration(date, end, 24 * 60))

export const withAllDay = (period: Period, allDay: boolean) =>
  isAllDay(period.date) === allDay ? period : change(period, ({ date, end }) => toggleAllDay(date, end))
