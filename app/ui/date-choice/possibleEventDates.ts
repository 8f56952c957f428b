import { dayjs } from '@/shell/languages/dates'
import { t } from '@/shell/languages/texts'
import { ZvDateFormatService } from '@/shell/languages/ZvDateFormatService'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { Id, ServerDate } from '@/shell/records'
import { calculateDurationInMinutes, completeEnd, createRealDate, isAllDay, isSameDay } from './serverDates'

export interface DateInfos {
  isAllDay: boolean
  isSingleDay: boolean
  startAsRealDate: Date
  /** Of whole days the midnight after the last one. */
  endAsRealDate: Date
}

/** One of the dates on which the members of a group vote. */
export interface PossibleEventDate {
  id?: Id
  date: ServerDate & { firstEntryOfMonth?: boolean }
  end?: ServerDate
  usersAlreadyVoted?: Id[]
  usersPositivelyVoted?: Id[]
  currentUserHasPositivelyVoted?: boolean
  dateInfos?: DateInfos
}

const DAY_IN_MINUTES = 24 * 60

export function dateInfosOf(start: ServerDate, end: ServerDate): DateInfos {
  const wholeDays = isAllDay(start) ? 1 : 0
  return {
    isAllDay: isAllDay(start),
    isSingleDay: isSameDay(start, end),
    startAsRealDate: createRealDate(start),
    endAsRealDate: createRealDate({ ...end, day: end.day + wholeDays }),
  }
}

/** How a period is told to those who set it. */
export function periodTexts(start: ServerDate, end: ServerDate, now = new Date()) {
  const wholeDays = isAllDay(start) ? 1 : 0
  const minutes = calculateDurationInMinutes(start, end) + wholeDays * DAY_IN_MINUTES
  return {
    durationHumanized: ZvDateFormatService.humanizeExactly(minutes),
    inDurationHumanized: timeUntil(createRealDate(start), now),
  }
}

function timeUntil(date: Date, now: Date) {
  const inDays = Math.round(dayjs(date).startOf('day').diff(dayjs(now).startOf('day'), 'day', true))
  if (inDays >= 7) return t('events.label.in_days', { inDays })
  return dayjs(date).locale(ZvLanguageService.getLanguage()).calendar(now)
}

/** Whole days come after the times of the same day. */
const inOrder = ({ date: a }: PossibleEventDate, { date: b }: PossibleEventDate) =>
  a.year - b.year ||
  a.month - b.month ||
  a.day - b.day ||
  (a.hour ?? 24) - (b.hour ?? 24) ||
  (a.minute ?? 0) - (b.minute ?? 0)

/** The dates in their order, each with when it really begins and ends. */
export function initPossibleEventDates(dates: PossibleEventDate[]) {
  return dates.toSorted(inOrder).map((option, index, all) => {
    const { date } = option
    const before = all[index - 1]?.date
    option.end = completeEnd(date, option.end)
    option.dateInfos = dateInfosOf(date, option.end)
    date.firstEntryOfMonth = date.year !== before?.year || date.month !== before.month
    return option
  })
}
