import { findInBoxes } from './film'
import { findInGif } from './gif'
import { findInJpeg } from './jpeg'
import { findInMatroska } from './matroska'
import { edited, readerOf, textOf, type Edit, type Edits, type Read } from './pieces'
import { findInPng, isMovingPng } from './png'
import { findInTiff } from './tiff'
import { findInWebp, isMovingWebp } from './webp'

interface Kind {
  /** How its files begin, whatever their names say. */
  start: RegExp
  find(read: Read, size: number): Edits
  moves?(read: Read, size: number): Promise<boolean>
}

const always = async () => true
const KINDS: Kind[] = [
  { start: /^\xff\xd8\xff/, find: findInJpeg },
  { start: /^\x89PNG\r\n/, find: findInPng, moves: isMovingPng },
  { start: /^RIFF.{4}WEBP/s, find: findInWebp, moves: isMovingWebp },
  { start: /^GIF8/, find: findInGif, moves: always },
  { start: /^(II[*+U]\0|MM\0[*+]|IIR[OS]|MMOR)/, find: findInTiff },
  { start: /^.E\xdf\xa3/s, find: findInMatroska },
  { start: /^.{4}ftypavis/s, find: findInBoxes, moves: always },
  { start: /^.{4}(ftyp|jP {2}|JXL |moov|mdat|wide|free|skip|pnot)/s, find: findInBoxes },
]

async function look(file: Blob) {
  const read = readerOf(file)
  const start = textOf(await read(0, 16))
  return { read, kind: KINDS.find((kind) => kind.start.test(start)) }
}

/**
 * A picture or film without what its camera and programs have noted: place, time, people, device. It looks as before, and
 * any other file is left as it is.
 */
export async function withoutMetadata(file: Blob): Promise<Blob> {
  const { read, kind } = await look(file)
  if (!kind) return file
  const edits: Edit[] = []
  try {
    for await (const edit of kind.find(read, file.size)) edits.push(edit)
  } catch (error) {
    if (!(error instanceof RangeError)) throw error // else the file breaks off, and nobody reads on there
  }
  return edited(file, edits)
}

/** Whether the picture would stand still if it were drawn anew. */
export async function isMoving(file: Blob): Promise<boolean> {
  const { read, kind } = await look(file)
  return Boolean(await kind?.moves?.(read, file.size))
}
