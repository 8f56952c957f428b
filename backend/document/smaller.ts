import { Transformer } from '@napi-rs/image'
import { KeptBytes, readBytes, type Bytes } from '../frame/store/keptBytes'

/** What has been made smaller waits here for the next reader, up to so many bytes. */
const ROOM = 64 * 1024 * 1024

interface Smaller {
  bytes: Promise<Bytes | undefined>
  size: number
}
const kept = new Map<string, Smaller>()
let taken = 0

const numbers = new WeakMap<object, number>()
let lastNumber = 0
function numberOf(content: object) {
  if (!numbers.has(content)) numbers.set(content, ++lastNumber)
  return numbers.get(content)!
}

/** Those that move would stand still. */
function isAnimated(bytes: Bytes) {
  const picture = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const animation = picture.subarray(0, 1000).indexOf('acTL')
  const isWebp = picture.toString('latin1', 8, 16) === 'WEBPVP8X'
  return isWebp ? (picture[20]! & 2) !== 0 : picture[1] === 0x50 && animation > 0
}

const encoders: Record<string, (picture: Transformer) => Promise<Uint8Array>> = {
  'image/jpeg': (picture) => picture.jpeg(82),
  'image/png': (picture) => picture.png(),
  'image/webp': (picture) => picture.webp(82),
}

async function shrink(bytes: Bytes, mimeType: string, width: number): Promise<Bytes | undefined> {
  if (isAnimated(bytes)) return undefined
  const picture = new Transformer(bytes)
  const { orientation = 1, ...stored } = await picture.metadata(true)
  const isTurned = orientation > 4
  if ((isTurned ? stored.height : stored.width) <= width) return undefined
  const smaller = await encoders[mimeType]!(picture.rotate().resize(width))
  return smaller.length < bytes.length ? new Uint8Array(smaller) : undefined
}

/** One after another: a single large photo takes some hundred MB while it is open. */
let last: Promise<unknown> = Promise.resolve()

/** An uploaded picture no wider than it is shown; nothing where the upload itself serves as well. */
export async function smallerOf(content: Bytes | KeptBytes, mimeType: string, width: number) {
  if (!encoders[mimeType]) return undefined
  const key = `${numberOf(content)} ${width}`
  const entry = kept.get(key) ?? { size: 0, bytes: make() }
  kept.delete(key)
  kept.set(key, entry) // as the newest
  const bytes = await entry.bytes
  if (bytes && !entry.size) {
    taken += entry.size = bytes.length
    forgetOldest()
  }
  return bytes

  function make() {
    const made = last.then(() => shrink(readBytes(content), mimeType, width))
    last = made.catch((error: Error) => console.error(`A picture stays as large as it is: ${error.message}`))
    return made.catch(() => undefined)
  }
}

function forgetOldest() {
  for (const [key, { size }] of kept) {
    if (taken <= ROOM) return
    if (size && kept.delete(key)) taken -= size
  }
}
