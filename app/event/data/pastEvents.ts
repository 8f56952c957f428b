import type { Id } from '@/shell/records'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { eventLoading } from './eventLoading'
import { EventService } from './EventService'
import { eventStore } from './eventStore'

const MINUTE = 60_000

let day = ''
/** Events that are over, and were asked for since: the server decides when they move to the archive. */
const askedFor = new Set<Id>()

/** Derives all events anew: texts such as "Tomorrow" belong to a day and a language. */
function deriveAll() {
  day = new Date().toDateString()
  const lists = [eventStore.events, eventStore.archived]
  for (const { event } of lists.flatMap((map) => Object.values(map)).flat()) EventService.initDates(event)
  for (const groupId of new Set(lists.flatMap((map) => Object.keys(map)))) eventStore.sort(groupId)
}

function look() {
  if (day !== new Date().toDateString()) deriveAll()
  const now = new Date().toISOString()
  const upcoming = Object.values(eventStore.events).flat()
  for (const wrapper of upcoming) if (wrapper.needsUsersVote) EventService.initEventWrapper(wrapper)
  const over = upcoming.filter(({ event }) => event.latestDate! < now && !askedFor.has(event.id))
  for (const { event } of over) askedFor.add(event.id)
  if (over.length) void eventLoading.refreshEvents()
}

/** Keeps up with the time while the app is open. */
export const pastEvents = {
  start() {
    deriveAll()
    ZvUpdateService.onChangedLanguage('events', deriveAll)
    ZvUpdateService.onInterval('events', look, MINUTE)
  },
}
