/** The name of an upload's own file; nothing for other bytes. */
export type NameOf = (bytes: Uint8Array) => string | undefined

/** Begins the texts that stand for what JSON doesn't know. A real text with the same beginning gets one more. */
const MARK = '\u0001'

/** A record as it is written. */
export function textOfRecord(record: unknown, nameOf: NameOf): string {
  return JSON.stringify(record, function (this: Record<string, unknown>, key) {
    const value = this[key]
    if (typeof value === 'string') return value.startsWith(MARK) ? MARK + value : value
    if (typeof value === 'bigint') return `${MARK}number ${value}`
    if (typeof value !== 'object' || value === null) return value
    if (value instanceof Map || value instanceof Set)
      return `${MARK}${value instanceof Map ? 'map' : 'set'} ${textOfRecord([...value], nameOf)}`
    if (!(value instanceof Uint8Array)) return value
    const name = nameOf(value)
    return name ? `${MARK}upload ${name}` : `${MARK}bytes ${Buffer.from(value).toString('base64')}`
  })
}

/** The names of the uploads that a record holds, as it is written. */
export const uploadsIn = (text: string) =>
  text.includes('upload ') ? Array.from(text.matchAll(/\\u0001upload ([0-9a-f]{64})/g), ([, name]) => name!) : []

export function recordOfText(text: string, readUpload: (name: string) => Uint8Array): unknown {
  const parts: Record<string, (content: string) => unknown> = {
    number: BigInt,
    map: (content) => new Map(recordOfText(content, readUpload) as [unknown, unknown][]),
    set: (content) => new Set(recordOfText(content, readUpload) as unknown[]),
    upload: readUpload,
    bytes: (content) => new Uint8Array(Buffer.from(content, 'base64')),
  }
  if (!text.includes('\\u0001')) return JSON.parse(text)
  return JSON.parse(text, (_key, value) => {
    if (typeof value !== 'string' || !value.startsWith(MARK)) return value
    if (value.startsWith(MARK + MARK)) return value.slice(1)
    const end = value.indexOf(' ')
    return parts[value.slice(1, end)]!(value.slice(end + 1))
  })
}
