import { caches } from '@/shell/caches'
import { inPace } from '@/shell/singleFlight'
import { subjects } from '@/shell/subjects'
import type { Id } from '@/shell/records'
import { sameSession } from '@/shell/session/sameSession'
import { appBadge } from '@/device/appBadge'
import { appEvents } from '@/shell/events'
import { serverClock } from '@/shell/http/serverClock'
import { NEWS_SEEN } from '@/shell/storage/keys'
import { zvStorage } from '@/shell/storage/zvStorage'
import { UNFINISHED } from '@/shell/update/intervals'
import { serverNews } from '@/shell/update/serverNews'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { ChangedGroup, GroupWrapper } from '@/group/GroupWrapper'
import type { BadgedWrapper, GroupBadgeKey, NotificationHistory } from '@/shell/Badge'
import { BadgeDataService } from './BadgeDataService'
import { channelKind, groupKind, type BadgeKind } from './badgeKinds'
import * as badgeLoading from './badgeLoading'
import * as badgeMerge from './badgeMerge'
import { badgeNotices } from './badgeNotices'
import * as badgeResets from './badgeResets'
import { forgetSeen, startResets } from './badgeResets'
import * as badgeTotals from './badgeTotals'
import { resetNewGroup } from './resetLists'

const INTERVAL = 70_000
/** In milliseconds: the load waits for the other tasks that the same moment starts. */
const INTERVAL_DELAY = 4000
/** In milliseconds: where the server tells of changes, whoever reads one chat soon sees that somebody writes in another. */
const TOLD_INTERVAL = 10_000
const RESUME_DELAY = 100
/** In milliseconds: a chat that opens in another tab clears several lists. */
const SEEN_ELSEWHERE_DELAY = 1000

const { load } = badgeLoading

let lastHistory: NotificationHistory | undefined

/** What the user has heard of. An earlier answer is shown at once, until the new one is there. */
async function loadBadgeHistoryForUser(showEarlier?: (history: NotificationHistory) => void) {
  if (lastHistory) showEarlier?.(lastHistory)
  return (lastHistory = await sameSession(BadgeDataService.loadBadgeHistoryForUser()))
}

/** Counts something that has just come, until the next load. */
function increase(groupWrapper: GroupWrapper | undefined, key: GroupBadgeKey, id: Id) {
  if (!groupWrapper) return
  const held = groupKind.held(groupWrapper)
  const entries = held?.[key]?.values ?? []
  if (!held || entries.some((entry) => entry.id === id)) return // the load was quicker
  groupKind.update(groupWrapper, { ...held, [key]: { ...held[key], values: [...entries, { id }] } })
  badgeLoading.replaceRunning()
}

/** `at` is the server's time, where it is known: with that of a fast device, others' next messages would look old. */
function happened<Wrapper extends BadgedWrapper>(
  wrapper: Wrapper | undefined,
  kind: BadgeKind<Wrapper>,
  at = serverClock.now(),
) {
  if (!wrapper) return
  wrapper.newestBadgeDate = new Date(at).toISOString()
  kind.wrappersChanged()
}

/** Forgets everything that belongs to the user. The badges themselves lie with their groups, channels and forms. */
function reset() {
  lastHistory = undefined
  badgeLoading.forget()
  badgeMerge.reset()
  forgetSeen()
  badgeTotals.reset()
}

function signedOut() {
  reset()
  appBadge.set(0)
}

function afterStartup() {
  ZvUpdateService.onResumeOrOnline(
    'badges',
    () => {
      void ZvUpdateService.callWithDelayAndLowPrio('badges_resume', RESUME_DELAY, load)
      void resetNewGroup(GroupCacheService.getGroupsMetaData().activeGroupWrapper)
    },
    true,
  )
  void load()
  badgeTotals.changed() // the numbers of the last run, if the server takes longer
}

