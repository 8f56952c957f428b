import type { Id } from '../records'
import { UserService } from '../session/UserService'
import { zvStorage } from './zvStorage'

interface Stored<State> {
  /** Under which key each part is stored. */
  keys: Record<keyof State, string>
  /** The key that holds the layout of what is stored, and the layout that this version needs. */
  version?: [key: string, necessary: string]
  /** Whose state it is. */
  owner(stored: State): Id | null | undefined
  /** Whether its records can be read, by `isListOf` and `isMapOf`: those of a fault or an old version are loaded anew. */
  isUsable?(stored: State): boolean
}

/** What has been taken over since a service began to start. */
let taken: string[] = []

/** To be called before a service starts. The result deletes what that takes over: it can't use it, and would fail at every start. */
export function followTaken() {
  const own: string[] = (taken = [])
  return () => own.forEach((key) => zvStorage.set(key, undefined))
}

/** Thousands of records are looked at in each start: `isWhole` only reads what nobody asks for before using it. */
function areWhole<T>(records: readonly T[], isWhole: (record: T) => unknown) {
  try {
    return records.every(isWhole)
  } catch {
    return false // it has read a part of what isn't there
  }
}
export const isListOf = <T>(list: readonly T[] | undefined, isWhole: (record: T) => unknown): list is readonly T[] =>
  Array.isArray(list) && areWhole(list, isWhole)
export const isMapOf = <T>(map: Record<Id, T>, isWhole: (record: T) => unknown) =>
  typeof map === 'object' && !Array.isArray(map) && areWhole(Object.values(map), isWhole)

/** What a cache keeps over a restart. The cache holds the objects and changes them; here they come from and go to the storage. */
export function storedState<State extends object>({ keys, version, owner, isUsable = () => true }: Stored<State>) {
  const entries = Object.entries(keys) as [keyof State, string][]
  const writeVersion = () => version && zvStorage.set(...version)

  return {
    /** What the last run has stored; nothing when a part is missing or damaged, or when it was another user's. */
    restore(): State | undefined {
      taken.push(...Object.values<string>(keys))
      const state = Object.fromEntries(entries.map(([name, key]) => [name, zvStorage.p[key]])) as State
      const userId = entries.every(([name]) => state[name]) && owner(state)
      return userId && userId === UserService.getUserId() && isUsable(state) ? state : undefined
    },
    /** True once after an update that stores another layout. */
    hasOldLayout() {
      if (!version || zvStorage.p[version[0]] === version[1]) return false
      writeVersion()
      return true
    },
    /** To be called after a change inside a part. */
    changed: (name: keyof State) => zvStorage.changed(keys[name]),
    /** Stores other objects from now on, as a rule empty ones. */
    reset(state: State) {
      for (const [name, key] of entries) zvStorage.set(key, state[name])
      writeVersion()
    },
  }
}
