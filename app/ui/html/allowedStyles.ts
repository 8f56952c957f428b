/** The classes that the text editor and this module give to elements. Others could borrow the look, or the place, of the app's own parts. */
const CLASSES =
  /^(notice|notice-warning|mention|table|media|image|image[-_][\w-]+|todo-list|todo-list__[\w-]+|language-[\w-]+|articleEnd|cur-p|zv-phone)$/

export const allowedClasses = (value: string) =>
  value
    .split(/\s+/)
    .filter((name) => CLASSES.test(name))
    .join(' ')

/** What the editor can style, with the largest length in pixels. Nothing here moves an element out of its place. */
const LARGEST = new Map([
  ['color', 0],
  ['background-color', 0],
  ['text-align', 0],
  ['text-decoration', 0],
  ['vertical-align', 0],
  ['list-style-type', 0],
  ['font-family', 0],
  ['font-size', 96],
  ['font-style', 0],
  ['font-weight', 900],
  ['float', 0],
  ['margin-left', 400],
  ['margin-right', 400],
  ['text-indent', 400],
  ['width', 2000],
  ['height', 2000],
  ['min-width', 2000],
  ['aspect-ratio', 10_000],
  ['padding', 100],
  ['border', 20],
  ['border-top', 20],
  ['border-right', 20],
  ['border-bottom', 20],
  ['border-left', 20],
  ['border-color', 0],
  ['border-style', 0],
  ['border-width', 20],
  ['border-collapse', 0],
])

const COLOR = /\b(?:rgb|hsl)a?\([\d\s.,%/]+(?:deg)?[\d\s.,%/]*\)|#[\da-f]{3,8}\b|\bvar\(--zv[a-z]+\)/gi
const PIXELS: Record<string, number> = { px: 1, pt: 4 / 3, em: 16, rem: 16 }

function isAllowed(name: string, value: string) {
  const largest = LARGEST.get(name)
  if (largest === undefined || value.length > 200) return false
  const rest = value.replace(COLOR, ' ')
  // Without brackets, slashes and backslashes there is no way to load anything or to write a word in disguise.
  if (!/^[\w\s.,%'"-]*(?:\/\s*\d+)?$/.test(rest) || /(^|[\s,])-[\d.]/.test(rest)) return false
  // Relative sizes multiply when elements stand in each other.
  if (name === 'font-size' && /\d\s*(%|em)/i.test(rest)) return false
  return [...rest.matchAll(/(\d*\.?\d+)([a-z]*|%)/gi)].every(([, size, unit = '']) => {
    if (unit === '%') return Number(size) <= 100
    return Number(size) * (PIXELS[unit.toLowerCase()] ?? (unit ? Infinity : 1)) <= largest
  })
}

export const allowedStyles = (value: string) =>
  value
    .split(';')
    .map((declaration) => {
      const colon = declaration.indexOf(':')
      return [declaration.slice(0, colon).trim().toLowerCase(), declaration.slice(colon + 1).trim()] as const
    })
    .filter(([name, styleValue]) => isAllowed(name, styleValue))
    .map((declaration) => declaration.join(': '))
    .join('; ')
