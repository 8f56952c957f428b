import { computed, nextTick, shallowRef } from 'vue'
import { dayjs } from '@/shell/languages/dates'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { createRealDate, dayOf } from './serverDates'

export type Day = dayjs.Dayjs
type Unit = 'day' | 'month' | 'year'

export const DAY_KEY = 'YYYY-MM-DD'
const steps: Record<string, [number, 'day' | 'month']> = {
  ArrowLeft: [-1, 'day'],
  ArrowRight: [1, 'day'],
  ArrowUp: [-7, 'day'],
  ArrowDown: [7, 'day'],
  PageUp: [-1, 'month'],
  PageDown: [1, 'month'],
}

/** A day that stays the same for whoever travels with the app open: elsewhere it begins at another moment. */
export function keptDay(first?: Date) {
  const kept = shallowRef(first && dayOf(first))
  return computed({
    get() {
      ZvLanguageService.getLanguage() // changes with the zone, too
      return kept.value && createRealDate(kept.value)
    },
    set: (day?: Date) => void (kept.value = day && dayOf(day)),
  })
}

/**
 * For the touches of an element that turns months by `v-touch-swipe`: on a low screen the finger must be able to scroll,
 * which the directive, had it heard of them, would keep it from.
 */
export const scrollIfLow = (event: TouchEvent) => innerHeight < 560 && event.stopImmediatePropagation()

/**
 * The month that a calendar shows, with its days, ways to other months and the keys that lead from day to day. Each day is an
 * element with its key in `data-day`; `tabStop` is the one that the keyboard reaches.
 */
export function useMonth(first: Date | undefined, { min, max }: { min(): Date; max(): Date }) {
  const withinLimits = (day: Day) => (day.isBefore(min()) ? dayjs(min()) : day.isAfter(max()) ? dayjs(max()) : day)
  const isSelectable = (day: Day, unit: Unit = 'day') => !day.isBefore(min(), unit) && !day.isAfter(max(), unit)

  const current = keptDay(withinLimits(dayjs(first)).toDate())
  const shownDay = keptDay(current.value)
  const month = computed({
    get: () => dayjs(shownDay.value).startOf('month'),
    set: (day: Day) => void (shownDay.value = day.toDate()),
  })

  /** Six weeks from a Monday on. */
  const days = computed(() => {
    const monday = month.value.subtract((month.value.day() + 6) % 7, 'day')
    return Array.from({ length: 42 }, (_, index) => monday.add(index, 'day'))
  })
  const tabStop = computed(() => {
    const inMonth = days.value.filter((day) => day.isSame(month.value, 'month') && isSelectable(day))
    return (inMonth.find((day) => day.isSame(current.value, 'day')) ?? inMonth[0])?.format(DAY_KEY)
  })

  const canTurn = (by: number, unit: Unit = 'month') => isSelectable(month.value.add(by, unit), unit)
  function turn(by: number, unit: Unit = 'month') {
    if (canTurn(by, unit)) month.value = withinLimits(month.value.add(by, unit))
  }

  function show(day: Date) {
    shownDay.value = current.value = withinLimits(dayjs(day)).toDate()
  }

  /** For the key events of the element that holds the days. */
  async function move(event: KeyboardEvent) {
    const step = steps[event.key]
    if (!step) return
    event.preventDefault()
    const grid = event.currentTarget as HTMLElement
    show(
      dayjs((event.target as HTMLElement).dataset.day)
        .add(...step)
        .toDate(),
    )
    await nextTick()
    grid.querySelector<HTMLElement>(`[data-day="${tabStop.value}"]`)?.focus()
  }

  const language = computed(ZvLanguageService.getLanguage)
  const name = (day: Day, format: string) => day.locale(language.value).format(format)

  return { month, days, tabStop, isSelectable, canTurn, turn, show, move, name }
}
