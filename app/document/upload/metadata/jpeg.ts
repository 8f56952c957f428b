import { onlyOrientation, orientationIn } from './exif'
import { bytesOf, codesOf, textOf, type Edits, type Read } from './pieces'

const [END, SCAN, COMMENT] = [0xd9, 0xda, 0xfe]
const STEP = 64 * 1024

/** These say how the colours are meant. All others of their kind are notes about the picture. */
const KEPT = /^(JFIF|ICC_PROFILE|Adobe)/
const isNote = (marker: number) => (marker & 0xf0) === 0xe0 || marker === COMMENT
/** Parts of the picture itself, and marks that stand alone. */
const isBare = (marker: number) => marker < 0xc0 || (marker >= 0xd0 && marker <= 0xd8)

/** Where the next part begins: behind picture data, or behind bytes that nobody reads. */
async function findMarker(read: Read, at: number) {
  for (let from = at; ; from += STEP - 1) {
    const bytes = bytesOf(await read(from, STEP))
    for (let found = bytes.indexOf(0xff); found >= 0; found = bytes.indexOf(0xff, found + 1)) {
      const marker = bytes[found + 1]
      if (marker && marker !== 0xff && !isBare(marker)) return { from: from + found, marker }
    }
    if (bytes.length < STEP) return undefined
  }
}

/** The segments that tell of the picture, and what follows it: previews, films and further notes. */
export async function* findInJpeg(read: Read, size: number): Edits {
  let isScan = false
  for (let at = 2; ;) {
    const found = await findMarker(read, at)
    const from = found?.from ?? size
    if (!isScan && from > at) yield { from: at, to: from }
    if (!found) return
    if (found.marker === END) return yield { from: from + 2, to: size }
    const to = from + 2 + Math.max(2, (await read(from + 2, 2)).getUint16(0))
    const content = await read(from + 4, to - from - 4)
    if (isNote(found.marker) && !KEPT.test(textOf(content, 0, 11))) yield { from, to, by: remainderOf(content) }
    isScan ||= found.marker === SCAN
    at = to
  }
}

function remainderOf(content: DataView) {
  const exif = textOf(content, 0, 4) === 'Exif' && onlyOrientation(orientationIn(content))
  return exif ? Uint8Array.from([0xff, 0xe1, 0, exif.length + 8, ...codesOf('Exif\0\0'), ...exif]) : undefined
}
