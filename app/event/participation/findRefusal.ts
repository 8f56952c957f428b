import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t, type TextKey } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { EventCacheService } from '../data/EventCacheService'

const GONE = [
  'navigation.notification.error.title.event_doesnt_exist_anymore',
  'navigation.notification.error.body.event_doesnt_exist_anymore',
] as const
const CANCELED = ['events.participation.title.event_canceled', 'events.participation.body.event_canceled'] as const
const textsOf = ([title, body]: readonly [TextKey, TextKey]) => [t(title), t(body)] as const

/**
 * Why an answer to an event can't be saved any more, as title and text; nothing when another attempt may help. The lists
 * then have the event as it is now.
 */
export async function findRefusal(group: { id: Id }, eventId: Id, error: unknown) {
  const { badRequest, notFound, conflict } = ServerErrorService
  if (!badRequest(error) && !notFound(error) && !conflict(error)) return undefined
  try {
    const now = await EventCacheService.load(group, eventId)
    if (!now || now.archived) return textsOf(GONE)
    return now.canceled ? textsOf(CANCELED) : undefined
  } catch {
    return undefined // the first failure tells enough
  }
}
