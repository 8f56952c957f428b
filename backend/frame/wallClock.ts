import type { Ms, ServerDate } from '@/shell/records'
import { isRecord } from './call'

/** How far the clocks of a zone are ahead of UTC at a moment. */
const aheadAt = (moment: Ms, timeZone?: string) =>
  // Swedish dates are written as in ISO texts.
  Date.parse(`${new Date(moment).toLocaleString('sv-SE', { timeZone }).replace(' ', 'T')}Z`) - moment

/** When the clocks of a zone show a time; without a zone, this machine's clock. */
export function momentOf({ year, month, day, hour = 0, minute = 0 }: ServerDate, timeZone?: string): Ms {
  const time = Date.UTC(year, month, day, hour, minute)
  return time - aheadAt(time - aheadAt(time, timeZone), timeZone)
}

/** The zone's name if there is such a zone. */
export function knownZone(name: string) {
  try {
    return new Intl.DateTimeFormat('en', { timeZone: name }).resolvedOptions().timeZone
  } catch {
    return undefined
  }
}

/** Reads a wall-clock time that a client has sent. */
export function serverDateFrom(value: unknown): ServerDate | undefined {
  const { year, month, day, hour = 0, minute = 0 } = isRecord(value) ? value : {}
  const isDate = [year, month, day, hour, minute].every(Number.isInteger)
  return isDate ? ({ year, month, day, hour, minute } as ServerDate) : undefined
}
