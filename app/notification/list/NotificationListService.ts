import { computed, reactive } from 'vue'
import { SideMenuService } from '@/ui/menu/SideMenuService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { serverClock } from '@/shell/http/serverClock'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { singleFlight } from '@/shell/singleFlight'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { NotificationHistoryEntry } from '@/shell/Badge'
import { BadgeCacheService } from '../badge/BadgeCacheService'
import { allNews, keyOf, newsOf } from '@/shell/News'
import { subjects } from '@/shell/subjects'

/** How many entries show until the user asks for more. */
const SHOWN_FIRST = 20
/** In milliseconds: whoever goes from one notice to the next finds the others still called new. */
const STAYS_NEW = 3_600_000

const state = reactive({
  /** Newest first; nothing until the first answer. */
  entries: undefined as NotificationHistoryEntry[] | undefined,
  showAll: false,
  showOnlyUnseen: false,
  /** When the user had last seen the list, other than just now: what came later is new. */
  lastDisplay: undefined as number | undefined,
  closedAt: undefined as number | undefined,
  failed: false,
})

/** Whether an entry leads nowhere: the user has lost its place, or the app doesn't hold it yet. */
function lacksPlace({ topType, topId, id }: NotificationHistoryEntry) {
  if (topType === 'group') return !subjects.group?.find(topId)
  if (topType === 'form') return !subjects.form?.templateOf(topId, id)
  return topType === 'channel' && subjects.channel?.nameOf(topId) === undefined
}

function isTold(entry: NotificationHistoryEntry) {
  const news = newsOf(keyOf(entry))
  return news && !news.isOff?.(entry)
}
/** Those of which a subject can tell; nothing before the first has started. */
const entries = computed(() => (allNews.size ? state.entries?.filter(isTold) : undefined))
const wanted = computed(() => (state.showOnlyUnseen ? entries.value?.filter(({ seen }) => !seen) : entries.value))
const shown = computed(() => (state.showAll ? wanted.value : wanted.value?.slice(0, SHOWN_FIRST)))

const isNew = ({ createdAt }: NotificationHistoryEntry) => Date.parse(createdAt) >= state.lastDisplay!

/** The place of the first entry that isn't new; −1 when all are new, nothing when none is. */
const firstOld = computed(() => {
  if (state.showOnlyUnseen || state.lastDisplay === undefined || !shown.value?.[0] || !isNew(shown.value[0]))
    return undefined
  return shown.value.findIndex((entry) => !isNew(entry))
})

function show(badges: NotificationHistoryEntry[]) {
  state.entries = badges
  const list = shown.value ?? []
  for (const news of allNews) void news.load?.(list)
}

const loads = singleFlight(async (isOver) => {
  state.failed = false
  try {
    const history = await BadgeCacheService.loadBadgeHistoryForUser(
      ({ badges }) => badges && !state.entries && show(badges),
    )
    state.lastDisplay ??= history.lastDisplay ? Date.parse(history.lastDisplay) : serverClock.now()
    if (!history.badges) throw new Error('The history has no list of badges')
    show(history.badges)
  } catch (error) {
    if (isOver()) return
    state.failed = true // what was there stays
    return reportFailure(error, 'NotificationListService: Error loading the history')
  }
  BadgeCacheService.setHistorySeenDate().catch((error: unknown) => {
    if (!isOver()) reportFailure(error, 'NotificationListService: Error telling that the list was shown')
  })
})

/** Loads the list anew when something is new or was seen. It is short again then, unless somebody reads it. */
function refresh() {
  if (!loads.isRunning() && !SideMenuService.isRightOpen()) state.showAll = false
  return loads.joinNext()
}

/** The app can be open for weeks. */
function openedOrClosed(isOpen: boolean) {
  const now = serverClock.now()
  if (!isOpen) state.closedAt = now
  else if (state.closedAt && now - state.closedAt > STAYS_NEW) state.lastDisplay = state.closedAt
}

function loadAll() {
  state.showAll = true
  return loads.join()
}

function toggleShowOnlySeen() {
  state.showOnlyUnseen = !state.showOnlyUnseen
  return loadAll()
}

async function markAllAsRead() {
  NotificationFactory.showWithSpinner()
  try {
    await BadgeCacheService.resetAllBadges()
  } catch (error) {
    NotificationFactory.hide()
    // Of known causes the user has been told.
    if (!ServerErrorService.handleError(error, true)) NotificationFactory.unexpectedError(error)
    return
  }
  NotificationFactory.success()
  await refresh()
}

/** Empties the list for a frame that is entered: it belongs to whoever is signed in now. */
function startOver() {
  Object.assign(state, { entries: undefined, showAll: false, showOnlyUnseen: false })
  state.lastDisplay = state.closedAt = undefined
  loads.forget()
  for (const news of allNews) news.forget?.()
}

/** What others have done, as the list at the right edge shows it. Templates follow what it tells. */
export const NotificationListService = {
  startOver,
  openedOrClosed,
  refresh,
  showMore: loadAll,
  toggleShowOnlySeen,
  markAllAsRead,

  /** Nothing until the first answer. */
  notificationList: () => shown.value,
  firstOld: () => firstOld.value,
  showOnlyUnseen: () => state.showOnlyUnseen,
  unreadExists: () => entries.value?.some(({ seen }) => !seen) ?? false,
  moreNotificationsAvailable: () => (shown.value?.length ?? 0) < (wanted.value?.length ?? 0),
  countWithoutPlace: () => entries.value?.filter(lacksPlace).length,
  hasFailed: () => state.failed,
}
