/** Gives an element's own colours to the style sheet as well, which adapts them to a dark page (userText.css). */
export function tellColors({ style }: HTMLElement) {
  if (style.color) style.setProperty('--text', style.color)
  if (style.backgroundColor) style.setProperty('--highlight', style.backgroundColor)
}
