import { serverClock } from '@/shell/http/serverClock'
import { t } from '@/shell/languages/texts'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import type { EditedEvent } from '../data/Event'
import { EventService } from '../data/EventService'
import { editedFields } from './editedEvent'

/** Whether nothing of the event lies ahead. */
export function isOver(event: EditedEvent) {
  const now = serverClock.now() // first: an event without dates gets the present moment
  const dated = { ...event, ...editedFields(event) } // screens go on showing the dates of the event itself
  EventService.initDates(dated)
  return Date.parse(dated.latestDate!) < now
}

/**
 * Asks before a published event gets a time that has passed, mostly by a slip: 7:00 for the evening of today. It moves to the
 * archive at once then, where nobody can answer or change it. One that seemed over `before` is still open: the server has other
 * clocks. True when its user goes on.
 */
export const confirmPast = async (event: EditedEvent, before?: EditedEvent) =>
  !isOver(event) ||
  (before && isOver(before)) ||
  ZvPopupService.confirm(t('events.popup.title.event_over'), t('events.popup.body.event_over'), t('common.button.next'))
