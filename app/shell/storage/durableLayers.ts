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

/**
 * Runs the tasks of one layer in turn, so that an older write never ends last. Nothing waits for a task that only reads: on
 * an old phone the many at the start would take a second. The log tells of a failure, as `what`.
 */
function createLayerQueue(describe: (error: unknown) => string) {
  const run = createQueue()
  return async <T>(task: () => Promise<T>, what?: string, onlyReads = false): Promise<T> => {
    try {
      return await (onlyReads ? run(async () => undefined).then(task) : run(task))
    } catch (error) {
      if (what && !(error instanceof Unavailable))
        zvRemoteLogger.error(`ZvNonvolatileStorage: ${what}${describe(error)}`)
      throw error
    }
  }
}

export const inDatabase = createLayerQueue((error) => `: ${String(error)}`)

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
  read: (key) => inDatabase(() => readRecord(key), `Error getting value with key ${key}`, true).catch(() => undefined),
  write: (key, entry) => inDatabase(() => writeRecord(key, entry), `IndexedDB: Error setting value with key ${key}`),
  remove: (key) => inDatabase(() => Database.remove(key), `IndexedDB: Error removing value with key ${key}`),
}

const inNativeStore = createLayerQueue(
  (error) => `, error: ${String(error)}, error code: ${String((error as { code?: unknown } | undefined)?.code)}`,
)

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
    inNativeStore(async () => {
      await zvPlatformReady()
      await (entry.value ? store.set(key, JSON.stringify(entry)) : store.remove(key))
    }, `Error setting value with key: ${key}`),
  remove: (key) =>
    inNativeStore(() => zvPlatformReady().then(() => store.remove(key)), `Error removing value with key: ${key}`),
})

/** In the order in which they are asked. Browsers have no native store. */
export function durableLayers(): DurableLayer[] {
  const store = upperLayers.nativeStore
  return store ? [databaseLayer, nativeLayer(store)] : [databaseLayer]
}
