/** Colours the page behind the app, and keeps this for the next start: public/firstPaint.js reads it. */
export function keepFirstPaint(surface: string, dark: boolean) {
  const colorScheme = dark ? 'dark' : 'light'
  Object.assign(document.documentElement.style, { background: surface, colorScheme })
  try {
    localStorage.setItem('firstPaint', `${surface} ${colorScheme}`)
  } catch {
    // Forbidden or full: then the next start begins with the colours of the system.
  }
}
