import { boxesIn, type Box } from './boxes'
import { blank, codesOf, textOf, type Edits, type Read } from './pieces'

/** What camera and programs have noted, each in a form that says nothing, for programs that look for it. */
const NOTES: Record<string, Uint8Array<ArrayBuffer>> = {
  Exif: Uint8Array.of(0, 0, 0, 0, 77, 77, 0, 42, 0, 0, 0, 8, 0, 0, 0, 0, 0, 0),
  mime: codesOf('<x:xmpmeta xmlns:x="adobe:ns:meta/"/>'),
  'uri ': new Uint8Array(),
}

/** Reads numbers of several sizes, one behind the other. */
function numbersIn(view: DataView, start: number) {
  let at = start
  return (size: number) => {
    let number = 0
    for (const end = at + size; at < end; at++) number = number * 256 + view.getUint8(at)
    return number
  }
}

/** The notes in a picture as iPhones take them, and of its kind. They lie among the picture's data. */
export async function* findInHeif(read: Read, meta: Box): Edits {
  const boxes = await boxesIn(read, meta.body + 4, meta.to)
  const [names, places, inner] = ['iinf', 'iloc', 'idat'].map((type) => boxes.find((box) => box.type === type))
  if (!names || !places) return
  const notes = await notesIn(read, names)
  const view = await read(places.body, places.to - places.body)
  const next = numbersIn(view, 4)
  const version = view.getUint8(0)
  const [sizes, more] = [next(1), next(1)]
  for (let left = next(version < 2 ? 2 : 4); left > 0; left--) {
    const note = notes.get(next(version < 2 ? 2 : 4))
    const isInner = version > 0 && (next(2) & 15) === 1
    next(2)
    const base = next(more >> 4) + (isInner ? (inner?.body ?? 0) : 0)
    for (let extents = next(2), index = 0; index < extents; index++) {
      if (version > 0) next(more & 15)
      const from = base + next(sizes >> 4)
      const length = next(sizes & 15)
      if (!note) continue
      const start = index || note.length > length ? 0 : note.length
      if (start) yield { from, to: from + start, by: note }
      yield blank(from + start, from + length)
    }
  }
}

/** By their numbers. */
async function notesIn(read: Read, names: Box) {
  const view = await read(names.body, names.to - names.body)
  const start = names.body + (view.getUint8(0) ? 8 : 6)
  const notes = new Map<number, Uint8Array<ArrayBuffer>>()
  for (const { body } of await boxesIn(read, start, names.to)) {
    const entry = await read(body, 14)
    const isLong = entry.getUint8(0) > 2
    const note = NOTES[textOf(entry, isLong ? 10 : 8, 4)]
    if (note) notes.set(isLong ? entry.getUint32(4) : entry.getUint16(4), note)
  }
  return notes
}
