import type { Id } from '@/shell/records'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { appEvents, type EventNotice } from '@/shell/events'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { BackgroundUpdateService } from '@/shell/update/BackgroundUpdateService'
import type { Group } from '../Group'
import type { GroupEventFields } from '../GroupWrapper'
import { groupLoading } from './groupLoading'
import { groupStore } from './groupStore'

/** What the groups need of the cache of events, which itself builds on the groups. */
export interface EventSource {
  refreshEvents(): Promise<unknown>
  /** Loads one event of a group. */
  load(group: Group, eventId: Id): Promise<unknown>
  getEventInfos(groupId: Id): GroupEventFields
  removeFromCachedList(groupId: Id, eventId: Id, deleteCalendarEntry: boolean): unknown
}

let events: EventSource | undefined

async function reloadEvent(groupId: Id, eventId: Id, refreshBadges: boolean) {
  const wrapper = groupStore.find(groupId)
  if (!wrapper || !events) return
  try {
    await events.load(wrapper.group, eventId)
    tellRefreshed(groupId)
    if (refreshBadges) appEvents.send('refresh-badges')
  } catch (error) {
    zvRemoteLogger.error(`GroupCacheService: Error refreshing event ${eventId}`, error)
    void NotificationFactory.error(
      t('group.notification.body.event_list_refresh_error'),
      t('group.notification.title.event_list_refresh_error'),
    )
  }
}

function tellRefreshed(groupId: Id) {
  if (groupId !== groupStore.activeId()) return
  NotificationFactory.success(t('group.notification.refresh_events_success'))
}

function eventDeleted({ groupId, eventId }: EventNotice) {
  if (!events) return
  tellRefreshed(groupId)
  events.removeFromCachedList(groupId, eventId, true)
  appEvents.send('refresh-badges')
}

/** Before an event is opened: a group that isn't held yet comes first, else the event follows while the screen opens. */
async function loadOrRefreshEventAndGroup(groupId: Id, eventId: Id) {
  if (groupStore.find(groupId)) return void reloadEvent(groupId, eventId, false)
  NotificationFactory.showWithSpinner(t('group.notification.refresh_events_progress'))
  try {
    await groupLoading.loadGroupList()
  } finally {
    NotificationFactory.hide()
  }
  await reloadEvent(groupId, eventId, false)
}

/** Loads groups and events, then the newest messages. Never fails: the loading state tells. */
async function refreshEventsAndGroups() {
  groupStore.setMetaData({ alreadyInitializedLatestMessages: false })
  await groupLoading.loadGroupList(true, events?.refreshEvents()).catch(() => undefined)
}

function start() {
  const reload = ({ groupId, eventId }: EventNotice) => void reloadEvent(groupId, eventId, true)
  BackgroundUpdateService.listenToEventNew(reload)
  BackgroundUpdateService.listenToEventUpdated(reload)
  BackgroundUpdateService.listenToEventUserHasVoted(reload)
  BackgroundUpdateService.listenToEventUserHasChangedParticipation(reload)
  BackgroundUpdateService.listenToEventFinalized(reload)
  BackgroundUpdateService.listenToEventDeleted(eventDeleted)
}

export const groupEventsLink = {
  start,
  connect: (source: EventSource) => void (events = source),
  infosOf: (groupId: Id) => events?.getEventInfos(groupId),
  loadOrRefreshEventAndGroup,
  refreshEventsAndGroups,
}
