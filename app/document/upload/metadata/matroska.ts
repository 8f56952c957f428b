import { blank, bytesOf, type Edits, type Read } from './pieces'

/** The parts of the file, by the numbers with which they begin. */
const [SEGMENT, FACTS, TAGS] = [0x18538067, 0x1549a966, 0x1254c367]
/** Among the facts: title, time, and a checksum of them. */
const NOTES = [0x7ba9, 0x4461, 0xbf]
const UNUSED = 0xec

interface Element {
  id: number
  from: number
  body: number
  to: number
}

/** How many bytes a number takes is told by the zeros in front. */
const lengthOf = (first: number) => Math.clz32(first) - 23

async function elementAt(read: Read, from: number, end: number): Promise<Element | undefined> {
  const head = bytesOf(await read(from, 12))
  const idLength = lengthOf(head[0] ?? 0)
  const sizeLength = lengthOf(head[idLength] ?? 0)
  const body = from + idLength + sizeLength
  if (body > end || idLength > 4 || sizeLength > 8) return undefined
  const numberOf = (bytes: Uint8Array, first = bytes[0]!) =>
    bytes.subarray(1).reduce((number, byte) => number * 256 + byte, first)
  const sizeBytes = head.subarray(idLength, idLength + sizeLength)
  const size = numberOf(sizeBytes, sizeBytes[0]! - 2 ** (8 - sizeLength))
  // A film that was recorded in a browser doesn't know how long it will be.
  const isOpen = size === 2 ** (7 * sizeLength) - 1
  return { id: numberOf(head.subarray(0, idLength)), from, body, to: isOpen ? end : Math.min(end, body + size) }
}

async function* elementsIn(read: Read, from: number, end: number) {
  for (let at = from; at < end;) {
    const element = await elementAt(read, at, end)
    if (!element) return
    yield element
    at = element.to
  }
}

/** Turns an element into unused room, since others are found by their place. */
async function* free({ from, to }: Element): Edits {
  const isShort = to - from < 9
  const size = new DataView(new ArrayBuffer(isShort ? 1 : 8))
  if (isShort) size.setUint8(0, 0x80 + to - from - 2)
  else size.setBigUint64(0, 2n ** 56n + BigInt(to - from - 9))
  yield { from, to: from + 1 + size.byteLength, by: Uint8Array.of(UNUSED, ...bytesOf(size)) }
  yield blank(from + 1 + size.byteLength, to)
}

/** What programs note in films of the kinds WebM and MKV, which take over what a phone has noted. */
export async function* findInMatroska(read: Read, size: number): Edits {
  for await (const segment of elementsIn(read, 0, size)) {
    if (segment.id !== SEGMENT) continue
    for await (const part of elementsIn(read, segment.body, segment.to)) {
      if (part.id === TAGS) yield* free(part)
      if (part.id !== FACTS) continue
      for await (const fact of elementsIn(read, part.body, part.to)) if (NOTES.includes(fact.id)) yield* free(fact)
    }
  }
}
