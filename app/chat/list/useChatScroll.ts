import { onActivated, onBeforeUnmount, onDeactivated, onMounted, shallowRef, watch, type ShallowRef } from 'vue'
import { isPrinting } from '@/ui/utilities/printing'

/** Nearer than this is at the bottom, in pixels. */
const BOTTOM = 3
/** Between the line over the new messages and the top. */
const AIR = 8
/** So long after a touch, in milliseconds, a movement is the user's. */
const HAND = 1000

type Box = Readonly<ShallowRef<HTMLElement | null>>

/**
 * Keeps what the user reads in its place, whatever is added, removed or grows above and below. `moved` hears of each
 * movement, with the distances to both ends. `hasNewer`: the newest message isn't drawn. `isOpening`: more can still come.
 */
export function useChatScroll(
  box: Box,
  content: Box,
  moved: (above: number, below: number) => void,
  hasNewer = () => false,
  isOpening = () => false,
) {
  /** What the view sticks to: the newest message, or the line over the first new one. Else the reader's place counts. */
  const hold = shallowRef<'bottom' | 'new' | undefined>('bottom')
  const isAtBottom = shallowRef(true)
  let isHidden = false
  /**
   * The messages in sight, and their places in the content when that was last looked at. The view is held by the first one,
   * which is in full sight, and by the one that follows it in the chat when it was deleted.
   */
  let anchors: { element: Element; place: number }[] = []
  let lastTop = 0
  let lastRoom = 0
  let lastHeight = 0
  /** How high the view was before a keyboard opened over all new messages. More of them can still come. */
  let fullHeight = 0
  let touchedAt = -Infinity
  /** "show more" of a long text, with its message: once the text has opened, the control has gone. */
  let more: { control: Element; message: Element } | undefined
  /** The chat has just come onto the page: messages that came while it was away can have left the page nearly empty. */
  let isEntered = true

  const canScroll = () => !isHidden && !isPrinting.value && Boolean(box.value?.clientHeight)
  const room = () => box.value!.scrollHeight - box.value!.clientHeight
  const placeOf = (element: Element) => element.getBoundingClientRect().top - content.value!.getBoundingClientRect().top

  function scrollTo(top: number) {
    if (Math.abs(box.value!.scrollTop - top) >= 1) box.value!.scrollTop = top
  }

  /**
   * Whether the user has moved since we last looked; the browser tells of it a moment later. It also moves by itself when
   * the content gets shorter for a moment, so then only a hand on the chat counts, and not where the content has ended.
   */
  function hasMoved() {
    if (Math.abs(box.value!.scrollTop - lastTop) < 2) return false
    if (lastTop > room() && box.value!.scrollTop >= room() - 1) return false
    return room() === lastRoom || performance.now() - touchedAt < HAND
  }

  /** The end as the user saw it: a keyboard that closes or a message that comes has moved it meanwhile. */
  const isAtEnd = () =>
    !hasNewer() && box.value!.scrollTop >= (isAtBottom.value ? Math.min(room(), lastRoom) : lastRoom) - BOTTOM

  /** Puts the view back where it belongs, before anybody sees that the content has changed. */
  function settle() {
    if (!canScroll()) return
    const isMoved = hasMoved()
    // What went above was higher than all that is left: the browser has moved the view to the end.
    const isPushed = !isMoved && lastTop > room()
    // Who opens a text reads on there, also at the end of the chat.
    if (more && !more.control.isConnected) {
      hold.value = undefined
      anchors = [{ element: more.message, place: placeOf(more.message) }]
      more = undefined
    }
    const anchor = anchors.find(({ element }) => element.isConnected)
    if (isMoved) hold.value = isAtEnd() ? 'bottom' : undefined
    const line = hold.value === 'new' && content.value!.querySelector('#first-new-message')
    // Who has all new messages in sight and begins to answer goes on seeing the last one over the keyboard.
    const isCovered = isAtBottom.value && box.value!.clientHeight < lastHeight
    if (line && isCovered && !isOpening()) hold.value = 'bottom'
    fullHeight = line ? Math.max(fullHeight, isCovered ? lastHeight : 0) : 0
    const start = line && hold.value === 'new' ? placeOf(line) - AIR : Infinity
    if (box.value!.scrollHeight - start > fullHeight) scrollTo(Math.min(room(), start))
    else if (hold.value) scrollTo(room())
    else if (anchor) scrollTo((isPushed ? lastTop : box.value!.scrollTop) + placeOf(anchor.element) - anchor.place)
    // Messages that have come into sight above the reader's one can still grow.
    look(isMoved || hold.value ? undefined : anchor?.element)
    if (isEntered) setTimeout(tell)
    isEntered = false
  }

  function look(kept?: Element) {
    lastTop = box.value!.scrollTop
    lastRoom = room()
    lastHeight = box.value!.clientHeight
    const { top, bottom } = box.value!.getBoundingClientRect()
    const messages = [...content.value!.querySelectorAll('.zv-message')]
    const first = messages.findIndex((message) => message.getBoundingClientRect().bottom > top)
    const [cut, ...others] = first < 0 ? [] : messages.slice(first)
    const whole = others.filter((message) => message.getBoundingClientRect().top < bottom)
    const following = whole.slice(whole.indexOf(kept!) + 1)
    const inSight = new Set([kept, ...following, ...whole, cut].filter((message) => message !== undefined))
    anchors = [...inSight].map((element) => ({ element, place: placeOf(element) }))
    isAtBottom.value = !hasNewer() && room() - lastTop <= BOTTOM
  }

  /** Who sees the end follows the chat, all others stay. */
  const release = () => void (hold.value = isAtBottom.value ? 'bottom' : undefined)

  function scrolled() {
    if (!canScroll()) return
    const isUser = hasMoved()
    // When nothing has changed its size the view isn't put back: a slow movement would never leave the end.
    if (room() !== lastRoom || box.value!.clientHeight !== lastHeight) settle()
    else if (isUser) look()
    if (isUser) release()
    tell()
  }

  const tell = () => void (canScroll() && moved(box.value!.scrollTop, room() - box.value!.scrollTop))

  const observer = new ResizeObserver(settle)
  function touched({ target }: Event) {
    touchedAt = performance.now()
    const control = (target as Element).closest('.articleEnd')
    const message = control?.closest('.zv-message')
    more = control && message ? { control, message } : undefined
  }
  onMounted(() => {
    for (const name of ['wheel', 'touchmove', 'pointerdown', 'keydown'])
      box.value!.addEventListener(name, touched, { passive: true, capture: true })
    observer.observe(box.value!)
    observer.observe(content.value!)
    settle()
  })
  onBeforeUnmount(() => observer.disconnect())
  // Off the page, and on paper, an element forgets how far it was scrolled.
  function goBack() {
    if (canScroll()) scrollTo(lastTop)
    settle()
  }
  watch(isPrinting, goBack, { flush: 'post' })
  onDeactivated(() => (isHidden = isEntered = true))
  onActivated(() => {
    if (!isHidden) return
    isHidden = false
    goBack()
  })

  return { hold, isAtBottom, inSight: () => anchors.map(({ element }) => element), release, settle, scrolled, tell }
}
