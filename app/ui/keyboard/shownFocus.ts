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

function released({ key }: KeyboardEvent) {
  const element = document.activeElement as HTMLElement | null
  if (key !== 'Tab' || !element) return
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
export const shownFocus = { start: () => document.addEventListener('keyup', released) }
