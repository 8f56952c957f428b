import { Config } from '@/shell/config'

const CONTROL = 'a[href], button:enabled, input:enabled, select:enabled, textarea:enabled, [tabindex="0"]'
/** Here it ends: what has the keyboard after a screen or a dialog, these know themselves. */
const EDGE = 'main, .q-dialog__inner, .q-menu, body > *'

/** What has the keyboard, then what is beside and around it, nearest first. */
let around: (Element | null)[] = []
const observer = new MutationObserver(goOn)

function follow({ target }: FocusEvent) {
  around = []
  observer.disconnect()
  for (
    let element = target as Element;
    element.parentElement && !element.matches(EDGE);
    element = element.parentElement
  ) {
    around.push(element, element.nextElementSibling, element.previousElementSibling)
    observer.observe(element.parentElement, { childList: true })
  }
}

function goOn() {
  if (document.activeElement !== document.body || around[0]?.isConnected !== false) return
  for (const element of around) {
    if (!element?.isConnected) continue
    const control = element.matches(CONTROL) ? element : element.querySelector(CONTROL)
    ;(control as HTMLElement | null)?.focus({ preventScroll: true })
    if (control && control === document.activeElement) return
  }
}

/**
 * A row that is deleted and a button that has done its work take the keyboard with them. It then goes on beside them. Phones
 * have none to lose, and would open theirs for a field.
 */
export const keptFocus = {
  start: () => Config.isMobileOrTablet || document.addEventListener('focusin', follow),
}
