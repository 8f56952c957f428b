import { toRaw } from 'vue'
import { zvRemoteLogger } from '../remoteLogger'
import { CACHES, isOfWords, isWritten, LATE_CACHES, SECRETS } from './keys'
import { localStore, PREFIX, REMOVED } from './localStore'
import { keepUnsealed, loadLateTexts, loadTexts, readSecret, remove, store, turnOf } from './savedCopies'
import { toText, toTextInSlices } from './serialise'
import { readCopy } from './writtenCopies'

/** Opening a screen changes the same caches several times, and needs the processor for itself. */
const REST_MS = 1000
const LATEST_MS = 1000

/** Holds the objects themselves, never their Vue proxies. */
const p: Record<string, unknown> = Object.create(null)

/** Stands before the keys of what the user has written, where that is stored. In the map only others' words have it. */
let owner = ''
const nameOf = (key: string) => (isWritten(key) ? owner + key : key)
const keyOf = (name: string) => (name.startsWith(owner) ? name.slice(owner.length) : name)

/** What is stored under each name, to find out what has changed. */
const written = new Map<string, string>()
const running = new Map<string, Promise<boolean>>()
const changedKeys = new Set<string>()
const followers = new Map<string, (rest: string) => void>()
let writeIsPlanned = false
let stopped = false

/** Puts a value into the map and stores it, a cache when the browser is idle. Nothing as value removes the key. */
function set(key: string, value: unknown) {
  if (value === undefined || value === null) delete p[key]
  else p[key] = toRaw(value)
  if (key in p && CACHES.has(key)) changed(key)
  else saveNow(key)
}

/** The owner tells that something inside the stored object is different now. */
function changed(key: string) {
  changedKeys.add(key)
  if (writeIsPlanned) return
  writeIsPlanned = true
  setTimeout(() => {
    if ('requestIdleCallback' in window) requestIdleCallback(() => void writeChanged(), { timeout: LATEST_MS })
    else void writeChanged()
  }, REST_MS)
}

async function writeChanged() {
  const keys = [...changedKeys]
  changedKeys.clear()
  for (const key of keys) {
    const name = nameOf(key)
    const turn = turnOf(name)
    try {
      const text = await toTextInSlices(p[key])
      if (turn === turnOf(name)) save(name, text) // else a newer state was stored meanwhile
    } catch (error) {
      reportUnwritable(key, error)
    }
  }
  writeIsPlanned = false
  for (const key of changedKeys) changed(key) // what came meanwhile
}

/** For what a user has written and the server doesn't know yet: stored when this returns. */
function saveNow(key: string) {
  try {
    save(nameOf(key), toText(p[key]))
  } catch (error) {
    reportUnwritable(key, error)
  }
}

const reportUnwritable = (key: string, error: unknown) =>
  zvRemoteLogger.error(`zvStorage: The value of '${key}' cannot be written as JSON, its last state stays stored`, error)

function save(key: string, text: string | undefined) {
  if (stopped) return
  if (text === undefined) {
    written.delete(key)
    running.delete(key)
    return void remove(key)
  }
  if (written.get(key) === text) return
  written.set(key, text)
  const saving = store(key, text)
  running.set(key, saving)
  void saving.then((stored) => {
    if (!stored && written.get(key) === text) written.delete(key) // so that it is tried again
  })
}

/** Resolves when the key's last write is over: true when it will be there after a reload. */
async function saved(key: string) {
  return (await running.get(nameOf(key))) ?? written.has(nameOf(key))
}

/** Finds what nobody has told about, too. */
function saveAll() {
  for (const key of Object.keys(p)) saveNow(key)
}

/** Whoever reloads or goes on to another page waits for this: megabytes of what the server has too aren't compared. */
function saveChanges() {
  for (const key of Object.keys(p)) if (!CACHES.has(key) || changedKeys.has(key)) saveNow(key)
}

/** Fills the map. Called once, before the app mounts. */
async function load() {
  for (const [key, text] of await loadTexts()) {
    if (text === REMOVED) void remove(key)
    else restore(key, text)
  }
  for (const [key, text] of localStore.entries()) {
    if (CACHES.has(key) && text !== REMOVED) void store(key, text) // the database may answer again
  }
  saveWhenHidden()
  window.addEventListener('storage', followOtherTabs)
}

