import { openDB, type IDBPDatabase } from 'idb'
import { zvRemoteLogger } from '../remoteLogger'

/** Some browsers leave the opening of a database, or a request, without any answer. The app must start all the same. */
const LIMIT_MS = 4000

interface DatabaseRecord {
  key: string
  value: unknown
  /** The value is kept out of the map: it lies in the lasting copies only. */
  notInMap?: boolean
  /** When the value was changed, where two copies are compared. */
  time?: number
}

/** The store can't be used, at least for now. Reported once, when that was found out. */
export class Unavailable extends Error {}

let opening: Promise<IDBPDatabase> | undefined

const open = () => (opening ??= openItems())

async function openItems() {
  if (!globalThis.indexedDB) throw unavailable('No IndexedDB available')
  let request: Promise<IDBPDatabase>
  try {
    request = openDB('zv-db', 1, { upgrade, blocking: close, terminated: forget })
  } catch (error) {
    zvRemoteLogger.error(`ZvNonvolatileStorage: Error set item in IndexedDB: ${(error as Error).stack}`)
    throw new Unavailable('IndexedDB not initialized, something went wrong')
  }
  try {
    return await withinLimit(request)
  } catch (error) {
    const useWhenThere = () => void (opening = request)
    request.then(useWhenThere, () => undefined) // it can only be slow
    throw unavailable((error as Error).name)
  }
}

function unavailable(code: string) {
  zvRemoteLogger.error(`ZvNonvolatileStorage: Error opening request, errorCode ${code}`)
  return new Unavailable(code)
}

function upgrade(database: IDBPDatabase) {
  try {
    database.createObjectStore('items', { keyPath: 'key' })
  } catch (error) {
    zvRemoteLogger.error(`ZvNonvolatileStorage: Error upgrading IndexedDB, errorCode ${(error as Error).name}`)
    throw error
  }
}

/** The next request opens the database anew. */
const forget = () => void (opening = undefined)

/** Somebody wants to delete the database and waits for us. */
function close() {
  opening?.then((database) => database.close()).catch(() => undefined)
  forget()
}

function withinLimit<T>(request: Promise<T>): Promise<T> {
  let timer: ReturnType<typeof setTimeout>
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new DOMException('The database does not answer', 'TimeoutError')), LIMIT_MS)
  })
  return Promise.race([request, limit]).finally(() => clearTimeout(timer))
}

async function get(key: string): Promise<DatabaseRecord | undefined> {
  const database = await open()
  return withinLimit(database.get('items', key))
}

/** The records whose keys begin so, but for those that end on one of the names, which stand in their order. */
async function getAll(prefix: string, except: string[] = []): Promise<DatabaseRecord[]> {
  const database = await open()
  const edges = [prefix, ...except.map((name) => prefix + name), `${prefix}\uffff`]
  const between = edges.slice(1).map((end, at) => IDBKeyRange.bound(edges[at], end, true, true))
  const parts = await withinLimit(Promise.all(between.map((range) => database.getAll('items', range))))
  return parts.flat() as DatabaseRecord[]
}

async function getKeys(prefix: string): Promise<string[]> {
  const database = await open()
  const keys = await withinLimit(database.getAllKeys('items', IDBKeyRange.bound(prefix, `${prefix}\uffff`)))
  return keys as string[]
}

async function put(record: DatabaseRecord) {
  const transaction = (await open()).transaction('items', 'readwrite')
  const written = transaction.store.put(record)
  transaction.commit() // a page that closes doesn't do it any more
  await withinLimit(Promise.all([written, transaction.done]))
}

async function remove(key: string) {
  const transaction = (await open()).transaction('items', 'readwrite')
  const removed = transaction.store.delete(key)
  transaction.commit()
  await withinLimit(Promise.all([removed, transaction.done]))
}

/** Puts the record, unless there is one already (another tab can have been faster); gives the one that holds. */
async function putIfAbsent(record: DatabaseRecord): Promise<DatabaseRecord> {
  const { store, done } = (await open()).transaction('items', 'readwrite')
  const present: DatabaseRecord | undefined = await withinLimit(store.get(record.key))
  if (!present) await store.put(record)
  await done
  return present ?? record
}

/** The database "zv-db" with its one store of records. Every operation fails rather than never to answer. */
export const Database = { get, getAll, getKeys, put, remove, putIfAbsent }
