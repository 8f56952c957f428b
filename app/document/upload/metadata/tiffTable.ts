import { bytesOf, type Read } from './pieces'

/** Sizes of the types of values, in bytes. */
const SIZES = [0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 4, 0, 0, 8, 8, 8]

/** How the file writes its numbers. The newer kind, for large files, has longer ones. */
export interface Layout {
  isLittle: boolean
  isLarge: boolean
}
export interface Entry {
  tag: number
  bytes: Uint8Array
  /** Where its value lies, if that isn't in the entry itself. */
  value?: { from: number; to: number }
  numbers(): Promise<number[]>
}
/** What a picture is and what is said of it. The value of an entry can be the place of another table. */
export interface Table {
  from: number
  to: number
  entries: Entry[]
  /** Where the table of the file's next picture lies. */
  next: number
}

export function numberAt(view: DataView, at: number, size: number, { isLittle }: Layout) {
  if (size === 8) return Number(view.getBigUint64(at, isLittle))
  return size === 2 ? view.getUint16(at, isLittle) : view.getUint32(at, isLittle)
}

export const sizesOf = ({ isLarge }: Layout) =>
  isLarge ? { count: 8, entry: 20, word: 8 } : { count: 2, entry: 12, word: 4 }

/** Gives nothing when there is none at this place. */
export async function readTable(read: Read, from: number, layout: Layout, size: number): Promise<Table | undefined> {
  const sizes = sizesOf(layout)
  const start = await read(from, sizes.count)
  if (!from || start.byteLength < sizes.count) return undefined
  const count = numberAt(start, 0, sizes.count, layout)
  const end = from + sizes.count + count * sizes.entry
  if (end + sizes.word > size) return undefined
  const view = await read(from + sizes.count, count * sizes.entry + sizes.word)

  function entryAt(at: number): Entry {
    const itemSize = SIZES[view.getUint16(at + 2, layout.isLittle)] ?? 0
    const items = numberAt(view, at + 4, sizes.word, layout)
    const inside = at + 4 + sizes.word
    const place = numberAt(view, inside, sizes.word, layout)
    const value =
      items * itemSize > sizes.word ? { from: place, to: Math.min(size, place + items * itemSize) } : undefined
    return {
      tag: view.getUint16(at, layout.isLittle),
      bytes: bytesOf(view).slice(at, at + sizes.entry),
      value,
      async numbers() {
        if (itemSize < 2) return []
        const list = value ? await read(value.from, value.to - value.from) : view
        return Array.from({ length: Math.min(items, list.byteLength) }, (_, index) =>
          numberAt(list, (value ? 0 : inside) + index * itemSize, itemSize, layout),
        )
      },
    }
  }
  const entries = Array.from({ length: count }, (_, index) => entryAt(index * sizes.entry))
  return { from, to: end + sizes.word, entries, next: numberAt(view, count * sizes.entry, sizes.word, layout) }
}
