import { onBeforeUnmount, onMounted, shallowRef, type ShallowRef } from 'vue'

/** Nearer than this is at the bottom, in pixels. */
const BOTTOM = 3
/** Between the line over the new messages and the top. */
const AIR = 8

/** What the view sticks to: the newest message, or the line over the first new one. Else it stays where the reader is. */
type Hold = 'bottom' | 'new' | undefined

/**
 * Keeps what the user reads in its place, whatever is added, removed or grows above and below. `moved` hears of each
 * movement, with the distance to both ends.
 */
export function useChatScroll(
  box: Readonly<ShallowRef<HTMLElement | null>>,
  content: Readonly<ShallowRef<HTMLElement | null>>,
  moved: (above: number, below: number) => void,
) {
  const hold = shallowRef<Hold>('bottom')
  const isAtBottom = shallowRef(true)
  /** The first message in sight, and its place in the content when that was last looked at. */
  let anchor: { element: Element; place: number } | undefined
  let ownTop = -1

  const placeOf = (element: Element) =>
    element.getBoundingClientRect().top - content.value!.getBoundingClientRect().top
  const room = () => box.value!.scrollHeight - box.value!.clientHeight

  function scrollTo(top: number) {
    box.value!.scrollTop = top
    ownTop = box.value!.scrollTop
  }

  function settle() {
    if (!box.value?.isConnected || !content.value || !box.value.clientHeight) return
    const line = hold.value === 'new' && content.value.querySelector('#first-new-message')
    if (line) scrollTo(Math.min(room(), placeOf(line) - AIR))
    else if (hold.value) scrollTo(room())
    else if (anchor?.element.isConnected) {
      const shift = placeOf(anchor.element) - anchor.place
      if (Math.abs(shift) >= 1) scrollTo(box.value.scrollTop + shift)
    }
    look()
  }

  /** Notes where we are. */
  function look() {
    const { scrollTop } = box.value!
    const top = box.value!.getBoundingClientRect().top
    const element = [...content.value!.querySelectorAll('.zv-message')].find(
      (message) => message.getBoundingClientRect().bottom > top,
    )
    anchor = element && { element, place: placeOf(element) }
    isAtBottom.value = room() - scrollTop <= BOTTOM
  }

  function scrolled() {
    if (!box.value?.clientHeight) return
    const { scrollTop } = box.value
    const isOwn = Math.abs(scrollTop - ownTop) < 2
    look()
    if (!isOwn) {
      ownTop = -1
      hold.value = isAtBottom.value ? 'bottom' : undefined
    }
    moved(scrollTop, room() - scrollTop)
  }

  const observer = new ResizeObserver(settle)
  onMounted(() => {
    observer.observe(box.value!)
    observer.observe(content.value!)
    settle()
  })
  onBeforeUnmount(() => observer.disconnect())

  return {
    isAtBottom,
    hold,
    settle,
    scrolled,
    /** Gives up a hold that the user has outgrown: who sees the end follows it. */
    release() {
      hold.value = isAtBottom.value ? 'bottom' : undefined
    },
    distances: () => (box.value?.clientHeight ? { above: box.value.scrollTop, below: room() - box.value.scrollTop } : undefined),
  }
}
