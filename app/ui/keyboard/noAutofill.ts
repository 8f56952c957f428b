/** What is "off" beside the field that has the focus, and that itself. */
let hidden: HTMLInputElement[] = []

function hide({ target }: Event) {
  if (!(target instanceof HTMLInputElement)) return
  for (const field of [target, ...(target.form?.elements ?? [])]) {
    if (!(field instanceof HTMLInputElement) || field.getAttribute('autocomplete') !== 'off') continue
    hidden.push(field)
    field.setAttribute('autocomplete', 'none')
  }
  if (target.dataset.name !== undefined || !hidden.includes(target)) return
  target.dataset.name = target.name // the own name stands beside the other one
  target.name = `${Date.now()}`
}

function show() {
  for (const field of hidden) {
    field.setAttribute('autocomplete', 'off')
    if (field.dataset.name === undefined) continue
    field.name = field.dataset.name
    delete field.dataset.name
  }
  hidden = []
}

/**
 * Chromium offers the user's own name and address also for fields that are "off", as those of a colleague's profile, and fills them
 * in with the rest of their form: a private address, or a number to sign in with. It leaves alone those that are "none". For these
 * it offers what was written earlier under the same name, and keeps what is sent: the one that has the focus has a name that it
 * can't know, and all are "off" again before anything is sent.
 */
export const noAutofill = {
  start() {
    if (!('userAgentData' in navigator)) return
    for (const name of ['focusin', 'input']) document.addEventListener(name, hide)
    for (const name of ['change', 'focusout', 'submit']) document.addEventListener(name, show)
  },
}
