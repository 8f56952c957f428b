import { zvRemoteLogger } from '../remoteLogger'
import { CACHES } from './keys'

export const PREFIX = 'zv.'

/**
 * Stands in local storage for a key that was removed, until its copy in the database is gone too. Without it a failed
 * deletion would bring the old record back at the next start.
 */
export const REMOVED = 'null'

const reported = new Set<string>()

/** Browsers can forbid local storage altogether; then even touching it throws. */
function read(key: string) {
  try {
    return localStorage.getItem(PREFIX + key) ?? undefined
  } catch {
    return undefined
  }
}

function entries(): [string, string][] {
  try {
    const names = Object.keys(localStorage).filter((name) => name.startsWith(PREFIX))
    return names.map((name) => [name.slice(PREFIX.length), localStorage.getItem(name) ?? REMOVED])
  } catch (error) {
    zvRemoteLogger.error('zvStorage: Error reading local storage', error)
    return []
  }
}

function remove(key: string) {
  try {
    localStorage.removeItem(PREFIX + key)
  } catch (error) {
    zvRemoteLogger.error(`zvStorage: Error removing '${key}' from local storage`, error)
  }
}

/** Writes one key; the largest caches make room when there is none. False when the text could not be stored. */
function write(key: string, text: string): boolean {
  try {
    localStorage.setItem(PREFIX + key, text)
    return true
  } catch (error) {
    if (isQuotaError(error) && makeRoom(key, text)) return write(key, text)
    if (!reported.has(key)) zvRemoteLogger.error(`zvStorage: Error writing '${key}' to local storage`, error)
    reported.add(key)
    return false
  }
}

const isQuotaError = (error: unknown) => /quota/i.test((error as Error).name)

/** Drops the largest cache, unless the text to be written is itself the largest. */
function makeRoom(key: string, text: string) {
  const [largest] = entries()
    .filter(([name, stored]) => CACHES.has(name) && stored !== REMOVED)
    .toSorted((a, b) => b[1].length - a[1].length)
  if (!largest || (CACHES.has(key) && text.length > largest[1].length)) return false
  zvRemoteLogger.warn(`zvStorage: Local storage is full, dropped '${largest[0]}'`)
  remove(largest[0])
  return write(largest[0], REMOVED)
}

export const localStore = { read, entries, remove, write }
