import { onScopeDispose, type Ref } from 'vue'

/** In milliseconds: by then everything near the end has been drawn and has its height. */
const SETTLED = 1500
const BY_USER = ['wheel', 'touchstart', 'pointerdown', 'keydown'] as const

/**
 * Brings a place of a dialog into sight, or its end, and keeps it there while what stands above it still grows. Whoever
 * scrolls or types meanwhile has moved on.
 */
export function useHeldScroll(content: Readonly<Ref<HTMLElement | null>>) {
  let stop: (() => void) | undefined
  onScopeDispose(() => stop?.())

  return (top?: number) => {
    stop?.()
    const box = content.value?.closest<HTMLElement>('.zv-dialog__content')
    if (!box) return
    const scroll = () => box.scrollTo({ top: top ?? box.scrollHeight })
    const size = new ResizeObserver(scroll)
    size.observe(content.value!)
    size.observe(box)
    const timer = setTimeout(() => stop?.(), SETTLED)
    stop = () => {
      size.disconnect()
      clearTimeout(timer)
      for (const name of BY_USER) box.removeEventListener(name, stop!)
      stop = undefined
    }
    for (const name of BY_USER) box.addEventListener(name, stop, { passive: true })
  }
}
