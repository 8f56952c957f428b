import { nextTick, onBeforeUnmount, onMounted, type Ref } from 'vue'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { withEndAtNextTime, withEndCorrected, withStartDay, withWholeRound, type Period } from './period'
import {
  calculateDurationInMinutes,
  dayOf,
  generateDefaultEnd,
  isAtMostOneNight,
  isSameDay,
  type TimeOfDay,
} from './serverDates'

const CORRECTION_DELAY = 1000

type Edge = keyof Period

/** The field that holds the element: it names its edge in `data-edge`. */
const edgeAt = (target: EventTarget | null) =>
  (target as Element | null)?.closest<HTMLElement>('[data-edge]')?.dataset.edge

/** Days and times change their places when one day becomes two, or two become one. */
const movesFields = (from: Period, to: Period) => isSameDay(from.date, from.end) !== isSameDay(to.date, to.end)

/** Times that are typed. What somebody types bit by bit may pass an end before the start: that is corrected a moment later. */
export function useTypedTimes(period: Ref<Period>) {
  /** Nobody has chosen the day of the end: it goes by the times. */
  let isEndDayFree = false
  let isEndDayChosen = false
  let isEndTyped = false
  /** An hour is what is proposed, and goes along with the start until somebody types an end. */
  let isHour: boolean | undefined
  let correction: ReturnType<typeof setTimeout> | undefined

  /** "24:00" is the midnight after the day. An end whose day is free goes there by itself, and along with the start. */
  function onDayOf(edge: Edge, hour: number): Period {
    const { year, month, day } = period.value[edge]
    const other = dayOf(new Date(year, month, day, hour))
    if (!isEndDayFree) return { ...period.value, [edge]: { ...period.value[edge], ...other } }
    return edge === 'date' ? withStartDay(period.value, other) : period.value
  }

  function typeTime(edge: Edge, { hour, minute }: TimeOfDay) {
    isEndTyped ||= edge === 'end'
    const { date, end } = period.value
    isHour = edge === 'date' && (isHour ?? calculateDurationInMinutes(date, end) === 60)
    isEndDayFree ||= isSameDay(date, end) || (!isEndDayChosen && isAtMostOneNight(date, end))
    const changed = onDayOf(edge, hour)
    const typed = { ...changed, [edge]: { ...changed[edge], hour: (hour + 24) % 24, minute } }
    const next = isHour ? corrected(typed) : typed
    period.value = movesFields(typed, next) ? typed : next
    clearTimeout(correction)
    correction = setTimeout(() => isHalfToCome() || correctMeanwhile(), CORRECTION_DELAY)
  }

  /** With 12 hours the way from 1 PM to 9 AM leads over 9 PM: the start takes the end along only when it is left. */
  const isHalfToCome = () => !ZvLanguageService.is24Hour() && edgeAt(document.activeElement) === 'date'

  const endsAtStartTime = ({ date, end } = period.value) => date.hour === end.hour && date.minute === end.minute

  function corrected(typed = period.value) {
    if (isHour) return { ...typed, end: generateDefaultEnd(typed.date) }
    if (isEndDayFree && isEndTyped && endsAtStartTime()) return withWholeRound(typed)
    // A start that is moved behind the end of the same day takes it along.
    const goesByTime = isEndDayFree && (isEndTyped || !isSameDay(typed.date, typed.end))
    return (goesByTime ? withEndAtNextTime : withEndCorrected)(typed)
  }

  function correct() {
    if (!correction) return
    clearTimeout(correction)
    correction = undefined
    period.value = corrected()
    isEndTyped = false
  }
  // Enter sends a form without leaving the field: the end is right before the form hears of it.
  onMounted(() => document.addEventListener('submit', correct, true))
  onBeforeUnmount(() => {
    document.removeEventListener('submit', correct, true)
    correct()
  })

  /** Somebody still types: what would move the fields or change the end under the fingers waits until both are left. */
  function correctMeanwhile(edge = edgeAt(document.activeElement)) {
    const next = corrected()
    const isMoved = movesFields(period.value, next)
    const isChanged = next.end.hour !== period.value.end.hour || next.end.minute !== period.value.end.minute
    const waits =
      edge === 'date' ? isMoved || (isEndTyped && isChanged) : edge === 'end' && (isChanged || endsAtStartTime())
    if (!waits) correct()
  }

  /** For the focus that leaves a field. Whoever goes on to save the event saves the right end. */
  function left({ currentTarget, target, relatedTarget }: FocusEvent) {
    const edge = edgeAt(target)
    const next = (currentTarget as Element).contains(relatedTarget as Node | null) ? edgeAt(relatedTarget) : undefined
    if (next) {
      if (edge === 'date' && next === 'end') void nextTick(() => correction && correctMeanwhile(edge))
      return
    }
    // The focus must have arrived: it gets lost when the field that it is leaving moves to the other box.
    const arrived = () => void correctAt(relatedTarget as Element, currentTarget as Element)
    if (relatedTarget) relatedTarget.addEventListener('focus', arrived, { once: true })
    else void nextTick(correct)
  }

  /** Tab leads from the start to the day of the end, which goes when a night becomes a day: the end's time is next. */
  async function correctAt(focused: Element, fields: Element) {
    const isInside = fields.contains(focused)
    await nextTick(correct)
    await nextTick()
    if (isInside && !focused.isConnected) fields.querySelector<HTMLElement>('[data-edge=end] input')?.focus()
  }

  function endDayChosen() {
    isEndDayChosen = true
    isEndDayFree = isHour = false
  }

  return { typeTime, left, endDayChosen }
}
