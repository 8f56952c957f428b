import { GroupCacheService } from '@/group/data/GroupCacheService'
import { appEvents } from '@/shell/events'
import { t } from '@/shell/languages/texts'
import { ZvDateFormatService } from '@/shell/languages/ZvDateFormatService'
import type { Id } from '@/shell/records'
import { watchSession } from '@/shell/session/sameSession'
import { createRealDate } from '@/ui/date-choice/serverDates'
import { nameOfEvent } from './eventDetails'
import * as eventLoading from './eventLoading'
import * as eventStore from './eventStore'

interface NamedEvent {
  groupId: Id
  eventId: Id
}

/** The events of which the user's news tell. */
let named: NamedEvent[] = []

/** Whether an event that isn't held can be over, and not gone. */
const canBePast = ({ groupId, eventId }: NamedEvent) =>
  Boolean(GroupCacheService.getGroupWrapper(groupId)) &&
  !eventStore.archived[groupId] &&
  !eventStore.deleted.has(eventId)

/** Loads the past of the groups in which a named event isn't among those to come. */
async function findPast() {
  const hasLeft = watchSession()
  await eventLoading.settled()
  if (hasLeft() || eventStore.metaData.eventsLoadingState === 'first_loading') return
  const missing = named.filter((event) => canBePast(event) && !eventStore.find(event.groupId, event.eventId))
  const groupIds = new Set(missing.map(({ groupId }) => groupId))
  await Promise.all([...groupIds].map((id) => eventLoading.getArchivedEvents({ group: { id } })))
}

/** Where rehearsals of each week have one name, their day tells which of them is meant. */
function dayAmongEquals(groupId: Id, eventId: Id) {
  const { name, selectedDate } = eventStore.find(groupId, eventId)?.event ?? {}
  const hasEqual = eventStore.events[groupId]?.some(({ event }) => event.name === name && event.id !== eventId)
  return hasEqual && selectedDate ? ` (${ZvDateFormatService.formatDate(createRealDate(selectedDate))})` : ''
}

/** News call events by their names, also when these are over. */
export const namedEvents = {
  start: () => void appEvents.on('events:refreshed', () => void findPast()),
  nameOf(groupId: Id, eventId: Id) {
    const name = nameOfEvent(groupId, eventId)
    if (name) return name + dayAmongEquals(groupId, eventId)
    return t(canBePast({ groupId, eventId }) ? 'common.text.loading' : 'mynotifications.label.does_not_exist_anymore')
  },
  load(events: NamedEvent[]) {
    named = events
    return findPast()
  },
  forget: () => void (named = []),
}
