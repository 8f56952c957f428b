import { crc32, deflateSync } from 'node:zlib'
import type { Bytes } from '../frame/store/keptBytes'

export type Colour = readonly [red: number, green: number, blue: number]

/** A colour as it is written in style sheets. */
export const rgb = (hex: string) => [1, 3, 5].map((at) => parseInt(hex.slice(at, at + 2), 16)) as unknown as Colour

function chunk(type: string, data: Uint8Array) {
  const bytes = Buffer.alloc(data.length + 12)
  bytes.writeUInt32BE(data.length, 0)
  bytes.write(type, 4, 'latin1')
  bytes.set(data, 8)
  bytes.writeUInt32BE(crc32(bytes.subarray(4, -4)), data.length + 8)
  return bytes
}

/** A PNG picture of the colours that `colourAt` gives for each point. */
export function drawPng(width: number, height: number, colourAt: (x: number, y: number) => Colour): Bytes {
  const rowLength = 1 + 3 * width
  const rows = Buffer.alloc(rowLength * height)
  let above = new Uint8Array(3 * width)
  for (let y = 0; y < height; y++) {
    const row = new Uint8Array(3 * width)
    for (let x = 0, at = 0; x < width; x++) {
      const [red, green, blue] = colourAt(x, y)
      row[at++] = red
      row[at++] = green
      row[at++] = blue
    }
    rows[y * rowLength] = 2 // each row stands as its difference from the one above, which packs well
    for (let at = 0; at < row.length; at++) rows[y * rowLength + 1 + at] = row[at]! - above[at]!
    above = row
  }
  const head = Buffer.alloc(13)
  head.writeUInt32BE(width, 0)
  head.writeUInt32BE(height, 4)
  head.set([8, 2, 0, 0, 0], 8) // 8 bits each for red, green and blue
  const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])
  const parts = [signature, chunk('IHDR', head), chunk('IDAT', deflateSync(rows)), chunk('IEND', new Uint8Array())]
  return new Uint8Array(Buffer.concat(parts))
}

export const mix = (from: Colour, to: Colour, share: number): Colour => {
  const part = Math.min(1, Math.max(0, share))
  return [0, 1, 2].map((at) => Math.round(from[at]! + (to[at]! - from[at]!) * part)) as unknown as Colour
}
