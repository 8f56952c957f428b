import { normalForm, searchForm } from './normalForm'

/** Most words have plain letters only, and thousands are looked through while somebody types. */
const hasOtherSigns = /[^!-,.-~]/
/** Some leave these out, and some don't: the blank in "0171 234", the hyphen in "E-Mail". */
export const OPTIONAL = /(?<=\d) (?=\d)|(?<=\p{L})-(?=[\p{L}\d])/gu

/** How a text can be typed by those who look for it: without accents, and "Müller" as "Mueller". */
export function spellingsOf(text: string) {
  const typed = searchForm(text)
  if (!hasOtherSigns.test(typed)) return [typed]
  const form = typed.replace(/\s+/g, ' ').replace(OPTIONAL, '')
  const long = form.replace(/[äöüø]/g, '$&e')
  return long === form ? [normalForm(form)] : [normalForm(form), normalForm(long)]
}

/** The texts of a record in the form that `finderOf` looks through. */
export const searchable = (...texts: (string | null | undefined)[]) =>
  texts.flatMap((text) => (text ? spellingsOf(text) : [])).join('\n')

/** Signs that stand alone, and what stands at the ends of words, as in "Berg, Anna" and "-plan": nobody looks for these. */
const POINTS = /^\p{P}+$|^[-(]+|[-,;:.!?)]+$/gu

/** The words that somebody has typed, each in its spellings. What stands in quotation marks is one. */
export function termsOf(typed: string) {
  const quoted = searchForm(typed).matchAll(/"([^"]*)"?|[^\s"]+/g)
  const parts = Array.from(quoted, ([word, phrase]) => (phrase ?? word).trim()).filter(Boolean)
  const words = parts.map((part) => part.replace(POINTS, '')).filter(Boolean)
  return (words.length ? words : parts).map(spellingsOf)
}

/** Tells whether a `searchable` text has each word that was typed, wherever it stands. */
export function finderOf(typed: string) {
  const terms = termsOf(typed)
  return (text: string) => terms.every((spellings) => spellings.some((word) => text.includes(word)))
}

/**
 * The records whose name has each word that was typed: "Team 12" stands before "Team 120", and that before "Team 312". The
 * beginnings of words come before what lies inside of them, so that "it" leads to "IT Support" and not to "Kitchen".
 */
export function findByName<T>(records: readonly T[], typed: string, nameOf: (record: T) => string | undefined) {
  const isFound = finderOf(typed)
  const [whole = ''] = spellingsOf(typed.trim())
  const begins = nameFinderOf(typed)
  const found: T[][] = [[], [], [], []]
  for (const record of records) {
    const name = searchable(nameOf(record))
    if (!isFound(name)) continue
    const isInOrder = name.includes(whole)
    const rank = name.split('\n').includes(whole) ? 0 : !isInOrder ? 3 : begins(searchableNames(nameOf(record))) ? 1 : 2
    found[rank]!.push(record)
  }
  return found.flat()
}

/** Each word of "van der Berg" counts, and each half of "Müller-Lüdenscheidt". Few type the sign in "O'Brien". */
export const wordsOfName = (name = '') =>
  searchForm(name)
    .replaceAll("'", '')
    .split(/[\s,.()/-]+/)
    .filter(Boolean)

/**
 * Somebody's names in the form that `nameFinderOf` looks through. Words go on with the next ones: who hears of Hans-Peter may
 * type "Hanspeter".
 */
export const searchableNames = (...names: (string | undefined)[]) =>
  names
    .map(wordsOfName)
    .flatMap((words) => words.flatMap((_, index) => spellingsOf(words.slice(index, index + 3).join(''))))

/** Tells whether each word that was typed begins one of the `searchableNames`, or goes on there: "Karl-Heinz" finds Karlheinz. */
export function nameFinderOf(typed: string) {
  const words = wordsOfName(typed)
  const terms = words.map((_, index) => {
    const last = words.slice(Math.max(index - 2, 0), index + 1)
    return last.flatMap((_word, from) => spellingsOf(last.slice(from).join('')))
  })
  return (names: string[]) =>
    terms.every((spellings) => spellings.some((word) => names.some((name) => name.startsWith(word))))
}
