import { onMounted, onScopeDispose, shallowReactive, type Ref } from 'vue'

/** For what floats above the panels at the lower end of screens: knows how high those on screen are, in pixels. */
export function createPanelHeights() {
  const heights = shallowReactive(new Map<object, number>())

  /** For the screen that a panel belongs to. */
  function usePanel(panel: Readonly<Ref<HTMLElement | null>>) {
    const measure = () => void heights.set(panel, panel.value?.offsetHeight ?? 0)
    const observer = new ResizeObserver(measure)
    onMounted(() => panel.value && observer.observe(panel.value))
    // A kept screen that is hidden has no height.
    onScopeDispose(() => {
      observer.disconnect()
      heights.delete(panel)
    })
  }
  return { usePanel, highest: () => Math.max(0, ...heights.values()) }
}
