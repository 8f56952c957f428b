import { KeptBytes } from './keptBytes'
import { LargeMap } from './large'

/** What a record was made of. Its texts lie at the same place in memory still, so looking at it again is quick. */
class Snapshot {
  readonly type: unknown
  readonly names: unknown[]
  readonly parts: unknown[]

  constructor(value: object) {
    this.type = Object.getPrototypeOf(value)
    this.names = namesOf(value)
    this.parts = partsOf(value).map(snapshotOf)
  }
}

/** Bytes are never changed in place, and a large Map tells its changes by itself. */
const hasParts = (value: unknown): value is object =>
  typeof value === 'object' &&
  value !== null &&
  !(value instanceof LargeMap || value instanceof KeptBytes || ArrayBuffer.isView(value))

const isCollection = (value: object) => value instanceof Map || value instanceof Set
/** The parts of a list have none: there can be thousands. */
function namesOf(value: object): unknown[] {
  if (Array.isArray(value)) return []
  return isCollection(value) ? [...value.keys()] : Object.keys(value)
}
function partsOf(value: object): unknown[] {
  if (Array.isArray(value)) return value
  return isCollection(value) ? [...value.values()] : Object.values(value)
}

export const snapshotOf = (value: unknown): unknown => (hasParts(value) ? new Snapshot(value) : value)

/** Whether a record is as it was. After each change this is asked of all: to write them for that would take ten times as long. */
export function isAsIn(snapshot: unknown, value: unknown): boolean {
  if (value === snapshot) return true
  if (!hasParts(value) || !(snapshot instanceof Snapshot) || snapshot.type !== Object.getPrototypeOf(value))
    return false
  const [names, parts] = [namesOf(value), partsOf(value)]
  if (parts.length !== snapshot.parts.length) return false
  for (let index = 0; index < names.length; index++) if (names[index] !== snapshot.names[index]) return false
  for (let index = 0; index < parts.length; index++) if (!isAsIn(snapshot.parts[index], parts[index])) return false
  return true
}
