import { nextTick, onMounted, onScopeDispose, type ShallowRef } from 'vue'
import { router } from '@/shell/router'

/**
 * Screens are taken off the page while others are shown, and browsers then forget how far they were scrolled. This gives
 * it back for all boxes inside the frame.
 */
export function useKeptScroll(frame: Readonly<ShallowRef<HTMLElement | null>>) {
  const positions = new WeakMap<Element, number>()
  /** Asking where a box is makes the browser work out the page at once, so that only the boxes in question are asked. */
  function remember({ target }: Event) {
    if (target instanceof Element && target.matches('.scrollArea')) positions.set(target, target.scrollTop)
  }

  onMounted(() => frame.value!.addEventListener('scroll', remember, { capture: true, passive: true }))
  onScopeDispose(
    router.afterEach(async () => {
      await nextTick()
      for (const box of frame.value?.querySelectorAll('.scrollArea') ?? []) box.scrollTop = positions.get(box) ?? 0
    }),
  )
}
