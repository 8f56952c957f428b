import { onScopeDispose, useTemplateRef } from 'vue'
import type { Id } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { zvStorage } from '@/shell/storage/zvStorage'

const KEY = 'dashboardRoom'

/**
 * The parts that come a moment later have the room that they took last time, so that nothing below them moves away under a
 * finger. Each stands in a box of that name, with the height to expect at the very first time.
 */
export function useKeptRoom<Name extends string>(expected: Record<Name, number>) {
  const boxes = (Object.keys(expected) as Name[]).map((name) => [name, useTemplateRef<HTMLElement>(name)] as const)
  const stored = zvStorage.p[KEY] as { userId: Id | null; width: number; heights: Record<Name, number> } | undefined
  // After a sign-in nothing has loaded yet, and others have more to do, or less.
  const isKnown = stored?.width === innerWidth && stored.userId === UserService.getUserId()

  /** A hidden screen has no heights. */
  const observer = new ResizeObserver(() => {
    if (!boxes[0]?.[1].value?.isConnected) return
    const heights = boxes.map(([name, box]) => [name, box.value?.firstElementChild ? box.value.offsetHeight : 0])
    zvStorage.set(KEY, { userId: UserService.getUserId(), width: innerWidth, heights: Object.fromEntries(heights) })
  })
  onScopeDispose(() => observer.disconnect())

  return {
    heights: isKnown ? stored.heights : expected,
    /** They were seen here before, in a window as wide. */
    isKnown,
    /** They are there: from now on they take what they need. */
    measure: () => boxes.forEach(([, box]) => box.value && observer.observe(box.value)),
  }
}
