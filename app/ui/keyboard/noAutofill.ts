const LOOKS = 'presentation'

/**
 * Chromium offers the user's own name and address also for fields that are "off", as those of a colleague's profile, but not
 * where a field claims to be there only for its looks. Screen readers don't believe that of anything that has the focus.
 */
export const noAutofill = {
  start() {
    if (!('userAgentData' in navigator)) return
    document.addEventListener('focusin', ({ target }) => {
      if (target instanceof HTMLInputElement && target.matches('[autocomplete=off]:not([role])')) target.role = LOOKS
    })
    document.addEventListener('focusout', ({ target }) => {
      if (target instanceof HTMLInputElement && target.role === LOOKS) target.role = null
    })
  },
}
