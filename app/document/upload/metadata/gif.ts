import { textOf, type Edits, type Read } from './pieces'

const [EXTENSION, PICTURE, END] = [0x21, 0x2c, 0x3b]
const [COMMENT, APPLICATION] = [0xfe, 0xff]
/** How often it moves, and its colours. */
const KEPT = /^(NETSCAPE|ANIMEXTS|ICCRGBG1)/

/** A table of colours, whose size stands with what says that there is one. */
const tableSize = (flags: number) => (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0)

/** Data lie in pieces of up to 255 bytes, an empty one at the end. */
async function endOfData(read: Read, at: number) {
  for (let from = at; ;) {
    const length = await read(from, 1)
    if (!length.byteLength) return from
    from += 1 + length.getUint8(0)
    if (!length.getUint8(0)) return from
  }
}

export async function* findInGif(read: Read, size: number): Edits {
  for (let from = 13 + tableSize((await read(10, 1)).getUint8(0)); from < size;) {
    const head = await read(from, 14)
    const kind = head.getUint8(0)
    if (kind === END) return yield { from: from + 1, to: size }
    if (kind !== EXTENSION && kind !== PICTURE) {
      from++ // some writers fill up
      continue
    }
    const label = kind === EXTENSION && head.getUint8(1)
    const to = await endOfData(read, kind === PICTURE ? from + 11 + tableSize(head.getUint8(9)) : from + 2)
    if (label === COMMENT || (label === APPLICATION && !KEPT.test(textOf(head, 3)))) yield { from, to }
    from = to
  }
}
