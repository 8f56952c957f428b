import { boxesIn, free, type Box } from './boxes'
import { findInHeif } from './heif'
import { findInRaw } from './rawBoxes'
import { blank, textOf, type Edit, type Edits, type Read } from './pieces'
import { samplesOf } from './samples'

/** What a picture or film consists of. All else at the top of a file is said about it, or is a further one. */
const PARTS = /^(ftyp|styp|mdat|moof|mfra|sidx|ssix|wide|pnot|PICT|jP {2}|jp2[hc]|JXL |jxl[clpi]|jbrd)$/
const PARTS_OF_FILM = /^(mvhd|trak|mvex|iods|cmov|rmra|pssh|ctab)$/
/** What people see, hear and read. On other tracks cameras note where they were in each moment. */
const SHOWN = /^(vide|auxv|pict|soun|text|sbtl|subt|clcp|tmcd|hint)$/
const [MUSIC, RAW] = [/^M4[ABP] /, 'crx ']

/** Old films begin without a name. */
const isNamed = ({ type }: Box) => /^(ftyp|jP {2}|JXL )$/.test(type)

/** What is noted in films, and in pictures of the same family: HEIC, AVIF, JPEG XL and 2000. Titles of music stay. */
export async function* findInBoxes(read: Read, size: number): Edits {
  const boxes = await boxesIn(read, 0, size)
  const first = boxes[0]
  if (!first || !(isNamed(first) || boxes.some(({ type }) => type === 'moov'))) return
  const brand = textOf(await read(first.body, 4))
  if (brand === RAW) return yield* findInRaw(read, boxes)
  if (MUSIC.test(brand)) return
  for (const box of boxes) {
    if (box.type === 'moov') yield* findInFilm(read, box)
    else if (box.type === 'meta') yield* findInHeif(read, box)
    else if (!PARTS.test(box.type)) yield* free(box)
  }
}

async function* findInFilm(read: Read, film: Box): Edits {
  for (const box of await boxesIn(read, film.body, film.to)) {
    if (!PARTS_OF_FILM.test(box.type)) yield* free(box)
    if (box.type === 'mvhd') yield await timesIn(read, box)
    if (box.type === 'trak') yield* findInTrack(read, box)
  }
}

async function* findInTrack(read: Read, track: Box): Edits {
  const parts = await boxesIn(read, track.body, track.to)
  const media = parts.find(({ type }) => type === 'mdia')
  const details = media ? await boxesIn(read, media.body, media.to) : []
  const handler = details.find(({ type }) => type === 'hdlr')
  if (handler && !SHOWN.test(textOf(await read(handler.body + 8, 4)))) {
    yield* samplesOf(read, details)
    return yield* free(track)
  }
  for (const box of [...parts, ...details]) {
    if (box.type === 'udta' || box.type === 'meta') yield* free(box)
    if (box.type === 'tkhd' || box.type === 'mdhd') yield await timesIn(read, box)
  }
}

/** When it was taken and changed: both stand in front. */
async function timesIn(read: Read, { body }: Box): Promise<Edit> {
  const isLong = (await read(body, 1)).getUint8(0) === 1
  return blank(body + 4, body + (isLong ? 20 : 12))
}
