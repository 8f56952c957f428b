import { onBeforeUnmount, onMounted, ref, watch, type Ref } from 'vue'
import { whenAllSeen } from '../image/whenSeen'

interface GrowingList {
  length(): number
  /** So many rows are drawn at once: more would hold up whoever is typing or scrolling. */
  step: number
  /** All rows are drawn and the end is near. */
  loadMore?(): void
  /** Has to change whenever loading becomes possible or impossible. */
  state?(): unknown
}

/** Draws a long list bit by bit, as its reader comes near the end, which an element marks; on paper it is whole. Gives the number of drawn rows. */
export function useGrowingList(end: Readonly<Ref<Element | null>>, { length, step, loadMore, state }: GrowingList) {
  const drawn = ref(step)
  function grow() {
    if (drawn.value < length()) drawn.value += step
    else loadMore?.()
  }

  let observer: IntersectionObserver | undefined
  /** The observer only tells of changes: asked anew, it also tells that the end is still in sight. */
  function watchEnd() {
    observer!.disconnect()
    if (!end.value) return
    observer!.observe(end.value)
    whenAllSeen(end.value, () => (drawn.value = Math.max(drawn.value, length())))
  }
  onMounted(() => {
    observer = new IntersectionObserver((entries) => entries.at(-1)!.isIntersecting && grow())
    watch([end, drawn, length, () => state?.()], watchEnd, { immediate: true, flush: 'post' })
  })
  onBeforeUnmount(() => observer?.disconnect())
  return drawn
}
