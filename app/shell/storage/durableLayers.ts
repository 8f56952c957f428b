import { createQueue } from '../createQueue'
import { zvRemoteLogger } from '../remoteLogger'
import { upperLayers, type NativeStore } from '../upperLayers'
import { zvPlatformReady } from '../update/zvPlatformReady'
import { Database, Unavailable } from './Database'
import { SECRETS } from './keys'
import { seal, unseal } from './secrets'

interface Entry {
  value: unknown
  notInMap?: boolean
}

/** A lasting copy of single values. Reading never fails; writing and removing log their failures and pass them on. */
export interface DurableLayer {
  name: string
  read(key: string): Promise<Entry | undefined>
  write(key: string, entry: Entry): Promise<void>
  remove(key: string): Promise<void>
}

async function logged<T>(task: Promise<T>, describe: (error: unknown) => string): Promise<T> {
  try {
    return await task
  } catch (error) {
    if (!(error instanceof Unavailable)) zvRemoteLogger.error(`ZvNonvolatileStorage: ${describe(error)}`)
    throw error
  }
}

/** The tasks of each layer run in turn, so that an older write never ends last. */
const inDatabase = createQueue()

async function readRecord(key: string): Promise<Entry | undefined> {
  const record = await Database.get(key)
  if (!record || !SECRETS.has(key)) return record
  return { ...record, value: JSON.parse(await unseal(record.value as string)) }
}

async function writeRecord(key: string, { value, notInMap }: Entry) {
  const stored = SECRETS.has(key) ? await seal(JSON.stringify(value)) : value
  await Database.put({ key, value: stored, ...(notInMap && { notInMap }) })
}

const databaseLayer: DurableLayer = {
  name: 'database',
  read: (key) =>
    logged(
      inDatabase(() => readRecord(key)),
      (error) => `Error getting value with key ${key}: ${String(error)}`,
    ).catch(() => undefined),
  write: (key, entry) =>
    logged(
      inDatabase(() => writeRecord(key, entry)),
      (error) => `IndexedDB: Error setting value with key ${key}: ${String(error)}`,
    ),
  remove: (key) =>
    logged(
      inDatabase(() => Database.remove(key)),
      (error) => `IndexedDB: Error removing value with key ${key}: ${String(error)}`,
    ),
}

const inNativeStore = createQueue()

const withCode = (error: unknown) =>
  `error: ${String(error)}, error code: ${String((error as { code?: unknown } | undefined)?.code)}`

/**
 * The device shell's own store. The system keeps it from other apps and encrypts it, so secrets lie in it as they are: a
 * key of the web view would be lost together with the web view's data, which is what this copy is for.
 */
const nativeLayer = (store: NativeStore): DurableLayer => ({
  name: 'native',
  async read(key) {
    try {
      const text = await inNativeStore(() => zvPlatformReady().then(() => store.get(key)))
      return text ? JSON.parse(text) : undefined
    } catch {
      return undefined
    }
  },
  /** The native store holds no false, zero or empty values. */
  write: (key, entry) =>
    logged(
      inNativeStore(async () => {
        await zvPlatformReady()
        await (entry.value ? store.set(key, JSON.stringify(entry)) : store.remove(key))
      }),
      (error) => `Error setting value with key: ${key}, ${withCode(error)}`,
    ),
  remove: (key) =>
    logged(
      inNativeStore(() => zvPlatformReady().then(() => store.remove(key))),
      (error) => `Error removing value with key: ${key}, ${withCode(error)}`,
    ),
})

/** In the order in which they are asked. Browsers have no native store. */
export function durableLayers(): DurableLayer[] {
  const store = upperLayers.nativeStore
  return store ? [databaseLayer, nativeLayer(store)] : [databaseLayer]
}
