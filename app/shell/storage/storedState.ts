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
}

/** What was taken over last. */
let taken: string[] = []
/** Deletes it: its owner can't use it, and would fail at every start. */
export const forgetTaken = () => taken.splice(0).forEach((key) => zvStorage.set(key, undefined))

/** What a cache keeps over a restart. The cache holds the objects and changes them; here they come from and go to the storage. */
export function storedState<State extends object>({ keys, version, owner }: Stored<State>) {
  const entries = Object.entries(keys) as [keyof State, string][]
  const writeVersion = () => version && zvStorage.set(...version)

  return {
    /** What the last run has stored; nothing when a part is missing or when it was another user's. */
    restore(): State | undefined {
      taken = Object.values(keys)
      const state = Object.fromEntries(entries.map(([name, key]) => [name, zvStorage.p[key]])) as State
      const userId = entries.every(([name]) => state[name]) && owner(state)
      return userId && userId === UserService.getUserId() ? state : undefined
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
