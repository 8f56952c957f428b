const LOOKS = 'presentation'
/** A search, and what is corrected while it is written, is nobody's name or address. */
const FIELDS = '[autocomplete=off]:not([role], [enterkeyhint=search], [autocapitalize]:not([autocorrect]))'

/**
 * Chromium offers the user's own name and address also for fields that are "off", as those of a colleague's profile, but not
 * where a field claims to be there only for its looks. Screen readers don't believe that of anything that has the focus.
 */
export const noAutofill = {
  start() {
    if (!('userAgentData' in navigator)) return
    document.addEventListener('focusin', ({ target }) => {
      if (target instanceof HTMLInputElement && target.matches(FIELDS)) target.role = LOOKS
    })
    document.addEventListener('focusout', ({ target }) => {
      if (target instanceof HTMLInputElement && target.role === LOOKS) target.role = null
    })
  },
}
