/** Browsers write these when a text gets formatted words from another program: nobody chose them. */
const NO_COLOR = /^(initial|inherit|unset|transparent)?$/

/** Gives an element's own colours to the style sheet as well, which adapts them to a dark page (userText.css). */
export function tellColors({ style }: HTMLElement) {
  if (!NO_COLOR.test(style.color)) style.setProperty('--text', style.color)
  if (!NO_COLOR.test(style.backgroundColor)) style.setProperty('--highlight', style.backgroundColor)
}
