/*
 * Keeps the held events in step with the server and the app: start-up, sign-in, pushes, new groups
 * and the return to the app lead to a load, while a sign-out only clears. Nothing listens until
 * `start` has run, which first restores the last run's events and then registers the handlers. The
 * events are held in `eventStore`; the exported object mostly passes on functions of the modules
 * beside it.
 */
import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { ChangedGroup, GroupWrapper } from '@/group/GroupWrapper'
import { caches, type GroupReference } from '@/shell/caches'
import { appEvents, type PushMessage } from '@/shell/events'
import { noticeTexts } from '@/shell/languages/popupTexts'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { subjects } from '@/shell/subjects'
import { ZvTaskPoolService } from '@/shell/update/ZvTaskPoolService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { reportFailure } from '@/ui/modal/reportFailure'
import { unlessLeft } from '@/ui/modal/unlessLeft'
import { answerSending } from './answerSending'
import * as eventCalendar from './eventCalendar'
import * as eventChanges from './eventChanges'
import { nameOfEvent, showDetails, showHeldEvent } from './eventDetails'
import { refreshDocumentInfos } from './eventDocuments'
import * as eventLoading from './eventLoading'
import * as eventOperations from './eventOperations'
import { inOrder } from './eventOrder'
import * as eventStore from './eventStore'
import { namedEvents } from './namedEvents'
import * as pastEvents from './pastEvents'

const FIRST_REFRESH = 6000
const LOAD_AFTER_GROUP_CHANGE = 2000

const { refreshEvents, changeGroup, getOrLoadEventWrapper } = eventLoading
/**
 * The reason only names the task: 'push_refresh_events' runs as 'events_push_refresh_events'. What
 * is loaded is the same for each reason.
 */
const refreshInBackground = (reason: string) => ZvTaskPoolService.runWithLowPrio(`events_${reason}`, refreshEvents)

/** The events of all groups, the next first. */
const getAllUpcomingAndCanceledEventWrappers = () =>
  Object.entries(eventStore.events)
    .flatMap(([groupId, events]) => (GroupCacheService.isOff(groupId) ? [] : events))
    .toSorted(inOrder())

/**
 * Loads nothing itself, so it suits the sign-out, where no user is left to load for. The sign-in
 * goes through `clearCacheForAllGroups`, which adds the load.
 */
function reset() {
  eventLoading.forget()
  eventStore.reset()
}

function clearCacheForAllGroups() {
  reset()
  void refreshEvents()
}

function clearCacheForGroup({ group }: GroupReference) {
  eventStore.forgetGroup(group.id)
  changeGroup(group.id)
}

const tellEventIsGone = () =>
  void NotificationFactory.error(...noticeTexts('navigation.notification.error', 'event_doesnt_exist_anymore'))

const mentionEventIsGone = () => NotificationFactory.info(t('messages.notification.body.event_doesnt_exist'))

/**
 * An event that comes back without `loaded` is told as gone through `tellGone`; no wrapper at all
 * means that nothing is shown or told. A failed load is reported here and not passed on, so
 * callers can drop the promise or chain to it.
 */
async function openEvent(groupWrapper: GroupWrapper, eventId: Id, tellGone: () => unknown = tellEventIsGone) {
  try {
    const event = await unlessLeft(getOrLoadEventWrapper(groupWrapper.group.id, eventId))
    if (event?.loaded) void showDetails(groupWrapper, event.loaded)
    else if (event) tellGone()
  } catch (error) {
    reportFailure(error, 'EventCacheService: Error loading an event', { tell: true })
  }
}

