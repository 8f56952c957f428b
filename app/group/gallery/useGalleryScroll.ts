import { computed, nextTick, onActivated, onBeforeUnmount, onMounted, shallowRef, watch, type ShallowRef } from 'vue'
import type { GalleryItem } from './GalleryItem'
import { layOut, rowsBetween, samePlace, type GalleryLayout } from './galleryLayout'

/** In pixels: a view that is nearer to the end than this is at the end. */
const NEAR = 3
/** In pixels: after so much scrolling, what is drawn is looked at again. */
const STEP = 200

type Box = Readonly<ShallowRef<HTMLElement | null>>

/**
 * Draws the lines in and near sight only. The view begins at the end, where the newest pictures are, and stays there when
 * more come; somebody who looks at older ones keeps their place.
 */
export function useGalleryScroll(box: Box, content: Box, items: () => readonly GalleryItem[]) {
  const width = shallowRef(0)
  const viewHeight = shallowRef(0)
  const top = shallowRef(0)
  let isAtEnd = true

  const layout = computed(() => layOut(items(), width.value))
  const step = computed(() => Math.floor(top.value / STEP) * STEP)
  const rows = computed(() =>
    width.value
      ? rowsBetween(layout.value, step.value - viewHeight.value, step.value + 2 * viewHeight.value + STEP)
      : [],
  )

  function scrolled() {
    const { scrollTop, scrollHeight, clientHeight } = box.value!
    if (!clientHeight) return
    top.value = scrollTop
    isAtEnd = scrollHeight - clientHeight - scrollTop <= NEAR
  }

  function scrollTo(place: number) {
    if (!box.value?.clientHeight) return
    box.value.scrollTop = isAtEnd ? box.value.scrollHeight : place
    top.value = box.value.scrollTop
  }

  function settle(after: GalleryLayout, before: GalleryLayout) {
    scrollTo(samePlace(before, after, top.value))
  }
  watch(layout, settle, { flush: 'post' })

  function measure() {
    if (!content.value?.clientWidth) return // the tab is hidden
    width.value = content.value.clientWidth
    viewHeight.value = box.value!.clientHeight
    void nextTick(() => scrollTo(top.value))
  }
  const observer = new ResizeObserver(measure)
  onMounted(() => {
    measure()
    observer.observe(box.value!)
    observer.observe(content.value!)
  })
  onBeforeUnmount(() => observer.disconnect())
  // Off the page, an element forgets how far it was scrolled.
  onActivated(() => scrollTo(top.value))

  return {
    layout,
    rows,
    scrolled,
    scrollToBottom() {
      isAtEnd = true
      void nextTick(() => scrollTo(0))
    },
  }
}
