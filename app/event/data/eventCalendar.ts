/** Keeps the entries in the device's calendar in step with their events. */
import { is } from 'quasar'
import { deviceCalendar } from '@/ui/date-choice/deviceCalendar'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import type { Event, EventWrapper } from './Event'
import { EventService } from './EventService'
import * as eventStore from './eventStore'

const periodOf = ({ selectedDateInfos: infos }: Event) =>
  infos && { start: infos.startAsRealDate, end: infos.endAsRealDate }

/** What the entry says of an event. The device goes on reminding of a canceled one: its title has to tell. */
const contentOf = (event: Event) => {
  const { id, canceled, description, selectedLocation: location } = event
  const name = canceled ? `${t('common.label.canceled')}: ${event.name}` : event.name
  const period = periodOf(event)
  return period && { id, name, description, location, ...period }
}

const saysSame = (one: Event, other: Event) => is.deepEqual(contentOf(one), contentOf(other))

/** The next run has to know the entry, too: once the event has moved, it couldn't be found again. */
function keepEntry(wrapper: EventWrapper, id?: string) {
  wrapper.calendarEntryId = id
  eventStore.changed()
}

/** Looks for an entry that an earlier installation has made. */
export async function findEntry(wrapper: EventWrapper) {
  const period = periodOf(wrapper.event)
  if (!deviceCalendar.service || !period) return
  try {
    keepEntry(wrapper, await deviceCalendar.service.findEntry(wrapper.event.id, period))
  } catch {
    // The service has logged that. The entry stays unknown.
  }
}

/**
 * Writes a scheduled event into the device's calendar, or what has changed since `before`. False when nothing was written:
 * the user has chosen no calendar, or has deleted the entry.
 */
export async function save(wrapper: EventWrapper, before?: Event) {
  const { event, calendarEntryId } = wrapper
  const content = contentOf(event)
  if (!deviceCalendar.service || !content) return false
  const { createOrModifyEntry } = deviceCalendar.service
  keepEntry(wrapper, await createOrModifyEntry(content, calendarEntryId, before && periodOf(before)))
  if (!calendarEntryId) await catchUp(wrapper, event)
  return Boolean(wrapper.calendarEntryId)
}

/** While the user was choosing a calendar, nothing could follow the event: it may have changed, or gone. */
async function catchUp(wrapper: EventWrapper, written: Event) {
  if (eventStore.deleted.has(written.id)) {
    await remove(wrapper)
    wrapper.calendarEntryId = undefined
  } else if (!saysSame(wrapper.event, written)) await follow(wrapper, written)
}

/**
 * The server has changed the event: so does its entry, if there is one. That of a past event stays as it is, and so does
 * what the user has written into it when others have only answered.
 */
export async function follow(wrapper: EventWrapper, before: Event) {
  if (!wrapper.calendarEntryId || wrapper.event.archived) return
  if (saysSame(wrapper.event, before)) return findEntry(wrapper)
  try {
    await save(wrapper, before)
  } catch (error) {
    zvRemoteLogger.error('EventCacheService: Error changing the entry in the calendar', error)
  }
}

export async function remove({ event, calendarEntryId }: EventWrapper) {
  const period = periodOf(event)
  if (!calendarEntryId || !deviceCalendar.service || !period) return
  try {
    await deviceCalendar.service.deleteEntry(event.id, period, calendarEntryId)
  } catch (error) {
    zvRemoteLogger.error('EventCacheService: Error deleting the entry in the calendar', error)
  }
}

/**
 * For a deleted event that isn't held any more: only its entry tells whether the user had saved it. The first load brings all
 * that were ever deleted; the entries of past ones stay.
 */
export async function removeUnknown(event: Event) {
  EventService.initDates(event)
  if (event.latestDate! < new Date().toISOString()) return
  const wrapper: EventWrapper = { event }
  await findEntry(wrapper)
  await remove(wrapper)
}
