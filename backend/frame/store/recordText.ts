import { isPlain } from './folders'
import { readBytes, KeptBytes, type Bytes } from './keptBytes'
import { LargeMap } from './large'

/** What lies apart from the record that holds it, which has only its name. */
interface Apart<Upload, Large> {
  upload: Upload
  large: Large
}
/** Other bytes than uploads have no name. */
export type Names = Apart<(bytes: Bytes | KeptBytes) => string | undefined, (map: LargeMap<unknown>) => string>
type Readers = Apart<(name: string) => KeptBytes, (name: string) => LargeMap<unknown>>

/** Begins the names of what JSON doesn't know. */
const MARK = '\u0001'
const ESCAPED = '"\\u0001'

const renamed = (record: object, rename: (name: string) => string) =>
  Object.fromEntries(Object.entries(record).map(([name, value]) => [rename(name), value]))

/** A record as JSON, with all that it holds. */
export function textOfRecord(record: unknown, names: Names) {
  const marked = (name: string, content: unknown) => ({ [MARK + name]: content })
  return JSON.stringify(record, function (this: Record<string, unknown>, key: string) {
    const value = this[key]
    if (typeof value === 'bigint') return marked('number', String(value))
    if (value instanceof LargeMap) return marked('large', names.large(value))
    if (value instanceof Map) return marked('map', [...value])
    if (value instanceof Set) return marked('set', [...value])
    if (value instanceof Uint8Array || value instanceof KeptBytes) {
      const name = names.upload(value as Bytes)
      return name ? marked('upload', name) : marked('bytes', Buffer.from(readBytes(value as Bytes)).toString('base64'))
    }
    // A client may have sent a field with such a name.
    const isMarked = isPlain(value) && Object.keys(value).some((name) => name.startsWith(MARK))
    return isMarked ? renamed(value, (name) => (name.startsWith(MARK) ? MARK + name : name)) : value
  })
}

/** The names of what a record holds that lies apart, as the record is written. */
const namesIn = (kind: keyof Names) => {
  const held = new RegExp(`\\{"\\\\u0001${kind}":("[^"]+")\\}`, 'g')
  return (text: string) =>
    text.includes(ESCAPED) ? Array.from(text.matchAll(held), ([, name]) => JSON.parse(name!) as string) : []
}
export const uploadsIn = namesIn('upload')
export const largeMapsIn = namesIn('large')

export function recordOfText(text: string, read: Readers): unknown {
  if (!text.includes(ESCAPED)) return JSON.parse(text)
  const readers: Record<string, (content: never) => unknown> = {
    ...read,
    map: (content: [unknown, unknown][]) => new Map(content),
    set: (content: unknown[]) => new Set(content),
    number: (content: string) => BigInt(content),
    bytes: (content: string) => new Uint8Array(Buffer.from(content, 'base64')),
  }
  return JSON.parse(text, (_key, value) => {
    if (!isPlain(value)) return value
    const names = Object.keys(value)
    if (!names.some((name) => name.startsWith(MARK))) return value
    const [name = ''] = names
    // Others begin with two marks, or were sent with a name that doesn't begin with any.
    const isOwn = names.length === 1 && !name.startsWith(MARK + MARK)
    if (isOwn) return readers[name.slice(1)]!(value[name] as never)
    return renamed(value, (each) => (each.startsWith(MARK) ? each.slice(1) : each))
  })
}
