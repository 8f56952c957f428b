import { Config } from '@/shell/config'
import { appEvents } from '@/shell/events'
import { UserService } from '@/shell/session/UserService'
import { tabStorage } from '@/shell/storage/tabStorage'
import { zvStorage } from '@/shell/storage/zvStorage'
import type { Id } from '@/shell/records'
import { subjects } from '@/shell/subjects'
import { areas, type NavigationHistoryEntry } from './places'

declare module '@/shell/events' {
  interface AppEvents {
    'navigation:history-changed': {
      backAvailable: boolean
      forwardAvailable: boolean
      /** The place that is on screen now. */
      entry?: NavigationHistoryEntry
      isUnread?: boolean
    }
  }
}

const KEY = 'navigationHistory'
const MAX_ENTRIES = 30
const HOME: NavigationHistoryEntry = { type: 'dashboard', id: areas.dashboard.fixedId }

/** Oldest first; this very list is stored. */
let entries: NavigationHistoryEntry[] = []
let cursor = -1
/** The last move went back to a place. */
let wentBack = false
/** The next screen is no move of the app's own: an address leads there, or the browser back to where it has been. */
let led: 'there' | 'back' | undefined

/** Where this tab is, for its next reload: what is stored for all is of the tab that has moved last. */
interface Walk {
  userId: Id | null
  entries: NavigationHistoryEntry[]
  cursor: number
}

/** What opens again for whoever goes back from a place, as the hits of a search that has led there. */
const waysBack = new WeakMap<NavigationHistoryEntry, () => unknown>()

export const backAvailable = () => cursor > 0
export const forwardAvailable = () => cursor < entries.length - 1
export const current = () => entries[cursor]
const isSame = (a: NavigationHistoryEntry | undefined, b: NavigationHistoryEntry) =>
  a?.type === b.type && a.id === b.id && JSON.stringify(a.params) === JSON.stringify(b.params)

function save() {
  cursor = entries.length - 1
  zvStorage.set(KEY, entries)
}

function isUnread({ type, id }: NavigationHistoryEntry) {
  if (type === 'group' || type === 'channel') return subjects[type]?.isUnread(id)
  if (type === 'formTemplate') return subjects.form?.isUnread(id)
  return type === 'myDocuments' ? subjects.dispatch?.hasNews() : undefined
}

export function announce(entry?: NavigationHistoryEntry) {
  const walk: Walk = { userId: UserService.getUserId(), entries, cursor }
  tabStorage.write(KEY, entries.length ? walk : undefined)
  appEvents.send('navigation:history-changed', {
    backAvailable: backAvailable(),
    forwardAvailable: forwardAvailable(),
    ...(entry && { entry, isUnread: isUnread(entry) }),
  })
}

/** Notes a new place behind the current one; what was ahead is forgotten. */
export function record(entry: NavigationHistoryEntry, comeBack?: () => unknown) {
  if (!entry.id) return
  wentBack = false
  led = undefined
  const ahead = entries.splice(cursor + 1)
  if (comeBack) waysBack.set(entry, comeBack)
  const isRepeated = !comeBack && isSame(entries.at(-1), entry)
  if (isRepeated && !ahead.length) return
  if (!isRepeated) entries.push(entry)
  if (entries.length > MAX_ENTRIES) entries.shift()
  save()
  announce(entry)
}

/** For screens that tell what they show: walking through the history must not cut off what is ahead. */
export function recordShown(entry: NavigationHistoryEntry) {
  const isThere = led === 'back' ? stayAt(entry) : isSame(current(), entry)
  if (isThere) return
  // It wasn't noted when it was left for the current one, as a post over another screen. From the first place all ways lead on.
  if (led === 'back' && cursor > 0) cursor--
  record(entry)
}

/** Goes one place back or forward; gives that place, if there is one. */
export function step(by: -1 | 1) {
  const entry = entries[cursor + by]
  if (entry) cursor += by
  wentBack = by < 0
  led = undefined
  return entry
}

/** For whoever is at a place without a move that was noted, or in spite of one: says whether it lies here or next to here. */
export function stayAt(entry: NavigationHistoryEntry) {
  const by = [0, -1, 1].find((by) => isSame(entries[cursor + by], entry))
  if (by) {
    cursor += by
    led = undefined
    announce(entry)
  }
  return by !== undefined
}

/** Removes a place from the history. Whoever is elsewhere stays there, and no step leads from a place to the same. */
export function remove(id?: Id) {
  const left: NavigationHistoryEntry[] = []
  let here = -1
  for (const [at, entry] of entries.entries()) {
    if (entry.id !== id && !isSame(left.at(-1), entry)) left.push(entry)
    if (at === cursor) here = left.length - 1
  }
  entries = left
  save()
  cursor = here
  announce()
}

/** Forgets the current place, if it is this one, and what was ahead of it. */
export function dropCurrent(id: Id) {
  if (current()?.id !== id) return
  entries.splice(cursor)
  save()
  announce()
}

export function clear() {
  entries = []
  save()
  announce()
}

/** As at the first start: the user is at home and has been nowhere else. */
export function startOver() {
  clear()
  record(HOME)
}

/**
 * Goes on where this tab was, a new one where the last run has ended. Android starts anew, since its back button leaves the app
 * at the first place.
 */
export function start() {
  const stored = zvStorage.p[KEY] as NavigationHistoryEntry[] | undefined
  const walk = tabStorage.read<Walk>(KEY)
  if (walk?.userId === UserService.getUserId()) ({ entries, cursor } = walk)
  else [entries, cursor] = Array.isArray(stored) ? [stored, stored.length - 1] : [[], -1]
  if (!entries.length || Config.OS.isAndroid) startOver()
  else remove() // what has led from a place to the same went with the last run
}

export const comeBackFrom = (entry?: NavigationHistoryEntry) => entry && waysBack.get(entry)?.()
export const isBack = () => wentBack
export const lead = (where?: typeof led) => void (led = where)
export const isLed = () => Boolean(led)
