import { blank, type Edits, type Read } from './pieces'
import { numberAt, readTable, sizesOf, type Entry, type Layout, type Table } from './tiffTable'

const [FURTHER, CAMERA, PLACE, COLOURS, DNG] = [0x014a, 0x8769, 0x8825, 0x0106, 0xc612]
/** Names, serial numbers, places, times, programs, and texts of any content. */
const PERSONAL = [
  [PLACE, 0x010d, 0x010e, 0x0131, 0x0132, 0x013b, 0x013c, 0x02bc, 0x8298, 0x83bb, 0x8649, 0x9003, 0x9004, 0x9286],
  [0x9c9b, 0x9c9c, 0x9c9d, 0x9c9e, 0x9c9f, 0xa430, 0xa431, 0xa435, 0xa436, 0xa437, 0xa438, 0xc62f, 0xc634],
].flat()
/** Its maker, its name, and what it has noted. */
const OF_CAMERA = [CAMERA, 0x010f, 0x0110]
/** Colours as a camera's sensor gives them: programs can't develop such a picture without knowing the camera. */
const RAW_COLOURS = [32803, 34892]

/** What a picture of this kind notes is taken out of its tables. Nothing moves, since all of it is found by its place. */
export async function* findInTiff(read: Read, size: number, isOfRaw = false): Edits {
  const head = await read(0, 16)
  const isLittle = head.getUint8(0) === 0x49
  const version = head.getUint16(2, isLittle)
  const layout = { isLittle, isLarge: version === 43 }
  const known = new Set<number>()

  /** The tables at these places; for pictures those that follow, too. */
  async function collect(places: number[], arePictures = false): Promise<Table[]> {
    const found: Table[] = []
    for (const place of places) {
      const table = known.has(place) ? undefined : await readTable(read, place, layout, size)
      known.add(place)
      if (!table) continue
      found.push(table)
      if (arePictures) places.push(...(await numbersOf([table], FURTHER)), table.next)
    }
    return found
  }

  const { word } = sizesOf(layout)
  const pictures = await collect([numberAt(head, word, word, layout)], true)
  const colours = await numbersOf(pictures, COLOURS)
  const isDng = pictures.some(({ entries }) => entries.some(({ tag }) => tag === DNG))
  const isRaw = isOfRaw || isDng || ![42, 43].includes(version) || colours.some((one) => RAW_COLOURS.includes(one))
  const notes = await collect(await numbersOf(pictures, CAMERA))
  const places = await collect(await numbersOf(pictures, PLACE))
  const isNote = ({ tag }: Entry) => PERSONAL.includes(tag) || (!isRaw && OF_CAMERA.includes(tag))
  for (const table of [...pictures, ...(isRaw ? notes : [])]) yield* shorten(table, isNote, layout)
  for (const table of [...places, ...(isRaw ? [] : notes)]) yield* shorten(table, () => true, layout)
}

async function numbersOf(tables: Table[], wanted: number) {
  const entries = tables.flatMap((table) => table.entries.filter(({ tag }) => tag === wanted))
  return (await Promise.all(entries.map(({ numbers }) => numbers()))).flat()
}

/** Leaves the table in its place without some entries, and nothing of their values. */
async function* shorten(table: Table, isGone: (entry: Entry) => boolean, layout: Layout): Edits {
  const { from, to, entries, next } = table
  const kept = entries.filter((entry) => !isGone(entry))
  if (kept.length === entries.length) return
  const by = new Uint8Array(to - from)
  const sizes = sizesOf(layout)
  const write = (at: number, number: number, size: number) => {
    for (let index = 0; index < size; index++)
      by[at + (layout.isLittle ? index : size - 1 - index)] = Math.floor(number / 256 ** index) % 256
  }
  write(0, kept.length, sizes.count)
  kept.forEach(({ bytes }, index) => by.set(bytes, sizes.count + index * sizes.entry))
  write(sizes.count + kept.length * sizes.entry, next, sizes.word)
  yield { from, to, by }
  for (const { value } of entries.filter(isGone)) if (value) yield blank(value.from, value.to)
}
