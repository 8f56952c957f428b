import type { Bytes } from '../frame/store/keptBytes'

export interface ImageFormat {
  mimeType: string
  width: number
  height: number
}

/** Of all that can stand before the size, some hundred parts at most are in real pictures. */
const MOST_PARTS = 100_000

/**
 * What a picture's own first bytes say it is. Only formats that every browser shows and that can't carry scripts:
 * whatever else is named "image" isn't taken.
 */
export function imageFormatOf(bytes: Bytes): ImageFormat | undefined {
  if (bytes.length < 30) return undefined
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const text = (from: number, to: number) => String.fromCharCode(...bytes.subarray(from, to))
  if (text(1, 4) === 'PNG') return { mimeType: 'image/png', width: view.getUint32(16), height: view.getUint32(20) }
  if (text(0, 4) === 'GIF8') return gif(view)
  if (text(0, 4) === 'RIFF' && text(8, 12) === 'WEBP') return webp(view, text(12, 16))
  if (view.getUint16(0) === 0xffd8) return jpeg(view)
  return undefined
}

/** The size stands at the beginning, but browsers make room for a first picture that is larger. */
function gif(view: DataView): ImageFormat | undefined {
  const sizeAt = (at: number) => [view.getUint16(at, true), view.getUint16(at + 2, true)] as const
  const flags = view.getUint8(10)
  let at = 13 + (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0)
  /** What comes before the picture consists of blocks that begin with their length; an empty one ends it. */
  const lengthAt = (place: number) => (place < view.byteLength ? view.getUint8(place) : 0)
  let parts = 0
  for (; lengthAt(at) === 0x21; at++) {
    at += 2
    for (; lengthAt(at) && parts < MOST_PARTS; parts++) at += lengthAt(at) + 1
    if (++parts > MOST_PARTS) return undefined
  }
  const [width, height] = sizeAt(6)
  const hasPicture = lengthAt(at) === 0x2c && at + 9 <= view.byteLength
  const [left, top, ownWidth, ownHeight] = hasPicture ? [...sizeAt(at + 1), ...sizeAt(at + 5)] : [0, 0, 0, 0]
  return { mimeType: 'image/gif', width: Math.max(width, left + ownWidth), height: Math.max(height, top + ownHeight) }
}

function webp(view: DataView, kind: string): ImageFormat | undefined {
  const mimeType = 'image/webp'
  const size = (at: number) => view.getUint16(at, true) & 0x3fff
  if (kind === 'VP8 ') return { mimeType, width: size(26), height: size(28) }
  if (kind === 'VP8L') {
    const bits = view.getUint32(21, true)
    return { mimeType, width: (bits & 0x3fff) + 1, height: ((bits >> 14) & 0x3fff) + 1 }
  }
  if (kind !== 'VP8X') return undefined
  const side = (at: number) => (view.getUint32(at, true) & 0xffffff) + 1
  return { mimeType, width: side(24), height: (view.getUint32(26, true) >>> 8) + 1 }
}

/** The size stands in the first "start of frame" segment. */
function jpeg(view: DataView): ImageFormat | undefined {
  let at = 2
  for (let parts = 0; parts < MOST_PARTS && at + 9 < view.byteLength && view.getUint8(at) === 0xff; parts++) {
    const marker = view.getUint8(at + 1)
    if (marker === 0xff) {
      at++ // such bytes may stand before each segment
      continue
    }
    const isStartOfFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)
    if (isStartOfFrame) return { mimeType: 'image/jpeg', width: view.getUint16(at + 7), height: view.getUint16(at + 5) }
    at += 2 + view.getUint16(at + 2)
  }
  return undefined
}
