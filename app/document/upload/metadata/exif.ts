import { textOf } from './pieces'

const ORIENTATION = 0x0112
const PREFIX = 'Exif\0\0'

/** How a picture has to be turned, from 1 (not at all) to 8, by what its camera has noted. */
export function orientationIn(noted: DataView): number {
  const start = textOf(noted, 0, PREFIX.length) === PREFIX ? PREFIX.length : 0
  const isLittle = textOf(noted, start, 2) === 'II'
  try {
    const directory = start + noted.getUint32(start + 4, isLittle)
    const count = noted.getUint16(directory, isLittle)
    for (let entry = directory + 2; entry < directory + 2 + count * 12; entry += 12)
      if (noted.getUint16(entry, isLittle) === ORIENTATION) return noted.getUint16(entry + 8, isLittle)
  } catch {
    // It ends too early: nobody else finds more there.
  }
  return 1
}

/** The notes of a camera that say nothing else. Nothing for a picture that stands upright. */
export const onlyOrientation = (orientation: number): number[] | undefined =>
  orientation > 1 && orientation <= 8
    ? [77, 77, 0, 42, 0, 0, 0, 8, 0, 1, 1, 0x12, 0, 3, 0, 0, 0, 1, 0, orientation, 0, 0, 0, 0, 0, 0]
    : undefined