/** What the folders below ask of events. */
function answerOthers() {
  subjects.event = {
    nameOf: nameOfEvent,
    findGroupOfEvent: (eventId) => eventStore.findAnywhere(eventId)?.event.groupId,
    refreshEvents,
    load: eventLoading.load,
    getEventInfos: eventChanges.getEventInfos,
    removeFromCachedList: eventChanges.removeFromCachedList,
    showDetails: showHeldEvent,
    // An unknown group ends this silently. A missing event gives the info notice in place of the
    // error that `openEvent` tells by default.
    async loadAndShow(groupId, eventId) {
      const groupWrapper = GroupCacheService.getGroupWrapper(groupId)
      if (groupWrapper) await openEvent(groupWrapper, eventId, mentionEventIsGone)
    },
  }
  // `EventCacheService` is declared further down: this works because it runs only when `start` is
  // called, after the whole module has been evaluated.
  caches.EventCacheService = EventCacheService
}

/** Brings back the events of the last run. Needs the storage, the session and the groups. */
function start() {
  const isRestored = eventStore.restore()
  answerOthers()
  ZvUpdateService.onStartup('events', () => {
    // The badges can have told of new events before anybody listened here.
    const hasNews = GroupCacheService.getGroupWrappers().some(({ badges }) => badges?.eventSum)
    // Restored events can wait for FIRST_REFRESH while no badge counts any. One group with an
    // `eventSum` of 1 is enough to load at once, as is a failed restore.
    if (!isRestored || hasNews) return void refreshEvents()
    void ZvUpdateService.callWithDelayAndLowPrio('events_app_start_already_cached', FIRST_REFRESH, refreshEvents)
  })
  ZvUpdateService.onSignInAndSignOut('events', clearCacheForAllGroups, reset)
  ZvUpdateService.onPushNotification('events', async ({ eventId }: PushMessage) => {
    if (eventId) await refreshInBackground('push_refresh_events')
  })
  ZvUpdateService.onChangedEvent('events', () => refreshInBackground('new_event_refresh_events'))
  ZvUpdateService.onNewGroup('events', () => refreshInBackground('new_group_refresh_events'))
  // The events are loaded at each return to the app: what the user has done on another device gives no badge.
  ZvUpdateService.onResumeOrOnline('events', () => refreshInBackground('resume_refresh_events'))
  ZvUpdateService.onChangeGroup('events', (data) =>
    changeGroup((data as ChangedGroup).newActiveGroupWrapper?.group.id, LOAD_AFTER_GROUP_CHANGE),
  )
  // `opened` also runs after a failed load or for a missing event, and it doesn't wait for
  // `showDetails`.
  appEvents.on('open-event', ({ groupWrapper, eventId, opened }) => void openEvent(groupWrapper, eventId).then(opened))
  appEvents.on('group:clearcache', ({ groupId }) => {
    // A group that was only not opened for long still has its dates in front of it.
    if (GroupCacheService.existsCachedGroup(groupId)) return
    // Forgotten before it is announced, so that listeners who then read the store no longer find
    // the group's events.
    eventStore.forgetGroup(groupId)
    eventChanges.announce([groupId])
  })
  answerSending.start()
  pastEvents.start()
  namedEvents.start()
}

/** The events of all groups of the signed-in user, as the server has them, with what the screens show of them. */
export const EventCacheService = {
  start,

  getEventWrapper: eventStore.find,
  getAllUpcomingAndCanceledEventWrappers,
  /** Live. */
  getEventsMetaData: () => eventStore.metaData,
  initEventComplete: eventChanges.initEventComplete,
  /** Live, for lists of other origin. */
  isDeleted: (eventId: Id) => eventStore.deleted.has(eventId),
  tellEventIsGone,

  refreshEvents,
  // Gives the bare event, or undefined where nothing came; `subjects.event.load` hands on the
  // whole result of `eventLoading.load`.
  load: async (group: { id: Id }, eventId: Id) => (await eventLoading.load(group.id, eventId))?.event,
  getEvents: eventLoading.getEvents,
  getArchivedEvents: eventLoading.getArchivedEvents,

  ...eventOperations,
  refreshDocumentInfos,
  createUpdateOrDeleteCalendarEntry: eventCalendar.save,

  clearCacheForGroup,
  clearCacheForAllGroups,
}
