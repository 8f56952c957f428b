import { onScopeDispose, reactive, useTemplateRef } from 'vue'
import { zvStorage } from '@/shell/storage/zvStorage'

const KEY = 'dashboardRoom'

/**
 * The parts that come a moment later have the room that they took last time, so that nothing below them moves away under a
 * finger. Each stands in a box of that name, with the height to expect at the very first time.
 */
export function useKeptRoom<Name extends string>(expected: Record<Name, number>) {
  const boxes = (Object.keys(expected) as Name[]).map((name) => [name, useTemplateRef<HTMLElement>(name)] as const)
  const stored = zvStorage.p[KEY] as { width: number; heights: Record<Name, number> } | undefined
  const heights = reactive<Partial<Record<string, number>>>({
    ...(stored?.width === innerWidth ? stored.heights : expected),
  })

  /** A hidden screen has no heights. */
  const observer = new ResizeObserver(() => {
    if (!boxes[0]?.[1].value?.isConnected) return
    for (const [name, box] of boxes) heights[name] = box.value?.offsetHeight
    zvStorage.set(KEY, { width: innerWidth, heights: { ...heights } })
  })
  onScopeDispose(() => observer.disconnect())

  return {
    heights,
    /** They were seen here before, in a window as wide. */
    isKnown: stored?.width === innerWidth,
    /** They are there: from now on they take what they need. */
    measure: () => boxes.forEach(([, box]) => box.value && observer.observe(box.value)),
  }
}
