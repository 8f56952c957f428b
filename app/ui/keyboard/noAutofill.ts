/** Its own name stands beside the other one. */
function hide({ target }: Event) {
  if (!(target instanceof HTMLInputElement) || target.getAttribute('autocomplete') !== 'off') return
  target.dataset.name = target.name
  target.name = `${Date.now()}`
  target.setAttribute('autocomplete', 'none')
}

function show({ target }: Event) {
  if (!(target instanceof HTMLInputElement) || target.dataset.name === undefined) return
  target.name = target.dataset.name
  delete target.dataset.name
  target.setAttribute('autocomplete', 'off')
}

/**
 * Chromium offers the user's own name and address also for fields that are "off", as those of a colleague's profile, but not for
 * those that are "none". For these it offers what was written earlier under the same name, and keeps what is sent: while they
 * have the focus they have a name that it can't know, and they are "off" again before anything is sent.
 */
export const noAutofill = {
  start() {
    if (!('userAgentData' in navigator)) return
    for (const name of ['focusin', 'input']) document.addEventListener(name, hide)
    for (const name of ['change', 'focusout']) document.addEventListener(name, show)
  },
}
