import { computed, onScopeDispose, shallowRef } from 'vue'
import { serverClock } from '@/shell/http/serverClock'
import { dayjs } from '@/shell/languages/dates'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { Iso, Ms } from '@/shell/records'
import { isPrinting } from './printing'

/** Until when an age is of use, and what stands in its place then. */
const short = { hours: 72, format: 'll' }
const MINUTE = 60_000

/** How long ago something was, or its date when that is no longer of use. */
export function ageText(date: Iso | Ms, now = serverClock.now(), { hours, format } = short) {
  // The server's clock can be a little ahead: nothing happens "in a few seconds".
  const time = Math.min(new Date(date).getTime(), now)
  const moment = dayjs(time).locale(ZvLanguageService.getLanguage())
  const isOfUse = !isPrinting.value && now - time < hours * 60 * MINUTE
  return isOfUse ? moment.from(now) : moment.format(format)
}

const units = [
  ['day', 24 * 60],
  ['hour', 60],
  ['minute', 1],
] as const

/** Making one takes longer than all else in a row of a list. */
const formats = new Map<string, Intl.RelativeTimeFormat>()
function briefFormat(language: string, numeric: 'auto' | 'always') {
  const key = `${language} ${numeric}`
  const format = formats.get(key) ?? new Intl.RelativeTimeFormat(language, { style: 'short', numeric })
  formats.set(key, format)
  return format
}

/** As `ageText`, where it leaves room for a name: "12 min. ago". */
export function briefAgeText(date: Iso, now = serverClock.now()) {
  const minutes = Math.round((now - Date.parse(date)) / MINUTE)
  if (isPrinting.value || !(minutes < short.hours * 60)) return ageText(date, now)
  const [unit, length] = units.find((each) => minutes >= each[1]) ?? (['second', Infinity] as const)
  const numeric = unit === 'second' ? 'auto' : 'always' // "now", but no "yesterday" for what is a day and a night ago
  return briefFormat(ZvLanguageService.getLanguage(), numeric).format(-Math.round(Math.max(minutes, 0) / length), unit)
}

const minute = shallowRef(0)
const now = computed(() => serverClock.at(minute.value))
let readers = 0
let timer: ReturnType<typeof setInterval>

const update = () => void (minute.value = Date.now())

/** The present minute for a template, by the clock after which this device's user counts days. */
export function useDeviceTime() {
  update()
  if (!readers++) {
    timer = setInterval(update, MINUTE)
    document.addEventListener('visibilitychange', update) // timers stand still while a device sleeps
  }
  onScopeDispose(() => {
    if (--readers) return
    clearInterval(timer)
    document.removeEventListener('visibilitychange', update)
  })
  return minute
}

/** The same by the server's clock, so that what a template says of ages is true, and stays so. */
export function useNow() {
  useDeviceTime()
  return now
}
