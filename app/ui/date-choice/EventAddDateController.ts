/*
 * Holds the state behind a dialog for choosing days: the allowed range, the title, the selection
 * and, where a device calendar service is set, the entries around the month shown. A tap goes
 * through pickDay, which replaces or toggles the selection, and done passes the result to
 * closeModal. Loading of entries waits for a single permission request made at the start.
 */
import type { TextKey } from '@/shell/languages/texts'
import { computed, ref, shallowRef } from 'vue'
import { dayjs } from '@/shell/languages/dates'
import { newestOnly } from '@/shell/newestOnly'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import type { CloseModal } from '../modal/ModalPresenterService'
import type { ServerDate } from '@/shell/records'
import { deviceCalendar, type DeviceEntry } from './deviceCalendar'
import { createRealDate } from './serverDates'

export interface EventAddDateParameters {
  /** The days chosen so far. */
  realDateList?: Date[]
  /** The dialog then closes with a list. */
  multiSelect?: boolean
  minDateInsteadOfToday?: Date | ServerDate
  maxDateInsteadOfInTwoYears?: Date | ServerDate
  /** Which day the title asks for. */
  isStartDate?: boolean
  isEndDate?: boolean
}
/** One day, or several with `multiSelect`. */
export type EventAddDateResult = Date | Date[]

const toDate = (date: Date | ServerDate) => (date instanceof Date ? date : createRealDate(date))
const earliest = (dates: Date[]) => new Date(Math.min(...dates.map(Number)))

/** A day that is selected already can always be selected again. */
export function limitsOf({
  realDateList = [],
  minDateInsteadOfToday = new Date(),
  maxDateInsteadOfInTwoYears: max,
}: EventAddDateParameters) {
  // With today as the minimum, a day chosen last week moves the minimum back to that day.
  const minDate = earliest([...realDateList, toDate(minDateInsteadOfToday)])
  // Month 11 is December, and the year counts from minDate: a minimum in March 2026 allows days up
  // to 31 December 2028.
  return { minDate, maxDate: max ? toDate(max) : new Date(minDate.getFullYear() + 2, 11, 31) }
}

const titleKey = ({ multiSelect, isStartDate, isEndDate }: EventAddDateParameters): TextKey => {
  if (multiSelect) return 'events.adddates.navbar.label.select_dates'
  if (isStartDate) return 'events.adddates.navbar.label.select_start_date'
  return isEndDate ? 'events.adddates.navbar.label.select_end_date' : 'events.adddates.navbar.label.select_date'
}

export function useEventAddDateController(
  parameters: EventAddDateParameters,
  closeModal: CloseModal<EventAddDateResult>,
) {
  const { multiSelect, realDateList = [] } = parameters
  const limits = limitsOf(parameters)
  // A single choice starts with the earliest day if none is given, so done has a day to return
  // even without a tap.
  const selectedDates = shallowRef(multiSelect ? realDateList : [realDateList[0] ?? limits.minDate])
  const calendar = useDeviceCalendar()

  function pickDay(day: Date) {
    // Set before the selection changes, so the entries of a day show up even when the tap
    // deselects it.
    if (calendar) calendar.day.value = day
    if (!multiSelect) return void (selectedDates.value = [day])
    const others = selectedDates.value.filter((other) => !dayjs(other).isSame(day, 'day'))
    // A shorter list means that the day was among the chosen ones, so the tap takes it away. The
    // array is replaced, not changed in place, because a shallowRef only notices a new value.
    selectedDates.value = others.length < selectedDates.value.length ? others : [...others, day]
  }

  return {
    ...limits,
    titleKey: titleKey(parameters),
    selectedDates,
    pickDay,
    calendar,
    done: () => closeModal(multiSelect ? selectedDates.value : selectedDates.value[0]!),
  }
}

/** What the device's own calendar holds; nothing where there is none. */
function useDeviceCalendar() {
  const { service } = deviceCalendar
  if (!service) return undefined

  const day = shallowRef<Date>()
  const entriesByDay = shallowRef(new Map<string, DeviceEntry[]>())
  const nativeCalendarNoReadPermission = ref(false)
  // A failed request counts as a refusal. The promise therefore never rejects, and load can await
  // it without handling errors.
  const permission = service.requestReadPermission().then(
    (isGranted) => void (nativeCalendarNoReadPermission.value = !isGranted),
    () => void (nativeCalendarNoReadPermission.value = true),
  )

  const load = newestOnly(async (month: Date) => {
    await permission
    if (nativeCalendarNoReadPermission.value) return undefined
    // For a day in March this reads from 1 February to the end of 30 April.
    const from = dayjs(month).subtract(1, 'month').startOf('month')
    const to = dayjs(month).add(1, 'month').endOf('month')
    return service.getCalendarEntriesByDay(from.toDate(), to.toDate())
  })
  async function showMonth(month: Date) {
    try {
      // An undefined result, as without permission, leaves the entries that are there.
      entriesByDay.value = (await load(month)) ?? entriesByDay.value
    } catch (error) {
      zvRemoteLogger.error('EventAddDateController: Error reading the calendar', error)
      // After a failure no entries from an earlier load stay on view.
      entriesByDay.value = new Map()
    }
  }

  return {
    day,
    daysWithEntries: computed(() => Array.from(entriesByDay.value.keys(), (key) => new Date(key))),
    entries: computed(() => (day.value && entriesByDay.value.get(day.value.toDateString())) ?? []),
    nativeCalendarNoReadPermission,
    showMonth,
  }
}
