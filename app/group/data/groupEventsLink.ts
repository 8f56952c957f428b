import type { Id } from '@/shell/records'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { appEvents, rootEvents, type EventNotice } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { inPace } from '@/shell/singleFlight'
import { subjects } from '@/shell/subjects'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import * as activeGroup from './activeGroup'
import * as groupLoading from './groupLoading'
import * as groupStore from './groupStore'

/** So long after a failure the events are asked for again, in milliseconds. */
const RETRY = 15_000

/** `change`: what others have done. Their answers are nothing to mention: everybody can give theirs in the same minute. */
async function reloadEvent(eventId: Id, groupId: Id, change?: EventNotice['change']) {
  const wrapper = groupStore.find(groupId)
  if (!wrapper || !subjects.event) return
  try {
    await subjects.event.load(groupId, eventId)
    if (change !== 'answered') appEvents.send('events:followed', { groupId })
    if (change) appEvents.send('refresh-badges', 'in pace')
  } catch (error) {
    void ZvUpdateService.callWithDelayAndLowPrio('events_retry', RETRY, async () => subjects.event?.refreshEvents())
    if (ServerErrorService.handleError(error, true)) return
    zvRemoteLogger.error(`GroupCacheService: Error refreshing event ${eventId}`, error)
    void NotificationFactory.error(
      t('group.notification.body.event_list_refresh_error'),
      t('group.notification.title.event_list_refresh_error'),
    )
  }
}

const followAnswers = inPace(reloadEvent)

function followOthers({ groupId, eventId, change }: EventNotice) {
  if (change === 'answered') return followAnswers(eventId, groupId, change)
  if (change !== 'deleted') return void reloadEvent(eventId, groupId, change)
  if (!subjects.event) return
  subjects.event.removeFromCachedList(groupId, eventId)
  appEvents.send('events:followed', { groupId })
  appEvents.send('refresh-badges')
}

/** Before an event is opened: a group that isn't held yet comes first, else the event follows while the screen opens. */
export async function loadOrRefreshEventAndGroup(groupId: Id, eventId: Id) {
  if (groupStore.find(groupId)) return void reloadEvent(eventId, groupId)
  NotificationFactory.showWithSpinner(t('group.notification.refresh_events_progress'))
  try {
    await activeGroup.getOrLoadGroupWrapper(groupId)
  } finally {
    NotificationFactory.hide()
  }
  await reloadEvent(eventId, groupId)
}

/** Loads groups and events, then the newest messages. Never fails: the loading state tells. */
export async function refreshEventsAndGroups() {
  groupStore.setMetaData({ alreadyInitializedLatestMessages: false })
  await groupLoading.loadGroupList(true, subjects.event?.refreshEvents()).catch(() => undefined)
}

export const start = () => void rootEvents.on('update:event', followOthers)
