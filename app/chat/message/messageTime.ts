import { inject, type InjectionKey, type Ref } from 'vue'
import { ageText, useNow } from '@/ui/utilities/ageText'
import { isPrinting } from '@/ui/utilities/printing'
import { dayjs } from '@/shell/languages/dates'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { CachedMessage } from '../data/CachedMessage'

/** One clock for all messages of a list. */
export const clockKey: InjectionKey<Readonly<Ref<number>>> = Symbol('clock')
export const useClock = () => inject(clockKey, useNow, true)

const USUAL = 8

/** From how many hours on the full date is shown. A tap changes it: always, never, and back. */
export const nextThreshold = (hours: number) => (hours === USUAL ? 0 : hours === 0 ? Infinity : USUAL)
export const usualThreshold = USUAL

/** "5 minutes ago", later the full date. */
export const messageTime = ({ creationDate }: CachedMessage, now: number, hours = USUAL) =>
  ageText(creationDate, now, { hours, format: 'lll' })

/** "Today", "Yesterday", a weekday or a date. What has just come can be ahead of the present minute. */
export function dayText(date: number, now: number) {
  const day = dayjs(date).locale(ZvLanguageService.getLanguage())
  return isPrinting.value ? day.format('LL') : day.calendar(Math.max(date, now))
}
