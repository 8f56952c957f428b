import { ServerErrorService } from '@/shell/http/ServerErrorService'
import type { Id } from '@/shell/records'
import { isSameDay } from '@/ui/date-choice/serverDates'
import { choicesIn } from '../data/answerSending'
import type { Event } from '../data/Event'
import { EventCacheService } from '../data/EventCacheService'
import { EventService } from '../data/EventService'

/** What has happened to a poll while somebody had it on screen. */
export type PollNews = 'options_changed' | 'time_is_over' | 'poll_closed' | 'poll_over' | 'poll_gone'

export const hasOtherOptions = (shown: Event, now: Event) => now.state === 'VOTE' && choicesIn(now) !== choicesIn(shown)

/** The dates that are on another day now: who can come on one hasn't said so of the other. */
export const findMovedDates = (shown: Event, now: Pick<Event, 'possibleEventDates'>) =>
  now.possibleEventDates
    .filter(({ id, date }) => shown.possibleEventDates.some((seen) => seen.id === id && !isSameDay(seen.date, date)))
    .map(({ id }) => id!)

function findNews(shown: Event, now: Event | undefined): PollNews | undefined {
  if (!now) return 'poll_gone'
  if (now.state !== 'VOTE') return 'poll_closed'
  if (now.canceled || now.archived) return 'poll_over'
  if (hasOtherOptions(shown, now)) return 'options_changed'
  return EventService.isVoteOver(now) ? 'time_is_over' : undefined
}

/** Looks why the server has refused something; nothing when that tells no more than the failure itself. */
export async function askForNews(group: { id: Id }, shown: Event, error: unknown) {
  const { badRequest, notFound, conflict } = ServerErrorService
  if (!badRequest(error) && !notFound(error) && !conflict(error)) return undefined
  const now = await EventCacheService.load(group, shown.id).catch(() => shown)
  const news = findNews(shown, now)
  return news && { news, now }
}
