import { onScopeDispose, shallowRef } from 'vue'
import { dayjs } from '@/shell/languages/dates'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { Iso } from '@/shell/records'

const RELATIVE_HOURS = 72
const MINUTE = 60_000

/** How long ago something was, or its day when that is no longer of use. */
export function ageText(date: Iso, now = Date.now()) {
  // The server's clock can be a little ahead: nothing happens "in a few seconds".
  const moment = dayjs(Math.min(Date.parse(date), now)).locale(ZvLanguageService.getLanguage())
  return dayjs(now).diff(moment, 'hour') < RELATIVE_HOURS ? moment.from(now) : moment.format('ll')
}

const now = shallowRef(0)
let readers = 0
let timer: ReturnType<typeof setInterval>

/** The present minute for a template, so that what it says of ages stays true. */
export function useNow() {
  const update = () => (now.value = Date.now())
  update()
  if (!readers++) timer = setInterval(update, MINUTE)
  onScopeDispose(() => --readers || clearInterval(timer))
  return now
}
