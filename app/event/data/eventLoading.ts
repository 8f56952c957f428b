import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { GroupReference } from '@/shell/caches'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import type { Id } from '@/shell/records'
import { sameSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { singleFlight } from '@/shell/singleFlight'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { reportFailure } from '@/ui/modal/reportFailure'
import { withSpinner } from '@/ui/modal/withSpinner'
import type { EventsLoadingState, EventWrapper } from './Event'
import * as eventChanges from './eventChanges'
import { EventDataService } from './EventDataService'
import * as eventStore from './eventStore'

const { metaData } = eventStore
/** The group whose list is known to be up to date. */
let currentGroupId: Id | undefined

/** Changes in all groups since the last time. One at a time: an older answer would bring old records back. */
const changes = singleFlight(async (isOver): Promise<unknown> => {
  try {
    for (let isWhole = false; !isWhole;) {
      const asked = eventStore.order.ask()
      const answer = await EventDataService.loadEventsSinceLastUpdate(eventStore.lastUpdate())
      if (isOver()) return
      if (!answer.userEventResponse) throw new Error('EventCacheService: No list of events in the answer')
      isWhole = eventChanges.mergeAll(answer.userEventResponse, asked)
      if (isWhole) eventStore.setLastUpdate(answer.lastUpdate)
    }
    const groupId = eventStore.activeId()
    if (eventStore.events[groupId]) currentGroupId = groupId // a list that was lost doesn't come with changes
    if (!lists.isRunning(currentGroupId)) metaData.eventsLoadingState = 'loaded'
  } catch (error) {
    if (isOver()) return
    reportFailure(error, 'EventCacheService, refreshEvents: Error refreshing events')
    metaData.eventsLoadingState = eventStore.lastUpdate() ? 'error_refreshing' : 'error_loading'
    return error
  }
  return undefined
})

/** The list of one group, as it is shown when the group is opened, or that of its past events. */
const createLoads = (isPast: boolean) =>
  singleFlight(async (isOver, groupId: Id) => {
    const before = (isPast ? eventStore.archived : eventStore.events)[groupId]
    const isKnown = Boolean(before ?? (!isPast && eventStore.lastUpdate()))
    const setState = (state: EventsLoadingState) => {
      if (groupId === eventStore.activeId())
        metaData[isPast ? 'archivedEventsLoadingState' : 'eventsLoadingState'] = state
    }
    setState(isKnown ? 'refreshing' : 'loading')
    const asked = eventStore.order.ask()
    try {
      const records = await EventDataService[isPast ? 'loadArchivedEvents' : 'loadEvents'](groupId)
      if (isOver()) return
      if (isPast) eventStore.archived[groupId] ??= []
      eventChanges.replaceList(groupId, records, asked, before)
      if (!isPast) currentGroupId = groupId
      setState('loaded')
    } catch (error) {
      if (isOver()) return
      reportFailure(error, `EventCacheService: Error loading ${isPast ? 'archived ' : ''}events`)
      setState(isKnown ? 'error_refreshing' : 'error_loading')
    }
  })
const lists = createLoads(false)
const archives = createLoads(true)

/** Follows a change of the group on screen. */
export function changeGroup(groupId: Id | undefined, delay = 0) {
  currentGroupId = undefined
  if (!groupId) return
  metaData.eventsLoadingState = eventStore.events[groupId] || eventStore.lastUpdate() ? 'loaded' : 'loading'
  metaData.archivedEventsLoadingState = eventStore.archived[groupId] ? 'loaded' : 'loading'
  void ZvUpdateService.callWithDelayAndLowPrioGroupSpecific('events_get_events', groupId, delay, async () => {
    if (currentGroupId !== groupId) await lists.join(groupId)
  })
}

/** Loads one event anew; gives nothing for a deleted one. */
export async function load(groupId: Id, eventId: Id): Promise<EventWrapper | undefined> {
  const asked = eventStore.order.ask()
  try {
    const record = await sameSession(EventDataService.load(groupId, eventId))
    return eventChanges.mergeOne(record, asked)
  } catch (error) {
    if (!ServerErrorService.notFound(error)) throw error
    eventChanges.removeFromCachedList(groupId, eventId)
    void GroupCacheService.getOrLoadGroupWrapper(groupId, true).catch(() => undefined) // it can be lost as a whole
    return undefined
  }
}

export const getOrLoadEventWrapper = async (groupId: Id, eventId: Id) =>
  eventStore.find(groupId, eventId) ?? (await withSpinner(() => load(groupId, eventId)))

/** Never fails, as the next two: the loading state tells. Gives the error, if there is one. */
export const refreshEvents = async () => (UserService.signedIn() ? changes.joinNext() : undefined)
export const getEvents = ({ group }: GroupReference) => lists.joinNext(group.id)
export const getArchivedEvents = ({ group }: GroupReference) => archives.joinNext(group.id)
/** When no changes are on their way. */
export const settled = () => changes.settled()

export function forget() {
  for (const loads of [changes, lists, archives]) loads.forget()
  currentGroupId = undefined
}