let late: Promise<void> | undefined

/** Adds what the first screen needn't wait for. Whoever starts later waits for it. */
const loadLate = () => (late ??= addLate())
async function addLate() {
  for (const [key, text] of await loadLateTexts()) if (!(key in p)) restore(key, text)
}

/** Deletes the records that the server has too, also those whose owners haven't started and would never know of them. */
function forgetCaches() {
  for (const key of CACHES) if (key in p || LATE_CACHES.includes(key)) set(key, undefined)
}

function saveWhenHidden() {
  let leaving = false // a page that closes sends both events
  window.addEventListener('pageshow', () => (leaving = false))
  window.addEventListener('pagehide', () => {
    leaving = true
    saveChanges()
    if (!stopped) keepUnsealed()
  })
  document.addEventListener('visibilitychange', () => {
    if (document.hidden && !leaving) saveAll()
  })
}

function restore(name: string, text: string) {
  try {
    const value = JSON.parse(text) as unknown
    if (value === null) return // which `set` never stores
    p[keyOf(name)] = value
    written.set(name, text)
  } catch (error) {
    zvRemoteLogger.error(`zvStorage: The stored value of '${name}' cannot be read`, error)
  }
}

/** From now on the map has the words of this owner, and those that nobody owned, as an older version has stored them. */
function belongTo(next: string) {
  const unowned = Object.entries(p).filter(([key]) => !owner && isWritten(key))
  owner = next
  for (const key of Object.keys(p)) if (isOfWords(key)) delete p[key]
  // Anew from the texts: whoever holds the last owner's objects may still change them.
  for (const [name, text] of written) if (isOfWords(name)) restore(name, text)
  for (const [key, value] of unowned) {
    written.delete(key)
    set(key, value)
    void saved(key).then((isSaved) => void (isSaved && remove(key)))
  }
}

/** Takes over a secret that another tab has stored; gives nothing when it has removed it. */
async function takeOver(key: string) {
  const sealed = localStore.read(key)
  const turn = turnOf(key)
  if (!SECRETS.has(key) || !sealed || sealed === REMOVED) return undefined
  const text = await readSecret(key, sealed)
  if (text !== undefined && turn === turnOf(key)) restore(key, text)
  return p[key]
}

/** Takes over what the user has written in another tab. */
function followOtherTabs({ key, newValue }: Pick<StorageEvent, 'key' | 'newValue'>) {
  const name = key?.startsWith(PREFIX) ? key.slice(PREFIX.length) : ''
  if (!isOfWords(name) || !newValue || stopped) return // a text that is removed says so before it goes
  const own = keyOf(name)
  if (nameOf(own) !== name) return // a tab of an older version knows no owners
  const { text } = readCopy(newValue)
  if (text !== REMOVED) restore(name, text)
  else {
    delete p[own]
    written.delete(name)
  }
  for (const [beginning, handler] of followers) if (own.startsWith(beginning)) handler(own.slice(beginning.length))
}

/** What the user has written by now: a tab that wakes up hears of several changes at once, in no sure order. */
function newestWritten(key: string) {
  followOtherTabs({ key: PREFIX + key, newValue: localStore.read(key) ?? null })
  return p[key]
}

/**
 * Calls the handler when another tab has changed what the user has written, with the rest of a key that begins so. The map
 * has the change already.
 */
const onWrittenElsewhere = (beginning: string, handler: (rest: string) => void) =>
  void followers.set(beginning, handler)

/** For a tab whose state belongs to somebody else by now. The other tab may not have stored yet that the caches are new ones. */
function reloadWithoutSaving() {
  stopped = true
  for (const key of CACHES) void remove(key)
  location.reload()
}

/**
 * Everything the app keeps on the device, read and written at once through `p`. Each key has one owner, who calls
 * `changed` after changing the stored object.
 */
export const zvStorage = {
  p,
  owner: () => owner,
  belongTo,
  load,
  loadLate,
  forgetCaches,
  set,
  changed,
  saved,
  takeOver,
  newestWritten,
  onWrittenElsewhere,
  reloadWithoutSaving,
}
