import { is } from 'quasar'
import { changesOf } from './tenantChanges'

/** A list that two people have changed: what either has added, removed or edited holds, in the order of `edited`. */
export function mergeLists<T>(before: T[], edited: T[], newest: T[], idOf: (entry: T) => unknown) {
  const find = (list: T[], entry: T) => list.find((other) => idOf(other) === idOf(entry))
  const own = edited.flatMap((entry) => {
    const old = find(before, entry)
    const now = old && find(newest, entry)
    if (old && !now) return [] // somebody else has removed it
    return now && is.deepEqual(old, entry) ? now : entry
  })
  return [...own, ...newest.filter((entry) => !find(before, entry) && !find(edited, entry))]
}

/** The server takes a record as a whole. It gets the newest one with what was edited: nobody undoes others' changes. */
export function mergeChanges<T extends object, Key extends keyof T>(
  versions: { before: T; edited: T; newest: T },
  list: Key,
  idOf: (entry: T[Key] extends (infer Entry)[] | undefined ? Entry : never) => unknown,
): T {
  const { before, edited, newest } = versions
  const changes = changesOf(before, edited)
  const listOf = (record: T) => (record[list] ?? []) as Parameters<typeof idOf>[0][]
  if (list in changes) changes[list] = mergeLists(listOf(before), listOf(edited), listOf(newest), idOf) as T[Key]
  return { ...newest, ...changes }
}
