/** What servers of our own kind know more than others: docs/back-end.md tells of it. */
export const additions = {
  /** The organisation's record says so; until it is there, nobody knows. */
  areTaken: false,
}

type Sent = Record<string, unknown>

/** What is sent only to servers that take it, with the records in which it is an addition. */
const added: Record<string, (record: Sent) => boolean> = {
  cmId: (record) => !('systemMessage' in record), // each server knows the numbers of messages
  fieldsCreatedAt: () => true,
  filesInOrder: () => true,
  fieldCreatedAt: () => true,
  flowState: (record) => 'actionType' in record,
  lastModified: (record) => !record.id, // whole records go back as they came
}

function plain(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(plain)
  if (Object.prototype.toString.call(value) !== '[object Object]') return value
  const record = value as Sent
  const kept = Object.entries(record).filter(([name]) => !added[name]?.(record))
  return Object.fromEntries(kept.map(([name, entry]) => [name, plain(entry)]))
}

/** The body of a request as this server takes it. */
export function bodyFor(body: unknown) {
  if (additions.areTaken) return body
  if (body instanceof FormData) body.delete('cmId')
  return body instanceof FormData ? body : plain(body)
}
