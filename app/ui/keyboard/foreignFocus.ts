/** What the app itself puts on the page. */
const OWN = 'body > :is(#app, [id^=q-portal], [class^=zv-], .pswp)'

/** Whether something was put on the page by another program, such as one in the browser that helps people write. */
export const isForeign = (element: Element | null) =>
  Boolean(element && element !== document.body && !element.closest(OWN))

/** Dialogs take the keyboard back from all that lies beside them: people couldn't write in the fields of such programs. */
export const foreignFocus = {
  start: () =>
    document.body.addEventListener('focusin', (event) => {
      if (isForeign(event.target as Element)) event.stopImmediatePropagation()
    }),
}
