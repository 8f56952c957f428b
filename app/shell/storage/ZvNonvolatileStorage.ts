import { appEvents } from '../events'
import { newestOnly } from '../newestOnly'
import { zvRemoteLogger } from '../remoteLogger'
import { durableLayers, inDatabase, type DurableLayer } from './durableLayers'
import { SECRETS, TOKEN } from './keys'
import { PREFIX } from './localStore'
import { hasKey, throwKeyAway } from './secrets'
import { zvStorage } from './zvStorage'

/**
 * Key in the map: the layers whose copy of the token is out of date, since its last change hasn't reached them (yet). They
 * have no say about the token; else a deletion that failed would sign the user in again.
 */
const OUTDATED = 'outdatedTokenCopies'

/** Key in the map: the browser's files have something of a user, until a clean-up has come to its end. */
const TRACES = 'tracesOfUser'

/** Counts the changes of each key, for reads and writes that end later. */
const changes = new Map<string, number>()

function countChange(key: string) {
  const mine = (changes.get(key) ?? 0) + 1
  changes.set(key, mine)
  return () => changes.get(key) === mine
}

const outdated = () => (zvStorage.p[OUTDATED] as string[] | undefined) ?? []

function distrust(names: string[]) {
  zvStorage.set(OUTDATED, names.length ? names : undefined)
}

/** Runs a change in every lasting layer; none waits for another. Gives the layers' results in their order. */
function inAllLayers(key: string, change: (layer: DurableLayer) => Promise<void>) {
  const isNewest = countChange(key)
  const layers = durableLayers()
  if (key === TOKEN) distrust([...new Set([...outdated(), ...layers.map(({ name }) => name)])])
  return layers.map(async (layer) => {
    await change(layer)
    if (key === TOKEN && isNewest()) distrust(outdated().filter((name) => name !== layer.name))
  })
}

function writeDurable(key: string, value: unknown, notInMap?: boolean) {
  try {
    // A copy of its present state, free of Vue proxies.
    const copy = typeof value === 'object' ? JSON.parse(JSON.stringify(value)) : value
    for (const written of inAllLayers(key, (layer) => layer.write(key, { value: copy, notInMap }))) {
      written.catch(() => undefined) // logged by the layer
    }
  } catch (error) {
    zvRemoteLogger.error(`ZvNonvolatileStorage: Error setting item in IndexedDB: ${(error as Error).stack}`)
  }
}

function setItem(key: string, value: unknown) {
  if (key === TOKEN) zvStorage.set(TRACES, true)
  zvStorage.set(key, value)
  writeDurable(key, value)
}

/** For what is too large for the map: it isn't copied there by reading either. */
function setItemOnlyNonVolatile(key: string, value: unknown) {
  if (key in zvStorage.p) zvStorage.set(key, undefined)
  writeDurable(key, value, true)
}

/** The map's value; nothing in place of false, zero and an empty text. */
const getItem = <T>(key: string) => (zvStorage.p[key] as T) || undefined

/** Looks into the map, then into the lasting layers. Never fails. */
async function getItemNonVolatile<T>(key: string): Promise<T | undefined> {
  if (key in zvStorage.p) return zvStorage.p[key] as T
  const before = changes.get(key)
  for (const layer of durableLayers()) {
    if (key === TOKEN && outdated().includes(layer.name)) continue
    const entry = await layer.read(key)
    if (changes.get(key) !== before) return getItemNonVolatile(key) // set or removed while we were reading
    if (!entry) continue
    if (!entry.notInMap) zvStorage.set(key, entry.value)
    return entry.value as T
  }
  return undefined
}

/** On devices the removal settles with the native store, and fails with it; in browsers it settles at once. */
function removeItem(key: string): Promise<void> {
  zvStorage.set(key, undefined)
  const [inDatabase, inNativeStore] = inAllLayers(key, (layer) => layer.remove(key))
  inDatabase?.catch(() => undefined) // logged by the layer
  return inNativeStore ?? Promise.resolve()
}

/** Leaves no trace of the last user in the browser's files. Waits for what is being removed, and for the end of all sessions. */
const cleanUp = () =>
  inDatabase(async () => {
    const isDue = TRACES in zvStorage.p || (await hasKey())
    if (!isDue || [...SECRETS].some((key) => key in zvStorage.p)) return
    zvStorage.set(TRACES, true)
    if (await throwKeyAway()) zvStorage.set(TRACES, undefined)
  }).catch(() => undefined) // tried again when the start screen opens

/** The browser can lose local storage and keep the rest. With the token found there the app starts again, signed in. */
async function restoreToken() {
  if (getItem(TOKEN) || !(await getItemNonVolatile(TOKEN))) return
  // A token that can't be stored would be missing again after the reload, and so on without end.
  if (!(await zvStorage.saved(TOKEN))) return
  zvRemoteLogger.info('ZvNonvolatileStorage: No auth token in local storage but in indexeddb, reload app ')
  setTimeout(() => location.reload())
}

function start() {
  appEvents.on('update-service:after-startup', () => void restoreToken())
  if (!outdated().length) return
  const token = getItem<string>(TOKEN)
  if (token) writeDurable(TOKEN, token)
  else removeItem(TOKEN).catch(() => undefined) // tried again at the next start
}

/**
 * Calls the handler when another tab has stored or removed the token; with nothing when the user has signed out there.
 * A new token is already in use then. When it belongs to another user, call `zvStorage.reloadWithoutSaving()`.
 */
function onTokenChangedElsewhere(handler: (token: string | undefined) => void) {
  const read = newestOnly(async () => ({ token: (await zvStorage.takeOver(TOKEN)) as string | undefined }))
  window.addEventListener('storage', async ({ key, newValue }) => {
    // Without a key all of local storage was wiped, which is no sign-out.
    if (key !== PREFIX + TOKEN) return
    const before = getItem<string>(TOKEN)
    const result = await read()
    if (!result) return
    // Whoever signs in at once after a sign-out can have sealed it with a key that is gone: the start looks into all layers.
    if (newValue && !result.token && !before) zvStorage.reloadWithoutSaving()
    else if (result.token !== before) handler(result.token)
  })
}

/** Keeps values that must outlive the loss of local storage: in the map, in the database and on devices natively. */
export const ZvNonvolatileStorage = {
  start,
  setItem,
  setItemOnlyNonVolatile,
  getItem,
  getItemNonVolatile,
  removeItem,
  cleanUp,
  onTokenChangedElsewhere,
}
