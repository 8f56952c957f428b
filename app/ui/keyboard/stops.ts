const CONTROL = 'a[href], button, input, select, textarea, summary, iframe, [tabindex], [contenteditable=true]'

const isStop = (element: HTMLElement) =>
  element.tabIndex >= 0 && !element.matches(':disabled') && element.checkVisibility({ visibilityProperty: true })

/** What Tab reaches in an element. */
export const stopsIn = (element: Element) => [...element.querySelectorAll<HTMLElement>(CONTROL)].filter(isStop)

/** Where to go on at an element: itself, or something in it, but for an explanation, which would open over what follows. */
export const firstStop = (element: Element) =>
  element.matches(CONTROL) && isStop(element as HTMLElement)
    ? (element as HTMLElement)
    : stopsIn(element).find((stop) => !stop.matches('.zv-help-text'))
