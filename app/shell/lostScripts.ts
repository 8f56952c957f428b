/**
 * Safari remembers that a script which was asked for ahead didn't come, and gives up on it after each reload, too. A request
 * of another kind makes it ask again.
 */
export const forgetLostScripts = () =>
  Promise.allSettled(
    [...document.querySelectorAll<HTMLLinkElement>('link[rel=modulepreload]')].map(({ href }) => fetch(href)),
  )
