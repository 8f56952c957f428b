import { boxesIn, free, type Box } from './boxes'
import { textOf, type Edits, type Read } from './pieces'
import { findInTiff } from './tiff'

/** Boxes of a maker's own begin with a long number; this one holds what programs have noted. */
const NOTES = '\xbe\x7a\xcf\xcb'
const NUMBER = 16
const PLACE = 'CMT4'

/** Pictures as a sensor gives them, in boxes. Programs need most of their notes, which are tables as in TIFF files. */
export async function* findInRaw(read: Read, boxes: Box[]): Edits {
  const film = boxes.find(({ type }) => type === 'moov')
  for (const box of [...boxes, ...(film ? await boxesIn(read, film.body, film.to) : [])]) {
    if (box.type !== 'uuid') continue
    if (textOf(await read(box.body, NOTES.length)) === NOTES) yield* free(box)
    else yield* findInOwn(read, box)
  }
}

async function* findInOwn(read: Read, own: Box): Edits {
  for (const box of await boxesIn(read, own.body + NUMBER, own.to)) {
    if (box.type === PLACE) yield* free(box)
    else if (box.type.startsWith('CMT')) {
      const { body, to } = box
      const edits = findInTiff((at, length) => read(body + at, length), to - body, true)
      for await (const edit of edits) yield { ...edit, from: edit.from + body, to: edit.to + body }
    }
  }
}
