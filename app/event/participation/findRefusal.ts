import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { EventCacheService } from '../data/EventCacheService'

/**
 * Why an answer to an event can't be saved any more, as title and text; nothing when another attempt may help. The lists
 * then have the event as it is now.
 */
export async function findRefusal(group: { id: Id }, eventId: Id, error: unknown) {
  const { badRequest, notFound, conflict } = ServerErrorService
  if (!badRequest(error) && !notFound(error) && !conflict(error)) return undefined
  try {
    const now = await EventCacheService.load(group, eventId)
    if (!now || now.archived) return textsOf('navigation.notification.error', 'event_doesnt_exist_anymore')
    return now.canceled ? textsOf('events.participation', 'event_canceled') : undefined
  } catch {
    return undefined // the first failure tells enough
  }
}

const textsOf = (area: string, name: string) => [t(`${area}.title.${name}`), t(`${area}.body.${name}`)] as const
