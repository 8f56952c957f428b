import { onScopeDispose, shallowRef, watch } from 'vue'
import type { Id } from '@/shell/records'
import { byActivity, idOf, type RecentEntry } from './recentList'

/** Rows change places at most this often, and a moment after the first news of a burst; milliseconds. */
const EVERY = 5000
const BURST = 500
/** In milliseconds: a finger that was on its way by then comes down on a row that it wasn't meant for. */
const NOTICED = 300

/**
 * By which date each entry stands in the list. Texts and numbers in the rows are always the newest; their places rest for
 * some seconds, so that nobody taps a row that has just moved away.
 */
export function useCalmOrder(entries: () => readonly RecentEntry[]) {
  const dates = () => new Map(entries().map((entry) => [idOf(entry), entry.newestBadgeDate]))
  const shown = shallowRef(new Map<Id, string | undefined>())
  let last = -EVERY
  let timer: ReturnType<typeof setTimeout> | undefined
  const isMoving = shallowRef(false)

  /** What has just come stands where it belongs at once. */
  function dateOf(entry: RecentEntry) {
    const id = idOf(entry)
    return shown.value.has(id) ? shown.value.get(id) : entry.newestBadgeDate
  }
  const order = () => byActivity(entries(), dateOf).map(idOf).join()

  function arrange() {
    timer = undefined
    const before = order()
    shown.value = dates()
    // After a start the stored list comes first: the news that follows needn't wait for it.
    const hasMoved = order() !== before
    if (hasMoved) last = performance.now()
    return hasMoved
  }
  function arrangeInSight() {
    isMoving.value = arrange()
    if (isMoving.value) setTimeout(() => (isMoving.value = false), NOTICED)
  }
  watch(dates, () => (timer ??= setTimeout(arrangeInSight, Math.max(BURST, last + EVERY - performance.now()))))
  onScopeDispose(() => clearTimeout(timer))

  return {
    dateOf,
    /** Gives everything its place; to be called while nobody is looking. */
    arrange,
    /** Rows have just changed places before somebody's eyes. */
    isMoving,
  }
}
