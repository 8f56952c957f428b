import { boxesIn, free, type Box } from './boxes'
import { findInHeif } from './heif'
import { blank, textOf, type Edit, type Read } from './pieces'

/** What a picture or film consists of. All else at the top of a file is said about it, or is a further one. */
const PARTS = /^(ftyp|styp|mdat|moof|mfra|sidx|ssix|wide|pnot|PICT|jP {2}|jp2[hc]|JXL |jxl[clpi]|jbrd)$/
const PARTS_OF_FILM = /^(mvhd|trak|mvex|iods|cmov|rmra|pssh|ctab)$/
const MUSIC = /^M4[ABP] /

/** What can't be anything else but a film of the first makers, which begins without a name. */
const isNamed = ({ type }: Box) => /^(ftyp|jP {2}|JXL )$/.test(type)

/** What is noted in films, and in pictures of the same family: HEIC, AVIF, JPEG XL and 2000. Titles of music stay. */
export async function findInBoxes(read: Read, size: number): Promise<Edit[]> {
  const boxes = await boxesIn(read, 0, size)
  const first = boxes[0]
  if (!first || !(isNamed(first) || boxes.some(({ type }) => type === 'moov'))) return []
  if (MUSIC.test(textOf(await read(first.body, 4)))) return []
  const edits: Edit[] = []
  for (const box of boxes) {
    if (box.type === 'moov') edits.push(...(await findInFilm(read, box)))
    else if (box.type === 'meta') edits.push(...(await findInHeif(read, box)))
    else if (!PARTS.test(box.type)) edits.push(...free(box))
  }
  return edits
}

async function findInFilm(read: Read, film: Box): Promise<Edit[]> {
  const edits: Edit[] = []
  for (const box of await boxesIn(read, film.body, film.to)) {
    if (!PARTS_OF_FILM.test(box.type)) edits.push(...free(box))
    if (box.type === 'mvhd') edits.push(await withoutTimes(read, box))
    if (box.type === 'trak') edits.push(...(await findInTrack(read, box)))
  }
  return edits
}

async function findInTrack(read: Read, track: Box): Promise<Edit[]> {
  const edits: Edit[] = []
  for (const box of await boxesIn(read, track.body, track.to)) {
    if (box.type === 'udta' || box.type === 'meta') edits.push(...free(box))
    if (box.type === 'tkhd') edits.push(await withoutTimes(read, box))
    if (box.type !== 'mdia') continue
    for (const part of await boxesIn(read, box.body, box.to))
      if (part.type === 'mdhd') edits.push(await withoutTimes(read, part))
  }
  return edits
}

/** When it was taken and changed: both stand in front. */
async function withoutTimes(read: Read, { body }: Box) {
  const isLong = (await read(body, 1)).getUint8(0) === 1
  return blank(body + 4, body + (isLong ? 20 : 12))
}
