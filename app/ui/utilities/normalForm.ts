/** Letters that don't consist of a base letter and a mark. */
const BASE_LETTERS: Record<string, string> = {
  ß: 'ss',
  æ: 'ae',
  œ: 'oe',
  ø: 'o',
  ł: 'l',
  đ: 'd',
  ð: 'd',
  þ: 'th',
  ı: 'i',
}

/** Most names have plain letters only, and thousands are compared while somebody types. */
const hasOtherLetters = /[^ -~]/

/**
 * For finding typed text in titles, cells and names of files: without case. Macs keep the dots of an "ü" apart, and phones
 * curl the apostrophe of "O'Brien".
 */
export function searchForm(text: string) {
  const lowerCase = text.toLowerCase()
  return hasOtherLetters.test(lowerCase) ? lowerCase.normalize().replace(/[‘’]/g, "'") : lowerCase
}

/** For comparing and sorting names: without accents as well. */
export function normalForm(text: string) {
  const form = searchForm(text)
  if (!hasOtherLetters.test(form)) return form
  return form
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .replace(/[ßæœøłđðþı]/g, (letter) => BASE_LETTERS[letter]!)
}

/** What names are searched by: each word of "van der Berg" counts, and each half of "Müller-Lüdenscheidt". */
export const wordsOfName = (text = '') =>
  normalForm(text)
    .split(/[\s-]+/)
    .filter(Boolean)
