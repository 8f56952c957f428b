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

/** For comparing and sorting names: without case and accents. */
export function normalForm(text: string) {
  const lowerCase = text.toLowerCase()
  if (!hasOtherLetters.test(lowerCase)) return lowerCase
  return lowerCase
    .replace(/[‘’]/g, "'") // as the keyboards of phones write the apostrophe of "O'Brien"
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .replace(/[ßæœøłđðþı]/g, (letter) => BASE_LETTERS[letter]!)
}

/** What names are searched by: each word of "van der Berg" counts, and each half of "Müller-Lüdenscheidt". */
export const wordsOfName = (text = '') =>
  normalForm(text)
    .split(/[\s-]+/)
    .filter(Boolean)
