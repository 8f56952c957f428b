/** First letters of the first and the last word that begin with a letter or a digit. "Lindt, Mara" is Mara Lindt. */
export function initialsOf(name: string) {
  const spoken = name.split(', ').toReversed().join(' ')
  const letters = spoken.split(/[\s-]+/).flatMap((word) => /^[^\p{L}\p{N}]*([\p{L}\p{N}]\p{M}*)/u.exec(word)?.[1] ?? [])
  return [letters[0], letters.length > 1 ? letters.at(-1) : ''].join('').toLocaleUpperCase()
}

/** Without the yellows, which look muddy when they are dark enough for white text. */
const HUES = [8, 30, 52, 148, 168, 192, 215, 240, 265, 290, 315, 340]

/** The same colour for the same name; white text is readable on all of them. */
export function calmColor(name: string) {
  let hash = 7
  for (const character of name) hash = (hash * 31 + character.codePointAt(0)!) % 9973
  return `oklch(0.52 0.1 ${HUES[hash % HUES.length]})`
}
