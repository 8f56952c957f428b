import type { Ms, ServerDate } from '@/shell/records'

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE

/** Making one takes longer than all else here. */
const formats = new Map<string, Intl.DateTimeFormat>()
function formatIn(timeZone: string) {
  // Swedish dates are written as in ISO texts.
  const format =
    formats.get(timeZone) ?? new Intl.DateTimeFormat('sv-SE', { timeZone, dateStyle: 'short', timeStyle: 'medium' })
  formats.set(timeZone, format)
  return format
}

/** What the clocks of a zone show at a moment, as if it were UTC. Without a zone they are those of this machine, here and below. */
function clockAt(moment: Ms, timeZone?: string): Ms {
  if (!timeZone) return moment - new Date(moment).getTimezoneOffset() * MINUTE
  const [year, month, ...rest] = formatIn(timeZone).format(moment).split(/\D/).map(Number)
  return Date.UTC(year!, month! - 1, ...rest)
}

const aheadAt = (moment: Ms, timeZone?: string) => clockAt(moment, timeZone) - moment

/**
 * When the clocks of a zone show a time. When they are put back they show some twice, and the first one counts; what they leave
 * out in spring is an hour later. `Date` reckons in the same way.
 */
export function momentIn({ year, month, day, hour, minute }: ServerDate, timeZone?: string): Ms {
  const time = Date.UTC(year, month, day, hour ?? 0, minute ?? 0)
  const [before, after] = [aheadAt(time - DAY, timeZone), aheadAt(time + DAY, timeZone)]
  if (before === after) return time - before // on all other days
  const isChanged = aheadAt(time - before, timeZone) !== before && aheadAt(time - after, timeZone) === after
  return time - (isChanged ? after : before)
}

/** What the clocks of a zone show at a moment, to the minute. */
export function dateIn(moment: Ms, timeZone?: string): Required<ServerDate> {
  const clock = new Date(clockAt(moment, timeZone))
  return {
    year: clock.getUTCFullYear(),
    month: clock.getUTCMonth(),
    day: clock.getUTCDate(),
    hour: clock.getUTCHours(),
    minute: clock.getUTCMinutes(),
  }
}

/** The zone's name if there is such a zone. */
export function knownZone(name: string) {
  try {
    return new Intl.DateTimeFormat('en', { timeZone: name }).resolvedOptions().timeZone
  } catch {
    return undefined
  }
}
