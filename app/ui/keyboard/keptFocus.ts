import { Config } from '@/shell/config'

const CONTROL = 'a[href], button:enabled, input:enabled, select:enabled, textarea:enabled, [tabindex="0"]'
/** Here it ends: what has the keyboard after a screen or a dialog, these know themselves. */
const EDGE = 'main, .q-dialog__inner, .q-menu, body > *'

/** What has the keyboard and what it lies in, nearest first, each with what is beside it. */
let around: { element: Element; parent: Element; next: Element | null; previous: Element | null }[] = []
const observer = new MutationObserver(goOn)

function follow({ target }: FocusEvent) {
  around = []
  observer.disconnect()
  for (
    let element = target as Element;
    element.parentElement && !element.matches(EDGE);
    element = element.parentElement
  ) {
    const { parentElement: parent, nextElementSibling: next, previousElementSibling: previous } = element
    around.push({ element, parent, next, previous })
    observer.observe(element.parentElement, { childList: true })
  }
}

/** What stands now between the neighbours of something that has gone, as "Activate" does after "Deactivate". */
function successor({ parent, next, previous }: (typeof around)[number]) {
  if (parent.matches(EDGE) || next?.isConnected === false || previous?.isConnected === false) return null
  const found = next ? next.previousElementSibling : parent.lastElementChild
  return found === previous ? null : found
}

function goOn() {
  if (document.activeElement !== document.body || around[0]?.element.isConnected !== false) return
  for (const place of around) {
    const { element, next, previous } = place
    for (const candidate of [element.isConnected ? element : successor(place), next, previous]) {
      if (!candidate?.isConnected) continue
      const control = candidate.matches(CONTROL) ? candidate : candidate.querySelector(CONTROL)
      ;(control as HTMLElement | null)?.focus({ preventScroll: true })
      if (control && control === document.activeElement) return
    }
  }
}

/**
 * A row that is deleted and a button that has done its work take the keyboard with them. It then goes on beside them. Phones
 * have none to lose, and would open theirs for a field.
 */
export const keptFocus = {
  start: () => Config.isMobileOrTablet || document.addEventListener('focusin', follow),
}
