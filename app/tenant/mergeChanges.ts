import { is } from 'quasar'
import { changesOf } from './tenantChanges'

/** A list that two people have changed: what either has added, removed or edited holds, in the order of `edited`. */
function mergeLists<T>(before: T[], edited: T[], newest: T[], idOf: (entry: T) => unknown) {
  const find = (list: T[], entry: T) => list.find((other) => idOf(other) === idOf(entry))
  const own = edited.flatMap((entry) => {
    const old = find(before, entry)
    const now = old && find(newest, entry)
    if (old && !now) return [] // somebody else has removed it
    return now && is.object(old) && is.object(entry) && is.object(now) ? mergeRecords(old, entry, now) : entry
  })
  return [...own, ...newest.filter((entry) => !find(before, entry) && !find(edited, entry))]
}

const isIds = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((entry) => typeof entry === 'string')

/** A date or a period that two people have changed isn't mixed: it would be one that neither has chosen. */
const isWhole = (value: object) => 'year' in value || 'end' in value

/** Without the languages that were taken off: their keys would still stand for empty texts. */
const present = <T extends object>(record: T) =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as T

/** Value by value, the texts language by language, and what either has put on a list of ids or taken off. */
export function mergeRecords<T extends object>(before: T, edited: T, newest: T): T {
  const changes = changesOf(before, edited)
  for (const key of Object.keys(changes) as (keyof T)[]) {
    const [old, own, now] = [before[key], edited[key], newest[key]]
    if (isIds(old) && isIds(own) && isIds(now))
      changes[key] = mergeLists<string>(old, own, now, String) as T[typeof key]
    else if (is.object(old) && is.object(own) && is.object(now) && !isWhole(own))
      changes[key] = present(mergeRecords(old, own, now))
  }
  return { ...newest, ...changes }
}

/**
 * What an edited record is based on once it was merged with the newest one: its lists of ids hold what others have put
 * there, which isn't a change of this user's when they take it off again.
 */
export function rebaseLists<T>(before: T, newest: T): T {
  if (isIds(before) && isIds(newest)) return newest
  if (!is.object(before) || !is.object(newest)) return before
  return Object.fromEntries(
    Object.entries(before).map(([key, value]) => [key, rebaseLists(value, newest[key as keyof T] as typeof value)]),
  ) as T
}

/** The server takes a record as a whole. It gets the newest one with what was edited: nobody undoes others' changes. */
export function mergeChanges<T extends object, Key extends keyof T>(
  { before, edited, newest }: { before: T; edited: T; newest: T },
  list: Key,
  idOf: (entry: T[Key] extends (infer Entry)[] | undefined ? Entry : never) => unknown,
): T {
  const listOf = (record: T) => (record[list] ?? []) as Parameters<typeof idOf>[0][]
  const merged = mergeLists(listOf(before), listOf(edited), listOf(newest), idOf)
  return { ...mergeRecords(before, edited, newest), [list]: merged }
}
