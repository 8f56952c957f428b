/** The name of an upload's own file; nothing for other bytes. */
export type NameOf = (bytes: Uint8Array) => string | undefined

/** Begins the names of what JSON doesn't know. */
const MARK = '\u0001'
const ESCAPED = '\\u0001'

/**
 * Lets `work` write records by `JSON.stringify` with all that they hold. To ask about each part would take four times as long,
 * and many are written only to be compared; so the parts themselves know it, until the work is done.
 */
export function withRecordsAsJson<T>(nameOf: NameOf, work: () => T): T {
  const written = (bytes: Uint8Array) => {
    const name = nameOf(bytes)
    return name ? { [`${MARK}upload`]: name } : { [`${MARK}bytes`]: Buffer.from(bytes).toString('base64') }
  }
  const writers = new Map<object, (this: never) => unknown>([
    [
      Map.prototype,
      function (this: Map<unknown, unknown>) {
        return { [`${MARK}map`]: [...this] }
      },
    ],
    [
      Set.prototype,
      function (this: Set<unknown>) {
        return { [`${MARK}set`]: [...this] }
      },
    ],
    [
      BigInt.prototype,
      function (this: bigint) {
        return { [`${MARK}number`]: String(this) }
      },
    ],
    [
      Uint8Array.prototype,
      function (this: Uint8Array) {
        return written(this)
      },
    ],
    [
      Buffer.prototype,
      function (this: Buffer) {
        return written(this)
      },
    ],
  ])
  const before = Array.from(writers.keys(), (type) => [type, Object.getOwnPropertyDescriptor(type, 'toJSON')] as const)
  for (const [type, value] of writers) Object.defineProperty(type, 'toJSON', { value, configurable: true })
  try {
    return work()
  } finally {
    for (const [type, own] of before)
      if (own) Object.defineProperty(type, 'toJSON', own)
      else Reflect.deleteProperty(type, 'toJSON')
  }
}

/** The names of the uploads that a record holds, as it is written. */
export const uploadsIn = (text: string) =>
  text.includes('upload":') ? Array.from(text.matchAll(/\\u0001upload":"([0-9a-f]{64})"/g), ([, name]) => name!) : []

const readers: Record<string, (content: never, readUpload: (name: string) => Uint8Array) => unknown> = {
  map: (content: [unknown, unknown][]) => new Map(content),
  set: (content: unknown[]) => new Set(content),
  number: (content: string) => BigInt(content),
  bytes: (content: string) => new Uint8Array(Buffer.from(content, 'base64')),
  upload: (name: string, readUpload) => readUpload(name),
}

export function recordOfText(text: string, readUpload: (name: string) => Uint8Array): unknown {
  if (!text.includes(ESCAPED)) return JSON.parse(text)
  return JSON.parse(text, (_key, value) => {
    if (typeof value !== 'object' || value === null) return value
    const [name = '', ...others] = Object.keys(value)
    if (others.length || !name.startsWith(MARK)) return value
    return readers[name.slice(1)]!(value[name] as never, readUpload)
  })
}
