/**
 * Chromium offers the user's own name and address for fields that are "off", as those of a colleague's profile, and not for
 * those that are "none". But of these it keeps what was typed: they are "off" again before anything is sent.
 */
export const noAutofill = {
  start() {
    if (!('userAgentData' in navigator)) return
    const turn = (from: string, to: string) => (event: Event) => {
      const { target } = event
      if (target instanceof HTMLInputElement && target.getAttribute('autocomplete') === from)
        target.setAttribute('autocomplete', to)
    }
    document.addEventListener('focusin', turn('off', 'none'))
    for (const name of ['change', 'focusout']) document.addEventListener(name, turn('none', 'off'))
  },
}
