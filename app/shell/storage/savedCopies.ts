import { zvRemoteLogger } from '../remoteLogger'
import { t } from '../languages/texts'
import { upperLayers } from '../upperLayers'
import { Database, Unavailable } from './Database'
import { CACHES, isOfWords, LATE_CACHES, SECRETS } from './keys'
import { localStore, PREFIX, REMOVED } from './localStore'
import { canSeal, seal, sessionSecrets, unseal } from './secrets'
import { loadWritten, removeWritten, storeWritten } from './writtenCopies'

/** Separates the map's records in the database from the lasting copies, which carry the plain keys. */
const IN_DATABASE = 'map/'

/** Keys that local storage had no room for. */
const movedToDatabase = new Set<string>()
/** Counts the writes of each key: one that takes its time must not undo a newer one. */
const turns = new Map<string, number>()
/** Secrets on their way into the encryption, which takes a moment at the first sign-in. */
const unsealed = new Map<string, string>()
let userWasTold = false

/** So long after a failure a secret is encrypted anew, each time twice as long: the key lies in the database, which can be slow. */
const FIRST_RETRY = 5000

export const turnOf = (key: string) => turns.get(key)

function takeTurn(key: string) {
  const turn = (turns.get(key) ?? 0) + 1
  turns.set(key, turn)
  return () => turns.get(key) === turn
}

/** Stores the text of a key. Done on return, except for caches and secrets. Resolves to whether it is stored. */
export async function store(key: string, text: string, retryAfter = FIRST_RETRY): Promise<boolean> {
  const isNewest = takeTurn(key)
  if (isOfWords(key)) {
    const isStored = await storeWritten(key, text)
    if (!isStored) tellUser()
    return isStored
  }
  if (!SECRETS.has(key)) return place(key, text, isNewest)
  unsealed.set(key, text)
  try {
    const sealed = await seal(text)
    if (!isNewest()) return true
    sessionSecrets.remove(PREFIX + key)
    return await place(key, sealed, isNewest)
  } catch (error) {
    report(`Error encrypting '${key}'`, error)
    if (!isNewest()) return true
    localStore.remove(key) // an older secret must not come back
    sessionSecrets.set(PREFIX + key, text)
    if (retryAfter === FIRST_RETRY)
      zvRemoteLogger.warn(`zvStorage: '${key}' cannot be encrypted now and is kept for this tab only`)
    if (canSeal()) setTimeout(() => isNewest() && void store(key, text, retryAfter * 2), retryAfter)
    return true
  } finally {
    if (isNewest()) unsealed.delete(key)
  }
}

/** For a page that is left before its secrets are encrypted: else who reloads right after the sign-in would be signed out. */
export function keepUnsealed() {
  for (const [key, text] of unsealed) sessionSecrets.set(PREFIX + key, text)
}

async function place(key: string, text: string, isNewest: () => boolean) {
  if (!CACHES.has(key) && localStore.write(key, text)) {
    if (movedToDatabase.has(key)) void removeFromDatabase(key)
    return true
  }
  movedToDatabase.add(key)
  try {
    await Database.put({ key: IN_DATABASE + key, value: text })
    if (isNewest()) localStore.remove(key)
    return true
  } catch (error) {
    report(`Error writing '${key}' to the database`, error)
  }
  return !isNewest() || localStore.write(key, text)
}

/** Tells people once, and only when they write: visitors who read have nothing to lose. */
function tellUser() {
  if (userWasTold) return
  userWasTold = true
  upperLayers.showError(t('common.storage.error.full'))
}

/** Removes a key. What the database doesn't delete now is ignored and deleted at the next start. */
export async function remove(key: string) {
  const isNewest = takeTurn(key)
  if (isOfWords(key)) return removeWritten(key)
  if (SECRETS.has(key)) {
    unsealed.delete(key)
    sessionSecrets.remove(PREFIX + key)
  }
  localStore.remove(key)
  if (!CACHES.has(key) && !movedToDatabase.has(key)) return
  localStore.write(key, REMOVED)
  if ((await removeFromDatabase(key)) && isNewest()) localStore.remove(key)
}

async function removeFromDatabase(key: string) {
  try {
    await Database.remove(IN_DATABASE + key)
    return true
  } catch (error) {
    report(`Error removing '${key}' from the database`, error)
    return false
  }
}

const reported = new Set<string>()

/** Each failure once: a full device would repeat them with every change. An unusable database is reported by itself. */
function report(message: string, error: unknown) {
  if (error instanceof Unavailable || reported.has(message)) return
  reported.add(message)
  zvRemoteLogger.error(`zvStorage: ${message}`, error)
}

/** The texts of all keys. Local storage has the last word: it was written when the database didn't answer. */
export async function loadTexts() {
  const [records, texts] = await Promise.all([databaseRecords(), loadWritten()])
  for (const { key, value } of records) {
    const name = key.slice(IN_DATABASE.length)
    movedToDatabase.add(name)
    texts.set(name, value as string)
  }
  for (const [key, text] of localStore.entries()) {
    if (isOfWords(key)) continue
    texts.set(key, text)
    if (text === REMOVED) movedToDatabase.add(key)
  }
  await Promise.all([...SECRETS].map((key) => loadSecret(key, texts)))
  return texts
}

async function databaseRecords() {
  try {
    return await Database.getAll(IN_DATABASE, LATE_CACHES)
  } catch (error) {
    report('Error reading the database', error)
    return []
  }
}

/** The texts of the caches that `loadTexts` has left out, unless something else was stored or removed there since. */
export async function loadLateTexts() {
  try {
    const records = await Promise.all(LATE_CACHES.map((key) => Database.get(IN_DATABASE + key)))
    return LATE_CACHES.flatMap((key, at) => {
      const text = records[at]?.value
      return text && !turns.has(key) ? [[key, text as string] as const] : []
    })
  } catch (error) {
    report('Error reading the database', error)
    return []
  }
}

async function loadSecret(key: string, texts: Map<string, string>) {
  const ofThisTab = sessionSecrets.get(PREFIX + key)
  if (ofThisTab) {
    texts.set(key, ofThisTab)
    return void store(key, ofThisTab) // perhaps it can be encrypted now
  }
  const sealed = texts.get(key)
  if (!sealed || sealed === REMOVED) return
  const text = await readSecret(key, sealed)
  if (text === undefined) texts.delete(key)
  else texts.set(key, text)
}

/** A secret that can't be read stays stored: the next start may have the key again. */
export async function readSecret(key: string, sealed: string) {
  try {
    return await unseal(sealed)
  } catch (error) {
    report(`Error decrypting '${key}'`, error)
    return undefined
  }
}
