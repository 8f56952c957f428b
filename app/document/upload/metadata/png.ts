/*
 * Yields the edits that take notes out of a PNG, and tells whether it is animated. Both exported
 * functions walk the chunks through `chunksOf`, which starts behind the 8-byte signature. An
 * `eXIf` chunk of a turned picture is replaced by one with the orientation alone, so that it is
 * still shown the right way up.
 */
import { onlyOrientation, orientationIn } from './exif'
import { codesOf, textOf, type Edits, type Read } from './pieces'

/** What is needed has a capital letter in front; these say how it is shown. All others are notes. */
const KEPT = /^([A-Z]|tRNS|gAMA|cHRM|sRGB|iCCP|cICP|mDCV|cLLI|sBIT|bKGD|pHYs|acTL|fcTL|fdAT)/

interface Chunk {
  type: string
  from: number
  to: number
}

async function* chunksOf(read: Read, size: number): AsyncGenerator<Chunk> {
  for (let from = 8; from < size;) {
    const head = await read(from, 8)
    // Length, type and checksum take 12 bytes beside the content: 26 bytes of content make a chunk
    // of 38.
    const to = head.byteLength < 8 ? size : Math.min(size, from + 12 + head.getUint32(0))
    yield { type: textOf(head, 4), from, to }
    from = to
  }
}

export async function* findInPng(read: Read, size: number): Edits {
  for await (const { type, from, to } of chunksOf(read, size)) {
    if (type === 'IEND') return yield { from: to, to: size }
    if (KEPT.test(type)) continue
    const exif = type === 'eXIf' && onlyOrientation(orientationIn(await read(from + 8, to - from - 12)))
    yield { from, to, by: exif ? chunk(type, exif) : undefined }
  }
}

export async function isMovingPng(read: Read, size: number) {
  // `acTL` has to stand before the first `IDAT`, so whichever comes first settles it.
  for await (const { type } of chunksOf(read, size)) if (type === 'acTL' || type === 'IDAT') return type === 'acTL'
  return false
}

function chunk(type: string, content: number[]) {
  const checked = [...codesOf(type), ...content]
  const bytes = new DataView(new ArrayBuffer(checked.length + 8))
  bytes.setUint32(0, content.length)
  checked.forEach((byte, index) => bytes.setUint8(4 + index, byte))
  // Covers type and content, but not the length in front.
  bytes.setUint32(checked.length + 4, checksum(checked))
  return new Uint8Array(bytes.buffer)
}

function checksum(bytes: number[]) {
  let sum = 0xffffffff
  for (const byte of bytes) {
    sum ^= byte
    for (let bit = 0; bit < 8; bit++) sum = (sum >>> 1) ^ (sum & 1 ? 0xedb88320 : 0)
  }
  return ~sum >>> 0
}
