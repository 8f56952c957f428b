import { isPlain } from './folders'
import { LargeMap } from './large'

/** What lies apart from the record that holds it. */
export interface Apart<Upload, Large> {
  /** The name of an upload's own file; nothing for other bytes. */
  upload: Upload
  large: Large
}
export type Names = Apart<(bytes: Uint8Array) => string | undefined, (map: LargeMap<unknown>) => string>
export type Readers = Apart<(name: string) => Uint8Array, (name: string) => LargeMap<unknown>>

/** Begins the names of what JSON doesn't know. */
const MARK = '\u0001'
const ESCAPED = '"\\u0001'

/**
 * Lets `work` write records with all that they hold. To ask about each part would take four times as long, and many are
 * written only to be compared; so the parts themselves know it, until the work is done.
 */
export function withRecordText<T>(names: Names, work: (textOf: (record: unknown) => string) => T): T {
  let marks = 0
  const marked = (name: string, content: unknown) => {
    marks++
    return { [MARK + name]: content }
  }
  const ofBytes = (bytes: Uint8Array) => {
    const name = names.upload(bytes)
    return name ? marked('upload', name) : marked('bytes', Buffer.from(bytes).toString('base64'))
  }
  const writers = [
    [LargeMap, (map: LargeMap<unknown>) => marked('large', names.large(map))],
    [Map, (map: Map<unknown, unknown>) => marked('map', [...map])],
    [Set, (set: Set<unknown>) => marked('set', [...set])],
    [BigInt, (number: bigint) => marked('number', String(number))],
    [Uint8Array, ofBytes],
    [Buffer, ofBytes],
  ] as const
  const before = writers.map(([type]) => Object.getOwnPropertyDescriptor(type.prototype, 'toJSON'))
  for (const [{ prototype }, write] of writers)
    Object.defineProperty(prototype, 'toJSON', {
      configurable: true,
      value(this: never) {
        return write(this)
      },
    })
  try {
    return work((record) => {
      marks = 0
      const text = JSON.stringify(record)
      // A client may have sent a field with such a name.
      return text.includes(ESCAPED) && text.split(ESCAPED).length > marks + 1 ? JSON.stringify(record, escape) : text
    })
  } finally {
    for (const [index, [{ prototype }]] of writers.entries())
      if (before[index]) Object.defineProperty(prototype, 'toJSON', before[index])
      else Reflect.deleteProperty(prototype, 'toJSON')
  }
}

const renamed = (record: object, rename: (name: string) => string) =>
  Object.fromEntries(Object.entries(record).map(([name, value]) => [rename(name), value]))

function escape(this: Record<string, unknown>, key: string, value: unknown) {
  const isOwn = value === this[key] // else it is what one of the writers has made of it
  if (!isOwn || !isPlain(value)) return value
  return renamed(value, (name) => (name.startsWith(MARK) ? MARK + name : name))
}

/** The names of the uploads that a record holds, as it is written. */
export const uploadsIn = (text: string) =>
  text.includes('upload":') ? Array.from(text.matchAll(/"\\u0001upload":"([0-9a-f]{64})"/g), ([, name]) => name!) : []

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
    const [reader] = names.length === 1 ? [readers[names[0]!.slice(1)]] : []
    if (reader) return reader(value[names[0]!] as never)
    return renamed(value, (name) => (name.startsWith(MARK) ? name.slice(1) : name))
  })
}
