import { toRaw } from 'vue'

const SLICE_MS = 8

/** The text of a stored value; nothing for a value that has none. Reading through a Vue proxy takes ten times as long. */
export const toText = (value: unknown): string | undefined => JSON.stringify(toRaw(value))

/** As `toText` for a large record, entry by entry, with pauses in which the page can answer to its user. */
export async function toTextInSlices(value: unknown) {
  const record = toRaw(value)
  if (typeof record !== 'object' || record === null) return toText(record)
  const isList = Array.isArray(record)
  const parts: string[] = []
  let pauseAt = performance.now() + SLICE_MS
  for (const [name, entry] of Object.entries(record)) {
    const text = toText(entry)
    if (isList) parts.push(text ?? 'null')
    else if (text !== undefined) parts.push(`${JSON.stringify(name)}:${text}`)
    if (performance.now() < pauseAt) continue
    await new Promise((resolve) => setTimeout(resolve))
    pauseAt = performance.now() + SLICE_MS
  }
  return isList ? `[${parts.join()}]` : `{${parts.join()}}`
}
