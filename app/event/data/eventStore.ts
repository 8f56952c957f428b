/** Holds the events of all groups: one object for each, changed only here and by `eventChanges`. */
import { reactive, toRaw } from 'vue'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { createAnswerOrder } from '@/shell/answerOrder'
import type { Id } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { isListOf, isMapOf, storedState } from '@/shell/storage/storedState'
import type { EventsMetaData, EventWrapper } from './Event'
import { inOrder } from './eventOrder'

type Lists = Record<Id, EventWrapper[]>
interface SyncState {
  /** Whose events these are. */
  userId?: Id
  /** The server's mark: where the next load of changes goes on. */
  lastUpdate?: string
}

const areLists = (lists: Lists) => isMapOf(lists, (list) => isListOf(list, ({ event }) => event.id))
const stored = storedState<{ events: Lists; archived: Lists; sync: SyncState }>({
  keys: { events: 'cachedEventsMap', archived: 'cachedArchivedEventsMap', sync: 'eventsMetaData' },
  version: ['currentEventCacheVersion', '1.4'],
  owner: ({ sync }) => sync.userId,
  // A run that ended during its first load leaves no events, which doesn't mean that there are none.
  isUsable: ({ events: coming, archived: past, sync: { lastUpdate } }) =>
    areLists(coming) && areLists(past) && Boolean(lastUpdate || Object.keys(coming).length),
})

/** The upcoming events by group. Each list is replaced when it changes, and its wrappers stay. */
export const events = reactive<Lists>({})
export const archived = reactive<Lists>({})
let sync: SyncState = {}
export const deleted = reactive(new Set<Id>())
/** The order of the answers: those that were on their way may still name events that are gone. */
export const order = createAnswerOrder()

export function markDeleted(eventId: Id) {
  order.note(eventId)
  deleted.add(eventId)
}

export const activeId = () => GroupCacheService.getGroupsMetaData().activeGroupWrapper?.group.id ?? ''
export const metaData = reactive<EventsMetaData>({
  eventsLoadingState: 'first_loading',
  archivedEventsLoadingState: 'loading',
  get eventWrappersForActiveGroup() {
    return events[activeId()]
  },
  get archivedEventWrappersForActiveGroup() {
    return archived[activeId()]
  },
})

/** Gives back the events of the last run, unless they were another user's; tells whether there were any. */
export function restore() {
  const state = stored.restore()
  if (!state) {
    reset()
    return false
  }
  Object.assign(events, state.events)
  Object.assign(archived, state.archived)
  sync = state.sync
  stored.reset({ events, archived, sync })
  metaData.eventsLoadingState = 'loaded'
  return true
}

export function reset() {
  for (const lists of [events, archived]) for (const groupId of Object.keys(lists)) delete lists[groupId]
  sync = { userId: UserService.getUserId() ?? undefined }
  deleted.clear()
  order.forget()
  metaData.eventsLoadingState = 'first_loading'
  metaData.archivedEventsLoadingState = 'loading'
  stored.reset({ events, archived, sync })
}

/** The live object of an event. Templates follow its list; the search itself leaves the proxies out. */
function findIn(list: EventWrapper[] | undefined, eventId: Id) {
  const found = toRaw(list)?.find((wrapper) => toRaw(toRaw(wrapper).event).id === eventId)
  return found && reactive(found)
}
export const find = (groupId: Id, eventId: Id) => findIn(events[groupId], eventId) ?? findIn(archived[groupId], eventId)

/** Finds an event among all that are to come. */
export function findAnywhere(eventId: Id) {
  for (const list of Object.values(events)) {
    const wrapper = findIn(list, eventId)
    if (wrapper) return wrapper
  }
  return undefined
}

const without = (list: EventWrapper[], eventId: Id) =>
  toRaw(list).filter((wrapper) => toRaw(wrapper).event.id !== eventId)

export function remove(groupId: Id, eventId: Id) {
  for (const lists of [events, archived]) if (lists[groupId]) lists[groupId] = without(lists[groupId], eventId)
}

/** Puts the event where it belongs. Past ones are kept once somebody has looked at the past of their group. */
export function place(wrapper: EventWrapper) {
  const { id, groupId, archived: isOver } = wrapper.event
  remove(groupId, id)
  if (!isOver) events[groupId] = [...toRaw(events[groupId] ?? []), toRaw(wrapper)]
  else if (archived[groupId]) archived[groupId] = [...toRaw(archived[groupId]), toRaw(wrapper)]
}

export function sort(groupId: Id) {
  if (events[groupId]) events[groupId] = events[groupId].toSorted(inOrder()).map(toRaw)
  if (archived[groupId]) archived[groupId] = archived[groupId].toSorted(inOrder(true)).map(toRaw)
}

/** To be called after every change. */
export function changed() {
  stored.changed('events')
  stored.changed('archived')
}

export const lastUpdate = () => sync.lastUpdate

export function setLastUpdate(mark: string) {
  sync.lastUpdate = mark
  stored.changed('sync')
}

export function forgetGroup(groupId: Id) {
  delete events[groupId]
  delete archived[groupId]
  changed()
}
