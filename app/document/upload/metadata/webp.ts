/*
 * Yields edits that cut notes out of a WebP and make its header agree with what is left. The loop
 * adds up the removed bytes in `gone` and keeps the first orientation it finds, which goes into a
 * small `EXIF` chunk at the end. The header edits come last although they lie in front, so the
 * edits have to be sorted before use.
 */
import { onlyOrientation, orientationIn } from './exif'
import { codesOf, textOf, type Edits, type Read } from './pieces'

const KEPT = /^(VP8[ LX]|ALPH|ANIM|ANMF|ICCP)$/
/** In the first byte that says what else the file holds. */
const [MOVES, HAS_XMP, HAS_EXIF] = [0x02, 0x04, 0x08]
const HEADER = 12
const FLAGS = HEADER + 8

export async function isMovingWebp(read: Read) {
  const start = await read(HEADER, 9)
  return start.byteLength === 9 && textOf(start, 0, 4) === 'VP8X' && Boolean(start.getUint8(8) & MOVES)
}

export async function* findInWebp(read: Read, size: number): Edits {
  const end = Math.min(size, 8 + (await read(4, 4)).getUint32(0, true))
  let exif: number[] | undefined
  let gone = 0
  for (let from = HEADER; from + 8 < end;) {
    const head = await read(from, 8)
    const length = head.getUint32(4, true)
    // A chunk of odd length is followed by a filling byte: 5 bytes of content take 14.
    const to = Math.min(end, from + 8 + length + (length % 2))
    const type = textOf(head, 0, 4)
    if (type === 'EXIF') exif ??= onlyOrientation(orientationIn(await read(from + 8, to - from - 8)))
    if (!KEPT.test(type)) {
      gone += to - from
      yield { from, to }
    }
    from = to
  }
  const notes = exif && Uint8Array.from([...codesOf('EXIF'), exif.length, 0, 0, 0, ...exif])
  yield { from: end, to: size, by: notes }
  const length = new DataView(new ArrayBuffer(4))
  // The size doesn't count the first 8 bytes: an end at 1000, 100 bytes gone and 34 of new notes
  // give 926.
  length.setUint32(0, end - gone + (notes?.length ?? 0) - 8, true)
  yield { from: 4, to: 8, by: new Uint8Array(length.buffer) }
  const start = await read(HEADER, 9)
  if (textOf(start, 0, 4) !== 'VP8X') return
  const flags = (start.getUint8(8) & ~(HAS_XMP | HAS_EXIF)) | (notes ? HAS_EXIF : 0)
  yield { from: FLAGS, to: FLAGS + 1, by: Uint8Array.of(flags) }
}
