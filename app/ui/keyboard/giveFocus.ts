/**
 * For what gets the keyboard when something opens or closes. Browsers would frame a button that follows a text field, also
 * under a finger. With a keyboard the next key shows it.
 */
export function giveFocus(element: HTMLElement) {
  const isUnderFinger = element.matches('a, button') && matchMedia('(pointer: coarse)').matches
  element.focus({ preventScroll: true, ...(isUnderFinger && { focusVisible: false }) })
}
