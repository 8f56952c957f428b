import { OPTIONAL, spellingsOf, termsOf } from '@/ui/utilities/findText'
import { textInOneLine } from '@/ui/utilities/htmlText'
import { searchForm } from '@/ui/utilities/normalForm'
import { withFewMarks } from '@/ui/utilities/withFewMarks'

const LONGEST = 240
/** So much of a long text stands before a found word. */
const BEFORE = 60
/** Words that stand far apart share the room between them, as long as there is some for each. */
const MOST_PIECES = 3

/** A piece of text that was searched, or one between those. */
export interface Part {
  text: string
  isFound: boolean
}
interface Span {
  start: number
  end: number
}

/** Where each searched word stands. Those that aren't there are left out: other back ends find by more than letters. */
function findWords(letters: readonly string[], wanted: string): Span[][] {
  const terms = termsOf(wanted).map((spellings) => ({ spellings, places: [] as Span[] }))
  const known = new Map<string, string[]>()
  const around = (index: number) => searchForm(letters.slice(Math.max(index - 1, 0), index + 2).join(''))
  for (const spelling of [0, 1]) {
    let form = ''
    const origins: number[] = []
    for (const [index, letter] of letters.entries()) {
      const spellings = known.get(letter) ?? spellingsOf(letter)
      known.set(letter, spellings)
      if (' -'.includes(spellings[0]!) && around(index).search(OPTIONAL) > 0) continue
      for (const sign of spellings[spelling] ?? spellings[0]!) {
        form += sign
        for (let unit = 0; unit < sign.length; unit++) origins.push(index)
      }
    }
    for (const { spellings, places } of terms)
      for (const word of spellings)
        for (let at = form.indexOf(word); at >= 0; at = form.indexOf(word, at + word.length))
          places.push({ start: origins[at]!, end: origins[at + word.length - 1]! + 1 })
  }
  return terms.flatMap(({ places }) => (places.length ? [places] : []))
}

/** One place of each word, as near to each other as the rarest word allows. */
function nearestPlaces(words: Span[][]) {
  const rarest = words.toSorted((a, b) => a.length - b.length)[0]?.[0]
  const distance = ({ start }: Span) => Math.abs(start - rarest!.start)
  return words
    .map((places) => places.reduce((best, place) => (distance(place) < distance(best) ? place : best)))
    .sort((a, b) => a.start - b.start)
}

/** The pieces of a long text that are shown. */
function piecesAround(places: Span[], letters: readonly string[]) {
  const [first = { start: 0, end: 0 }] = places
  const areTogether = (places.at(-1) ?? first).end - first.start <= LONGEST - BEFORE
  const shown = areTogether ? [first] : places.slice(0, MOST_PIECES)
  const [room, before] = [LONGEST / shown.length, BEFORE / shown.length]
  const pieces: Span[] = []
  for (const { start: place } of shown) {
    const last = pieces.at(-1)
    const blank = letters.indexOf(' ', place - before)
    const start = place <= room - before ? 0 : blank < place && blank > 0 ? blank + 1 : place
    if (last && start <= last.end) last.end = place + room - before
    else pieces.push({ start, end: start + room })
  }
  return pieces.map(({ start, end }) => ({ start, end: Math.min(Math.round(end), letters.length) }))
}

/** The parts of a text in which the searched words stand, as plain text. */
export function excerpt(html: string, wanted: string): Part[] {
  const letters = [...withFewMarks(textInOneLine(html)).normalize()]
  const words = findWords(letters, wanted)
  const found = new Set(
    words.flat().flatMap(({ start, end }) => Array.from({ length: end - start }, (_, n) => start + n)),
  )
  const pieces =
    letters.length > LONGEST ? piecesAround(nearestPlaces(words), letters) : [{ start: 0, end: letters.length }]

  const parts: Part[] = []
  const add = (text: string, isFound = false) => {
    const last = parts.at(-1)
    if (last?.isFound === isFound) last.text += text
    else parts.push({ text, isFound })
  }
  for (const { start, end } of pieces) {
    if (start) add(parts.length ? ' ' : '… ')
    for (let index = start; index < end; index++) add(letters[index]!, found.has(index))
    if (end < letters.length) add('…')
  }
  return parts
}
