import { plainSigns } from './plainSigns'
import { withFewMarks } from './withFewMarks'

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
  ґ: 'г',
  ة: 'ه',
  ى: 'ي',
}

/** Most names have plain letters only, and thousands are compared while somebody types. */
const hasOtherLetters = /[^ -~]/

/**
 * For finding typed text: without case. Macs keep the dots of an "ü" apart, phones curl the apostrophe of "O'Brien",
 * Ukrainian has its own, and word processors write „Halle 3“ – with other signs than the keyboard has.
 */
export function searchForm(text: string) {
  const lowerCase = text.toLowerCase()
  if (!hasOtherLetters.test(lowerCase)) return lowerCase
  return plainSigns(withFewMarks(lowerCase))
    .normalize()
    .replace(/[‚‘’ʼ´`]/g, "'")
    .replace(/[„“”«»]/g, '"')
    .replace(/[\u2010\u2011–—]/g, '-')
    .replace(/\s/g, ' ')
}

/** For comparing and sorting names: without accents as well. */
export function normalForm(text: string) {
  const form = searchForm(text)
  if (!hasOtherLetters.test(form)) return form
  return form
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .replace(/[ßæœøłđðþıґةى]/g, (letter) => BASE_LETTERS[letter]!)
}
