import { serverClock } from '@/shell/http/serverClock'
import type { ServerDate } from '@/shell/records'
import { dateIn, knownZone, momentIn } from '@/ui/date-choice/zoneClock'
import type { Article, ArticleDates } from './Channel'

type Dated = ArticleDates & Pick<Article, 'publishTimezone'>

/** Browsers don't know all zones by all of their names. */
const zoneOf = ({ publishTimezone }: Dated) => (publishTimezone ? knownZone(publishTimezone) : undefined)

/** The moment of one of a post's dates, whoever's clock it means. */
export function read(article: Dated, name: keyof ArticleDates): Date | undefined {
  const date = article[name]
  return date ? new Date(momentIn(date, zoneOf(article))) : undefined
}

/** A moment as a date of this post. */
export const write = (article: Dated, moment: Date): ServerDate => dateIn(moment.getTime(), zoneOf(article))

/** Whether the date on which the post is to come out lies ahead. After it, publishing brings the post out at once. */
export const isAhead = (article: Dated) =>
  (read(article, 'publishedScheduledStart')?.getTime() ?? 0) > serverClock.now()
