import { blank, bytesOf, type Edits, type Read } from './pieces'

/** Sizes of the types of values, in bytes. */
const SIZES = [0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 4, 0, 0, 8, 8, 8]

const [FURTHER, CAMERA, PLACE, COLOURS, DNG] = [0x014a, 0x8769, 0x8825, 0x0106, 0xc612]
/** Names, serial numbers, places, and texts of any content. */
const PERSONAL = [
  [PLACE, 0x013b, 0x02bc, 0x8298, 0x83bb, 0x8649, 0x9286, 0x935c, 0x9c9b, 0x9c9c, 0x9c9d, 0x9c9e, 0x9c9f],
  [0xa430, 0xa431, 0xa435, 0xa436, 0xa437, 0xa438, 0xc62f, 0xc634],
].flat()
/** The camera and its clock, a description, the program and its computer. */
const TECHNICAL = [CAMERA, 0x010d, 0x010e, 0x010f, 0x0110, 0x0131, 0x0132, 0x013c, 0x9003, 0x9004]
/** Colours as a camera's sensor gives them: programs can't develop such a picture without knowing the camera. */
const RAW_COLOURS = [32803, 34892]

interface Entry {
  tag: number
  bytes: Uint8Array
  /** Where its value lies, if that isn't in the entry itself. */
  value?: { from: number; to: number }
  /** The value, or the first of several. */
  number: number
  numbers(): Promise<number[]>
}
interface Directory {
  from: number
  to: number
  entries: Entry[]
  next: number
}

/** How the file writes its numbers. The newer kind, for large files, has longer ones. */
interface Layout {
  isLittle: boolean
  isLarge: boolean
}

const wordAt = (view: DataView, at: number, { isLarge, isLittle }: Layout) =>
  isLarge ? Number(view.getBigUint64(at, isLittle)) : view.getUint32(at, isLittle)

async function readDirectory(read: Read, from: number, layout: Layout, size: number): Promise<Directory | undefined> {
  const { isLittle, isLarge } = layout
  const [countSize, entrySize, word] = isLarge ? [8, 20, 8] : [2, 12, 4]
  const start = await read(from, countSize)
  if (!from || start.byteLength < countSize) return undefined
  const count = isLarge ? wordAt(start, 0, layout) : start.getUint16(0, isLittle)
  const to = from + countSize + count * entrySize
  if (to + word > size) return undefined
  const view = await read(from + countSize, count * entrySize + word)
  const entries = Array.from({ length: count }, (_, index): Entry => {
    const at = index * entrySize
    const type = view.getUint16(at + 2, isLittle)
    const length = (SIZES[type] ?? 0) * wordAt(view, at + 4, layout)
    const inside = at + 4 + word
    const place = wordAt(view, inside, layout)
    const number = type === 3 ? view.getUint16(inside, isLittle) : place
    const value = length > word ? { from: place, to: Math.min(size, place + length) } : undefined
    return {
      tag: view.getUint16(at, isLittle),
      bytes: bytesOf(view).slice(at, at + entrySize),
      value,
      number,
      async numbers() {
        if (!value) return [number]
        const list = await read(value.from, value.to - value.from)
        return Array.from({ length: Math.floor(list.byteLength / word) }, (_, one) => wordAt(list, one * word, layout))
      },
    }
  })
  return { from, to: to + word, entries, next: wordAt(view, count * entrySize, layout) }
}

/** What a picture of this kind notes is taken out of its tables. Nothing moves, since all of it is found by its place. */
export async function* findInTiff(read: Read, size: number): Edits {
  const head = await read(0, 16)
  const isLittle = head.getUint8(0) === 0x49
  const version = head.getUint16(2, isLittle)
  const layout = { isLittle, isLarge: version === 43 }
  const known = new Set<number>()
  async function collect(places: number[], isChain = false): Promise<Directory[]> {
    const found: Directory[] = []
    for (let place = places.shift(); place !== undefined; place = places.shift()) {
      const directory = known.has(place) ? undefined : await readDirectory(read, place, layout, size)
      known.add(place)
      if (!directory) continue
      found.push(directory)
      if (!isChain) continue
      for (const { tag, numbers } of directory.entries) if (tag === FURTHER) places.push(...(await numbers()))
      places.push(directory.next)
    }
    return found
  }

  const first = wordAt(head, layout.isLarge ? 8 : 4, layout)
  const pictures = await collect([first], true)
  const isRaw =
    ![42, 43].includes(version) ||
    pictures.some(({ entries }) =>
      entries.some(({ tag, number }) => tag === DNG || (tag === COLOURS && RAW_COLOURS.includes(number))),
    )
  const isNote = ({ tag }: Entry) => PERSONAL.includes(tag) || (!isRaw && TECHNICAL.includes(tag))
  const namedBy = (tag: number) =>
    collect(pictures.flatMap(({ entries }) => entries.flatMap((entry) => (entry.tag === tag ? entry.number : []))))
  const notes = await namedBy(CAMERA)
  const places = await namedBy(PLACE)
  for (const directory of [...pictures, ...(isRaw ? notes : [])]) yield* without(directory, isNote, layout)
  for (const { from, to, entries } of [...places, ...(isRaw ? [] : notes)]) {
    yield blank(from, to)
    yield* withoutValues(entries)
  }
}

async function* withoutValues(entries: Entry[]): Edits {
  for (const { value } of entries) if (value) yield blank(value.from, value.to)
}

/** The table without some entries, in the same place. */
async function* without(
  { from, to, entries, next }: Directory,
  isNote: (entry: Entry) => boolean,
  layout: Layout,
): Edits {
  const gone = entries.filter(isNote)
  if (!gone.length) return
  const kept = entries.filter((entry) => !isNote(entry))
  const by = new Uint8Array(to - from)
  const view = new DataView(by.buffer)
  const { isLittle, isLarge } = layout
  const write = (at: number, number: number) =>
    isLarge ? view.setBigUint64(at, BigInt(number), isLittle) : view.setUint32(at, number, isLittle)
  if (isLarge) write(0, kept.length)
  else view.setUint16(0, kept.length, isLittle)
  let at = isLarge ? 8 : 2
  for (const { bytes } of kept) {
    by.set(bytes, at)
    at += bytes.length
  }
  write(at, next)
  yield { from, to, by }
  yield* withoutValues(gone)
}
