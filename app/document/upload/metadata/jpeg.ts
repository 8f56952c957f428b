import { onlyOrientation, orientationIn } from './exif'
import { bytesOf, codesOf, textOf, type Edit, type Read } from './pieces'

const [END, SCAN, COMMENT] = [0xd9, 0xda, 0xfe]
const STEP = 64 * 1024

/** These say how the colours are meant. All others of their kind are notes about the picture. */
const KEPT = /^(JFIF|ICC_PROFILE|Adobe)/
const isNote = (marker: number) => (marker & 0xf0) === 0xe0 || marker === COMMENT
/** Parts of the picture itself, and marks that stand alone. */
const isBare = (marker: number) => marker < 0xc0 || (marker >= 0xd0 && marker <= 0xd8)

/** Where the next part begins: behind picture data, or behind bytes that nobody reads. */
async function findMarker(read: Read, at: number) {
  for (let from = at; ;) {
    const bytes = bytesOf(await read(from, STEP))
    for (
      let found = bytes.indexOf(0xff);
      found >= 0 && found + 1 < bytes.length;
      found = bytes.indexOf(0xff, found + 1)
    )
      if (bytes[found + 1] !== 0xff && !isBare(bytes[found + 1]!))
        return { from: from + found, marker: bytes[found + 1]! }
    if (bytes.length < STEP) return undefined
    from += STEP - 1
  }
}

/** The segments that tell of the picture, and what follows it: previews, films and further notes. */
export async function findInJpeg(read: Read, size: number): Promise<Edit[]> {
  const edits: Edit[] = []
  let isScan = false
  for (let at = 2; ;) {
    const found = await findMarker(read, at)
    const from = found?.from ?? size
    if (!isScan && from > at) edits.push({ from: at, to: from })
    if (!found) return edits
    if (found.marker === END) return [...edits, { from: from + 2, to: size }]
    const head = await read(from + 2, 16)
    const to = Math.min(size, from + 2 + (head.byteLength < 2 ? 0 : head.getUint16(0)))
    if (isNote(found.marker) && !KEPT.test(textOf(head, 2)))
      edits.push({ from, to, by: await remainder(read, from, to) })
    isScan ||= found.marker === SCAN
    at = Math.max(to, from + 2)
  }
}

async function remainder(read: Read, from: number, to: number) {
  const segment = await read(from + 4, to - from - 4)
  const exif = textOf(segment, 0, 4) === 'Exif' ? onlyOrientation(orientationIn(segment)) : undefined
  return exif && Uint8Array.from([0xff, 0xe1, 0, exif.length + 8, ...codesOf('Exif\0\0'), ...exif])
}
