/** The times of events and of other dated records. What a picker operation can't do, it rejects with. */
import { timePicker } from '@/device/timePicker'
import { Config, zvHelper } from '@/shell/config'
import { t, type TextKey } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { zvPlatformReady } from '@/shell/update/zvPlatformReady'
import type { ServerDate } from '@/shell/records'
import type { PossibleEventDate } from './possibleEventDates'
import {
  calculateDurationInMinutes,
  isAllDay,
  isAtMostOneNight,
  moveEndDateRelativeToDuration,
  moveEndToNextTime,
  toggleAllDay,
  type TimeOfDay,
} from './serverDates'

const DEFAULT: TimeOfDay = { hour: 18, minute: 0 }
const START = 'events.timepicker.set_start_time'
const END = 'events.timepicker.set_end_time'

/** Opens the device's time picker; gives nothing when the user changes their mind. */
export async function showDatePicker({ hour, minute }: TimeOfDay, titleKey: TextKey): Promise<TimeOfDay | undefined> {
  await zvPlatformReady()
  const time = new Date()
  time.setHours(hour, minute, 0, 0)
  // The language alone would leave the form of the time to the device's region.
  const locale = ZvLanguageService.is24Hour() ? 'de-DE' : 'en-US'
  const doneKey = Config.OS.isIOS ? 'common.button.done' : titleKey // iPhones have room for one word there
  const picked = await timePicker.pick(time, locale, { done: t(doneKey), cancel: t('common.button.cancel') })
  return picked && { hour: picked.getHours(), minute: picked.getMinutes() }
}

const timeOf = (date: ServerDate): TimeOfDay =>
  isAllDay(date) ? DEFAULT : { hour: date.hour!, minute: date.minute ?? 0 }

const isAt = (date: ServerDate | undefined, { hour, minute }: TimeOfDay) =>
  date?.hour === hour && (date.minute ?? 0) === minute
const isSame = (a?: ServerDate, b?: ServerDate) =>
  Boolean(a && b) && isAllDay(a!) === isAllDay(b!) && !calculateDurationInMinutes(a!, b!)

const isTaken = (sameDay: PossibleEventDate[], time: TimeOfDay) => sameDay.some(({ date }) => isAt(date, time))

/** An hour after the last one on this day has ended, while there is one; else the usual time, or the next that is free. */
function nextTime(sameDay: PossibleEventDate[]): TimeOfDay {
  const lastHour = Math.max(...sameDay.map(({ date, end }) => (end?.day === date.day && end.hour) || -1))
  const first = lastHour >= 0 && lastHour < 23 ? lastHour + 1 : DEFAULT.hour
  const hours = Array.from({ length: 24 }, (_, later) => (first + later) % 24)
  return { hour: hours.find((hour) => !isTaken(sameDay, { hour, minute: 0 })) ?? first, minute: 0 }
}

/** A further time on a day: nothing when it is taken already, null when the user changes their mind. */
export async function addTime(sameDay: PossibleEventDate[]): Promise<TimeOfDay | null | undefined> {
  const proposed = nextTime(sameDay)
  if (!zvHelper.isNativeShellPresent()) return proposed
  const picked = await showDatePicker(proposed, START)
  if (!picked) return null
  return isTaken(sameDay, picked) ? undefined : picked
}

/** Asks for a start, from which the end keeps its distance. Gives nothing when the user changes their mind. */
export async function editStartTime(option: PossibleEventDate, sameDay: PossibleEventDate[]) {
  const start = { ...option.date }
  const end = { ...(option.end ?? option.date) }
  if (isAllDay(start)) toggleAllDay(start, end)
  const duration = calculateDurationInMinutes(start, end)

  const picked = await showDatePicker(timeOf(start), START)
  if (!picked) return undefined
  if (sameDay.some((other) => isAt(other.date, picked) && isSame(other.end, end))) return 'success'
  Object.assign(option.date, picked)
  option.end ??= end
  moveEndDateRelativeToDuration(option.date, option.end, duration)
  return 'success'
}

/** A time before the start is one of the next day; with one after the start a night shift ends on its first day. */
function setEndTime(start: ServerDate, end: ServerDate, picked: TimeOfDay) {
  const goesByTime = isAtMostOneNight(start, end) && !isAt(start, picked)
  const duration = calculateDurationInMinutes(start, { ...end, ...picked })
  if (duration) Object.assign(end, picked)
  if (duration < 0 || goesByTime) moveEndToNextTime(start, end)
}

export async function editEndTime({ date, end }: PossibleEventDate, sameDay: PossibleEventDate[]) {
  if (!end) return
  const picked = await showDatePicker(timeOf(end), END)
  if (!picked || sameDay.some((other) => isAt(other.end, picked) && isSame(other.date, date))) return
  setEndTime(date, end, picked)
}