function start() {
  ZvUpdateService.afterStartup('badges', afterStartup, true)
  ZvUpdateService.onSignInAndSignOut('badges', load, signedOut)
  ZvUpdateService.onInterval(
    'badges',
    () => void ZvUpdateService.callWithDelayAndLowPrio('badges_interval', INTERVAL_DELAY, load),
    INTERVAL,
  )
  ZvUpdateService.onInterval('badges-told', () => (serverNews.tells() ? load() : UNFINISHED), TOLD_INTERVAL)
  let seenElsewhere: ReturnType<typeof setTimeout> | undefined
  zvStorage.onWrittenElsewhere(NEWS_SEEN, () => {
    clearTimeout(seenElsewhere)
    seenElsewhere = setTimeout(badgeLoading.loadAnew, SEEN_ELSEWHERE_DELAY)
  })
  ZvUpdateService.onPushNotification('badges', ({ type }) =>
    type === 'GROUP_TRASHED' ? Promise.resolve() : badgeLoading.loadAnew(),
  )
  ZvUpdateService.onChangeGroup('badges', (data) => {
    void load()
    void resetNewGroup((data as ChangedGroup).newActiveGroupWrapper)
  })

  const loadInPace = inPace(load)
  appEvents.on('refresh-badges', (pace) => void (pace ? loadInPace() : load()))
  appEvents.on('app-admin-console-opened-or-closed', badgeTotals.changed)
  // What has left the lists counts no more.
  for (const gone of ['group:clearcache', 'channel:clearcache'] as const) appEvents.on(gone, badgeTotals.compare)
  appEvents.on('update:new-message-entry', ({ groupWrapper, message, receivedInThePast }) => {
    if (!receivedInThePast)
      happened(GroupCacheService.getGroupWrapper(groupWrapper.group.id), groupKind, message?.creationDate)
  })
  // Without a line it has waited, and its writer can be on the start page by now.
  appEvents.on('message:new-message-sent', ({ activeGroupWrapper, newSentMessage }) => {
    happened(activeGroupWrapper, groupKind, newSentMessage.creationDate)
    badgeLoading.replaceRunning()
  })
  appEvents.on('update:deleted-message-entry', ({ groupId }) => {
    const badges = GroupCacheService.getGroupWrapper(groupId)?.badges
    if (badges?.messageSum || badges?.galleryDocumentSum) void badgeLoading.loadAnew() // it can be among these
  })
  appEvents.on('update:new-article-published', ({ channelWrapper }) => happened(channelWrapper, channelKind))
  // When the last post is gone, only the server knows when the former news of the channel came.
  for (const gone of ['update:article-unpublished', 'update:article-deleted'] as const)
    appEvents.on(gone, () => void badgeLoading.loadAnew())
  appEvents.on('group:documents-seen', ({ groupWrapper }) => badgeResets.resetBadgeGalleryDocument(groupWrapper))
  appEvents.on('group:members-seen', ({ groupWrapper }) => badgeResets.resetBadgeMember(groupWrapper))
  startResets()
  badgeNotices.start()
  caches.BadgeCacheService = { reset }
  subjects.dispatch = { hasNews: () => badgeTotals.dispatchEntries().length > 0 }
}

/** What is new to the user, as the server counts it: loads it, shows the sums and tells the server what was seen. */
export const BadgeCacheService = {
  start,
  reset,
  ...badgeResets,

  /** The numbers for menu and bell; templates follow. Nothing until the first load. */
  getBadgeTotals: badgeTotals.told,
  getDispatchMappingBadges: badgeTotals.dispatchEntries,
  getLoadingBadgePromise: badgeLoading.last,
  loadBadgeHistoryForUser,
  setHistorySeenDate: BadgeDataService.setHistorySeenDate,
  increaseBadgeMessage: (groupWrapper: GroupWrapper | undefined, messageId: Id) =>
    increase(groupWrapper, 'messageNew', messageId),
  increaseBadgeDocument: (groupWrapper: GroupWrapper | undefined, galleryId: Id) =>
    increase(groupWrapper, 'galleryDocumentNew', galleryId),
}
