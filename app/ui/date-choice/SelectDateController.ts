import { computed, type Ref } from 'vue'
import { dayjs } from '@/shell/languages/dates'
import type { TimeOfDay } from './serverDates'
import { ZvAddTimeService } from './ZvAddTimeService'
import { ZvModalService } from '../modal/ZvModalService'
import type { Iso, ServerDate } from '@/shell/records'
import { withFirstTime } from './firstTime'
import { openDialog } from '../modal/openDialog'

interface Settings {
  minDate?: Date | ServerDate
  maxDate?: Date | ServerDate
  timeKey: string
}

export function useSelectDateController(date: Ref<Iso | undefined>, settings: Settings) {
  const atTime = (day: Date, { hour, minute }: TimeOfDay) => {
    const moment = new Date(day)
    moment.setHours(hour, minute, 0, 0)
    return moment
  }

  const time = computed<TimeOfDay>({
    get: () => ({ hour: dayjs(date.value).hour(), minute: dayjs(date.value).minute() }),
    set: (chosen) => void (date.value = atTime(new Date(date.value!), chosen).toISOString()),
  })

  async function selectSelectedDate() {
    const dialog = ZvModalService.showEventAddDate({
      realDateList: date.value ? [new Date(date.value)] : [],
      minDateInsteadOfToday: settings.minDate,
      maxDateInsteadOfInTwoYears: settings.maxDate,
      zvIsNarrowInsetModal: true,
    })
    const day = (await openDialog(dialog, 'SelectDateController: Error choosing a day')) as Date | null
    if (day) date.value = (date.value ? atTime(day, time.value) : withFirstTime(day)).toISOString()
  }

  /** Asks for the time with the device's own picker. */
  async function addOrEditSelectedDateTime() {
    // A picker that fails changes nothing.
    const chosen = await ZvAddTimeService.showDatePicker(time.value, settings.timeKey).catch(() => undefined)
    if (chosen) time.value = chosen
  }

  return { time, selectSelectedDate, addOrEditSelectedDateTime }
}
