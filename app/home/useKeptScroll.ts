import { nextTick, onMounted, onScopeDispose, type ShallowRef } from 'vue'
import { Config } from '@/shell/config'
import { router } from '@/shell/router'
import { watchSession } from '@/shell/session/sameSession'
import { fieldInUse } from '@/ui/keyboard/fieldInUse'
import { marks, type Mark } from '@/ui/screen/marks'

/** The entries around are drawn when a box has kept its height for so many frames. */
const DRAWN = 3
/** After so many frames the box is its reader's again, whatever still grows in it. */
const MOST_FRAMES = 15
/** Entries of a list lie no further apart, in pixels. */
const GAP = 16
/** A box that hasn't moved for so long, in milliseconds, is being read. */
const RESTS = 150

const topOf = (element: Element) => element.getBoundingClientRect().top

const ENTRY = ':is(li, tbody, .zv-question)'
/** Entries inside others are left out: asking for them would draw them. */
const entriesOf = (box: Element) => [...box.querySelectorAll<HTMLElement>(`${ENTRY}:not(${ENTRY} *)`)]

/** The mark of the place that a box shows. */
function markIn(box: Element): Mark | undefined {
  const top = topOf(box)
  const entry = entriesOf(box).find((each) => each.getBoundingClientRect().bottom > top)
  return entry && { entry, next: entry.nextElementSibling, below: topOf(entry) - top, scrolled: box.scrollTop }
}
const isInPlace = ({ entry, next }: Mark) => entry.isConnected && entry.nextElementSibling === next
/** A page that is where it was isn't touched: iPhones would take it from the finger that rests on it. */
function putBack(box: Element, { entry, below }: Mark) {
  const moved = topOf(entry) - topOf(box) - below
  if (Math.abs(moved) >= 1) box.scrollTop += moved
}

/**
 * Screens are taken off the page while others are shown, and browsers then forget how far they were scrolled. This gives
 * it back for all boxes inside the frame, also when a phone is turned and every entry gets another height.
 */
export function useKeptScroll(frame: Readonly<ShallowRef<HTMLElement | null>>) {
  const positions = new WeakMap<Element, number>()
  const boxes = () => [...(frame.value?.querySelectorAll('.scrollArea') ?? [])]
  /** Asking where a box is makes the browser work out the page at once, so that only the boxes in question are asked. */
  function remember({ target }: Event) {
    if (!(target instanceof Element && target.matches('.scrollArea'))) return
    positions.set(target, target.scrollTop)
    clearTimeout(resting)
    resting = setTimeout(markAll, RESTS)
  }

  let resting: ReturnType<typeof setTimeout> | undefined
  let width = innerWidth
  function markAll() {
    clearTimeout(resting)
    for (const box of boxes()) {
      if (!positions.get(box)) marks.delete(box)
      else if (width === innerWidth) marks.set(box, markIn(box)) // else the phone was turned, and it isn't where it was
      for (const part of box.children) growth?.observe(part)
    }
  }

  /** All browsers but Safari keep what is being read in its place by themselves when something comes or goes above it. */
  const growth = CSS.supports('overflow-anchor', 'auto')
    ? undefined
    : new ResizeObserver((parts) => new Set(parts.map(({ target }) => target.parentElement!)).forEach(hold))
  function hold(box: Element) {
    const mark = marks.get(box)
    // What its reader opens in sight, above the entry, may move it.
    if (!mark || mark.below > GAP || mark.scrolled !== box.scrollTop || !isInPlace(mark)) return
    putBack(box, mark)
    mark.scrolled = box.scrollTop
  }

  /** Whoever scrolls back up in Safari or Firefox would be moved by each entry that is higher than guessed. */
  function keepHeights() {
    const entries = growth || Config.UA.browser?.name === 'Firefox' ? boxes().flatMap(entriesOf) : []
    const heights = entries.map((entry) => {
      const { borderTopWidth, paddingTop, paddingBottom } = getComputedStyle(entry)
      return `auto calc(${entry.offsetHeight}px - ${borderTopWidth} - ${paddingTop} - ${paddingBottom})`
    })
    entries.forEach(({ style }, place) => (style.containIntrinsicHeight = heights[place]!))
  }

  /** Browsers also forget how high entries out of sight are, and guess until they draw them, a few with each frame. */
  async function restore(box: Element) {
    if (!positions.has(box)) return
    box.scrollTop = positions.get(box)!
    const mark = marks.get(box)
    for (let frames = 0, calm = 0; mark && calm < DRAWN && frames < MOST_FRAMES; frames++) {
      if (!isInPlace(mark)) return
      putBack(box, mark)
      const height = box.scrollHeight
      await new Promise(requestAnimationFrame)
      calm = box.scrollHeight === height ? calm + 1 : 0
    }
  }

  function resized() {
    if (width === innerWidth) return // the keyboard only takes height
    width = innerWidth
    for (const box of boxes()) if (!box.contains(fieldInUse.get())) void restore(box)
  }

  onMounted(() => frame.value!.addEventListener('scroll', remember, { capture: true, passive: true }))
  addEventListener('resize', resized)
  onScopeDispose(() => {
    removeEventListener('resize', resized)
    clearTimeout(resting)
  })
  let isOver = watchSession()
  onScopeDispose(
    router.afterEach(async () => {
      if (isOver()) boxes().forEach((box) => positions.set(box, 0)) // whoever comes next begins at the top
      isOver = watchSession()
      markAll()
      keepHeights()
      await nextTick()
      for (const box of boxes()) void restore(box)
    }),
  )
}
