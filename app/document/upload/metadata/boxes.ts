import { blank, codesOf, textOf, type Edits, type Read } from './pieces'

/** A part of a film, or of a picture of the same family. */
export interface Box {
  type: string
  from: number
  /** Where its content begins. */
  body: number
  to: number
}

const HEAD = 8

/** Ends where nothing follows that is one. */
export async function boxesIn(read: Read, from: number, to: number): Promise<Box[]> {
  const boxes: Box[] = []
  for (let at = from; at + HEAD <= to;) {
    const head = await read(at, 2 * HEAD)
    if (head.byteLength < HEAD) break
    const length = head.getUint32(0)
    const isLong = length === 1 && head.byteLength === 2 * HEAD
    const end = length ? at + (isLong ? Number(head.getBigUint64(HEAD)) : length) : to
    if (end < at + HEAD || end > to) {
      if (boxes.length && end > to) boxes.push({ type: textOf(head, 4, 4), from: at, body: at + HEAD, to }) // cut off
      break
    }
    boxes.push({ type: textOf(head, 4, 4), from: at, body: at + (isLong ? 2 * HEAD : HEAD), to: end })
    at = end
  }
  return boxes
}

/** Turns a box into unused room, since others are found by their place. */
export async function* free({ from, body, to }: Box): Edits {
  yield { from: from + 4, to: from + HEAD, by: codesOf('free') }
  yield blank(body, to)
}
