import { ServerErrorService } from '@/shell/http/ServerErrorService'
import type { Id } from '@/shell/records'
import type { Event } from '../data/Event'
import { EventCacheService } from '../data/EventCacheService'

/** What has happened to a poll while somebody had it on screen. */
export type PollNews = 'options_changed' | 'time_is_over' | 'poll_closed' | 'poll_over' | 'poll_gone'

const idsOf = ({ possibleEventDates, possibleLocations }: Event) =>
  [...possibleEventDates, ...possibleLocations]
    .map(({ id }) => id)
    .toSorted()
    .join()

export const hasOtherOptions = (shown: Event, now: Event) => now.state === 'VOTE' && idsOf(now) !== idsOf(shown)

export function findNews(shown: Event, now: Event | undefined): PollNews | undefined {
  if (!now) return 'poll_gone'
  if (now.state !== 'VOTE') return 'poll_closed'
  if (now.canceled || now.archived) return 'poll_over'
  if (hasOtherOptions(shown, now)) return 'options_changed'
  const { voteTimeLimit } = now.reminder
  return voteTimeLimit && Date.parse(voteTimeLimit) < Date.now() ? 'time_is_over' : undefined
}

/** Looks why the server has refused something; nothing when that tells no more than the failure itself. */
export async function askForNews(group: { id: Id }, shown: Event, error: unknown) {
  const { badRequest, notFound, conflict } = ServerErrorService
  if (!badRequest(error) && !notFound(error) && !conflict(error)) return undefined
  const now = await EventCacheService.load(group, shown.id).catch(() => shown)
  const news = findNews(shown, now)
  return news && { news, now }
}
