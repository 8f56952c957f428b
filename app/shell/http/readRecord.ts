/**
 * Reads what the back end has written. A field that is null has no value, as if it weren't there; places in a list stay,
 * since answers go by them.
 */
export function readRecord(text: string): unknown {
  const value: unknown = JSON.parse(text)
  if (text.includes('null')) dropNulls(value)
  return value
}

function dropNulls(value: unknown) {
  if (typeof value !== 'object' || !value) return
  const record = value as Record<string, unknown>
  for (const [key, entry] of Object.entries(record)) {
    if (entry === null && !Array.isArray(record)) delete record[key]
    else dropNulls(entry)
  }
}
