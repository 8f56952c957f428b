import { LargeMap } from './large'

/** What a record was made of. Its texts lie at the same place in memory still, so looking at it again is quick. */
class Snapshot {
  readonly type: unknown
  readonly names: unknown[] = []
  readonly parts: unknown[] = []

  constructor(value: object) {
    this.type = Object.getPrototypeOf(value)
    forEachPart(value, (name, part) => {
      this.names.push(name)
      this.parts.push(snapshotOf(part))
      return true
    })
  }
}

/** Bytes are never changed in place, and a large Map tells its changes by itself. */
const hasParts = (value: unknown): value is object =>
  typeof value === 'object' && value !== null && !(value instanceof LargeMap) && !ArrayBuffer.isView(value)

/** Goes through an object until `act` says no. This happens to all records after each change, so it makes nothing new. */
function forEachPart(value: object, act: (name: unknown, part: unknown) => boolean) {
  if (value instanceof Map || value instanceof Set) {
    for (const [name, part] of value.entries()) if (!act(name, part)) return false
  } else for (const name in value) if (!act(name, (value as Record<string, unknown>)[name])) return false
  return true
}

export const snapshotOf = (value: unknown): unknown => (hasParts(value) ? new Snapshot(value) : value)

/** Whether a record is as it was. To write it for that would take ten times as long. */
export function isAsIn(snapshot: unknown, value: unknown): boolean {
  if (!hasParts(value)) return value === snapshot
  if (!(snapshot instanceof Snapshot) || snapshot.type !== Object.getPrototypeOf(value)) return false
  const { names, parts } = snapshot
  let index = 0
  const isSame = forEachPart(value, (name, part) => {
    const before = parts[index]
    return name === names[index++] && (part === before || (typeof part === 'object' && isAsIn(before, part)))
  })
  return isSame && index === names.length
}
