/** Gives the keyboard to the screen as a whole: Tab goes on at the first thing in it. */
export function focusScreen(screens: HTMLElement) {
  // The screen gets a name for screen readers, which tell what has the keyboard. On phones it stands in the bar above.
  screens.ariaLabel = screens.parentElement?.querySelector('h1')?.textContent.trim() ?? null
  // The screen takes the focus only for now: a click beside the controls would else take the scrolling by key from it.
  screens.tabIndex = -1
  screens.addEventListener('blur', giveUpName, { once: true })
  screens.focus({ preventScroll: true })
}

/** One function for all visits: the screen can have the focus already, and would hold one more for each of them. */
function giveUpName({ currentTarget }: FocusEvent) {
  for (const name of ['tabindex', 'aria-label']) (currentTarget as HTMLElement).removeAttribute(name)
}
