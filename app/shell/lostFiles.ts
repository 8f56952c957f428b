/**
 * Safari remembers that a script or style sheet which was asked for ahead didn't come, and gives up on it after each reload,
 * too. A request of another kind makes it ask again.
 */
export const forgetLostFiles = () =>
  Promise.allSettled(
    [...document.querySelectorAll<HTMLLinkElement>('link[crossorigin]')].map(({ href }) => fetch(href)),
  )
