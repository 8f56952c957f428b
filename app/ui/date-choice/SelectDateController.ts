/*
 * Keeps a date, stored as a UTC string, in step with the day dialog, the time picker and a latest
 * day that may move. Choosing a day keeps the time already set, and choosing a time keeps the day,
 * both in local time. A change of the latest day can pull the date back, while the value chosen
 * before is remembered.
 */
import type { TextKey } from '@/shell/languages/texts'
import { computed, watch, type Ref } from 'vue'
import { dayjs } from '@/shell/languages/dates'
import { createRealDate, isAllDay, type TimeOfDay } from './serverDates'
import { ZvAddTimeService } from './ZvAddTimeService'
import { ZvModalService } from '../modal/ZvModalService'
import type { Iso, ServerDate } from '@/shell/records'
import { withFirstTime } from './firstTime'
import { openDialog } from '../modal/openDialog'

interface Settings {
  minDate?: Date | ServerDate
  maxDate?: ServerDate
  timeKey: TextKey
}

export function useSelectDateController(date: Ref<Iso | undefined>, settings: Settings) {
  const atTime = (day: Date, { hour, minute }: TimeOfDay) => {
    const moment = new Date(day)
    moment.setHours(hour, minute, 0, 0)
    return moment
  }

  const timeOf = (moment?: Iso): TimeOfDay => ({ hour: dayjs(moment).hour(), minute: dayjs(moment).minute() })

  const time = computed<TimeOfDay>({
    get: () => timeOf(date.value),
    // Needs a date, since toISOString throws for an invalid one.
    set: (chosen) => void (date.value = atTime(new Date(date.value!), chosen).toISOString()),
  })

  /** What was chosen comes back when the latest day moves back: somebody may have picked a wrong one. */
  let held: { chosen: Iso; shown: Iso } | undefined
  function holdBack(latest: ServerDate | undefined) {
    if (!latest || !date.value) return
    // The remembered choice counts only while the date is still the one set here; after another
    // edit the new date is the choice.
    const chosen = held?.shown === date.value ? held.chosen : date.value
    const end = createRealDate(latest)
    const isTooLate = dayjs(chosen).subtract(1, 'ms').isAfter(end, 'day') // its last moment is the midnight after it
    // A latest day without a time limits only the day: noon on 5 January becomes noon on 29
    // December. With 18:00 given, it becomes 18:00 on that day.
    const last = isAllDay(latest) ? atTime(end, timeOf(chosen)) : end
    held = { chosen, shown: isTooLate ? last.toISOString() : chosen }
    date.value = held.shown
  }
  watch(() => settings.maxDate, holdBack)

  /** On the day of an earliest moment it is after that. */
  function firstMoment(day: Date) {
    const first = withFirstTime(day)
    const { minDate } = settings
    // Only a Date counts as an earliest moment here; with a ServerDate the usual first time stays.
    return minDate instanceof Date && first <= minDate ? withFirstTime(day, minDate) : first
  }

  async function selectSelectedDate() {
    const dialog = ZvModalService.showEventAddDate({
      realDateList: date.value ? [new Date(date.value)] : [],
      minDateInsteadOfToday: settings.minDate,
      maxDateInsteadOfInTwoYears: settings.maxDate,
      zvIsNarrowInsetModal: true,
    })
    const day = (await openDialog(dialog, 'SelectDateController: Error choosing a day')) as Date | null
    // Closing the dialog without a day leaves the date as it was.
    if (day) date.value = (date.value ? atTime(day, time.value) : firstMoment(day)).toISOString()
  }

  /** Asks for the time with the device's own picker. */
  async function addOrEditSelectedDateTime() {
    // A picker that fails changes nothing.
    const chosen = await ZvAddTimeService.showDatePicker(time.value, settings.timeKey).catch(() => undefined)
    if (chosen) time.value = chosen
  }

  return { time, selectSelectedDate, addOrEditSelectedDateTime }
}
