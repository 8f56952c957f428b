/** A bar that stays where it is lies over the upper edge of what scrolls. */
function barOver(element: Element) {
  const { left, top, width } = element.getBoundingClientRect()
  let cover = document.elementFromPoint(left + width / 2, top + 1)
  while (cover && !cover.contains(element)) {
    if (getComputedStyle(cover).position === 'sticky') return cover as HTMLElement
    cover = cover.parentElement
  }
  return null
}

/** What had the keyboard when Tab went down. The key can also have indented a list, or brought people here from another tab. */
let before: Element | null | undefined
function pressed({ key }: KeyboardEvent) {
  if (key === 'Tab') before = document.activeElement
}

function released({ key }: KeyboardEvent) {
  if (key !== 'Tab') return
  const element = document.activeElement as HTMLElement | null
  const hasMoved = before !== undefined && before !== element
  before = undefined
  if (!element || !hasMoved) return
  element.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  const bar = barOver(element)
  if (!bar) return
  element.style.scrollMarginTop = `${bar.offsetHeight}px`
  element.scrollIntoView({ block: 'nearest' })
  element.style.scrollMarginTop = ''
}

/**
 * Firefox leaves what the Tab key reaches where it is as long as a corner of it can be seen, and no browser knows of the bars
 * under which a page scrolls. Once the key is up, the whole of it is in sight.
 */
export const shownFocus = {
  start() {
    document.addEventListener('keydown', pressed, { capture: true })
    document.addEventListener('keyup', released)
  },
}
