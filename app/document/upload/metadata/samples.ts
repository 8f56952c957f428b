import { boxesIn, type Box } from './boxes'
import { blank, type Edits, type Read } from './pieces'

/** What a track holds, which lies in pieces among the data of the others. `media` are the parts that describe it. */
export async function* samplesOf(read: Read, media: Box[]): Edits {
  const partsOf = (box?: Box) => (box ? boxesIn(read, box.body, box.to) : [])
  const information = await partsOf(media.find(({ type }) => type === 'minf'))
  const tables = await partsOf(information.find(({ type }) => type === 'stbl'))
  const tableOf = async (name: string) => {
    const table = tables.find(({ type }) => type === name)
    return table && read(table.body, table.to - table.body)
  }
  const [sizes, counts, near, far] = await Promise.all(['stsz', 'stsc', 'stco', 'co64'].map(tableOf))
  const places = near ?? far
  if (!sizes || !counts || !places) return
  const commonSize = sizes.getUint32(4)
  let sample = 0
  for (let piece = 0, row = 0; piece < places.getUint32(4); piece++) {
    // Each row names the first piece for which it counts, from 1 on.
    if (row + 1 < counts.getUint32(4) && counts.getUint32(20 + 12 * row) === piece + 1) row++
    const count = counts.getUint32(12 + 12 * row)
    const from = near ? places.getUint32(8 + 4 * piece) : Number(places.getBigUint64(8 + 8 * piece))
    let length = commonSize * count
    for (const end = sample + count; !commonSize && sample < end; sample++) length += sizes.getUint32(12 + 4 * sample)
    yield blank(from, from + length)
  }
}
