import { Config } from '@/shell/config'
import { firstStop } from './stops'

/** Nothing beyond these gets the keyboard: screens and dialogs know themselves what has it after them. */
const EDGE = 'main, .q-dialog__inner, .q-menu, body, body > *'

/** An element with what is beside it. */
interface Place {
  element: Element
  parent: Element
  next: Element | null
  previous: Element | null
}

/** What has the keyboard and all that it lies in, nearest first. */
let around: Place[] = []
const observer = new MutationObserver((changes) => {
  if (document.activeElement !== document.body || !around[0]) return
  const { element } = around[0]
  const isUsableAgain = !element.matches(':disabled') && changes.some(({ type }) => type === 'attributes')
  if (!element.isConnected || isUsableAgain) goOn(around)
})

function placesAround(target: Element | null) {
  const places: Place[] = []
  for (let element = target; element?.parentElement && !element.matches(EDGE); element = element.parentElement) {
    const { parentElement: parent, nextElementSibling: next, previousElementSibling: previous } = element
    places.push({ element, parent, next, previous })
  }
  return places
}

function follow({ target }: FocusEvent) {
  around = placesAround(target as Element)
  if (Config.isMobileOrTablet) return
  observer.disconnect()
  for (const { parent } of around) observer.observe(parent, { childList: true })
  if (around[0]) observer.observe(around[0].element, { attributeFilter: ['disabled'] })
}

/** What stands now between the neighbours of something that has gone, as "Activate" does after "Deactivate". */
function successor({ parent, next, previous }: Place) {
  if (parent.matches(EDGE) || next?.isConnected === false || previous?.isConnected === false) return null
  const found = next ? next.previousElementSibling : parent.lastElementChild
  return found === previous ? null : found
}

/** What follows: a heading takes no keyboard, but the list under it does. */
function* after(element: Element | null) {
  for (let next = element?.nextElementSibling; next; next = next.nextElementSibling) yield next
}

function goOn(places: Place[]) {
  for (const place of places) {
    const { element, next, previous } = place
    for (const candidate of [element.isConnected ? element : successor(place), next, previous, ...after(next)]) {
      const stop = candidate?.isConnected && firstStop(candidate)
      if (!stop) continue
      stop.focus({ preventScroll: true })
      if (stop === document.activeElement) return
    }
  }
}

/**
 * A row that is deleted and a button that has done its work take the keyboard with them. It then goes on beside them, and
 * returns to a button that was disabled while it worked. Phones have none to lose, and would open theirs for a field.
 */
export const keptFocus = {
  start: () => document.addEventListener('focusin', follow),
  /** What had the keyboard has gone with all that was around it. */
  isLost: () => around.length > 0 && document.activeElement === document.body,
  /** For what covers the page: the returned function gives the keyboard back to where it is now, or beside that. */
  hold() {
    const places = Config.isMobileOrTablet ? [] : placesAround(document.activeElement)
    return () => goOn(places)
  },
}
