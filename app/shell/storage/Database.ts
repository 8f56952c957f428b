import { deleteDB, openDB, type IDBPDatabase, type IDBPObjectStore } from 'idb'
import { zvRemoteLogger } from '../remoteLogger'
import { TOKEN, WRITTEN_FILES } from './keys'

/** Some browsers leave the opening of a database, or a request, without any answer. The app must start all the same. */
const LIMIT_MS = 4000

const NAME = 'zv-db'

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

/** Opens the database, and puts records back that it has lost. */
async function openItems(lost: DatabaseRecord[] = []) {
  if (!globalThis.indexedDB) throw unavailable('No IndexedDB available')
  let request: Promise<IDBPDatabase>
  try {
    request = openDB(NAME, 1, { upgrade, blocking: close, terminated: forget }).then((database) => fill(database, lost))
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

async function fill(database: IDBPDatabase, records: DatabaseRecord[]) {
  if (!records.length) return database
  const { store, done } = database.transaction('items', 'readwrite')
  const present = new Set(await store.getAllKeys())
  for (const record of records) if (!present.has(record.key)) void store.put(record)
  await done
  return database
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

/**
 * Asks for records or writes some, in a transaction of its own. It is told at once that nothing follows: a page that is left
 * doesn't say so any more, and a browser that keeps it for the way back lets the next page wait for it.
 */
async function transact<T, Mode extends 'readonly' | 'readwrite'>(
  mode: Mode,
  work: (items: IDBPObjectStore<unknown, ['items'], 'items', Mode>) => Promise<T>,
) {
  const transaction = (await open()).transaction('items', mode)
  const worked = work(transaction.store)
  transaction.commit()
  return (await withinLimit(Promise.all([worked, transaction.done])))[0]
}

const get = (key: string): Promise<DatabaseRecord | undefined> => transact('readonly', (items) => items.get(key))

/** The records whose keys begin so, but for those that end on one of the names, which stand in their order. */
async function getAll(prefix: string, except: string[] = []): Promise<DatabaseRecord[]> {
  const edges = [prefix, ...except.map((name) => prefix + name), `${prefix}\uffff`]
  const between = edges.slice(1).map((end, at) => IDBKeyRange.bound(edges[at], end, true, true))
  const parts = await transact('readonly', (items) => Promise.all(between.map((range) => items.getAll(range))))
  return parts.flat()
}

const getKeys = (prefix: string): Promise<string[]> =>
  transact('readonly', (items) => items.getAllKeys(IDBKeyRange.bound(prefix, `${prefix}\uffff`)) as Promise<string[]>)

const put = async (record: DatabaseRecord) => void (await transact('readwrite', (items) => items.put(record)))
const remove = (key: string) => transact('readwrite', (items) => items.delete(key))

/** Puts the record, unless there is one already (another tab can have been faster); gives the one that holds. */
async function putIfAbsent(record: DatabaseRecord): Promise<DatabaseRecord> {
  try {
    await transact('readwrite', (items) => items.add(record))
    return record
  } catch (error) {
    const present = (error as Error).name === 'ConstraintError' ? await get(record.key) : undefined
    if (!present) throw error
    return present
  }
}

/** Chromium's files hold what was deleted until other databases, younger ones, are deleted too. */
const YOUNGER = ['zv-empty-1', 'zv-empty-2', 'zv-empty-3', 'zv-empty-4']

/**
 * Removes a record so that nothing of it stays in the browser's files, nor of what was removed before. What is left comes
 * back, and all requests from now on wait for it. Gives false when somebody still needs what is there.
 */
async function erase(key: string): Promise<boolean> {
  await withinLimit(createYounger())
  const removals: Promise<void>[] = []
  opening = open().then(async (database) => {
    const records: DatabaseRecord[] | undefined = await withinLimit(database.getAll('items')).catch(() => undefined)
    if (!records) return openItems()
    // A file has no other copy, and in another tab somebody can have signed in by now.
    if (records.some((record) => record.key === TOKEN || record.key.startsWith(WRITTEN_FILES))) return database
    database.close()
    removals.push(deleteWholly()) // a tab that is busy holds it up: whoever opens the database next waits for that
    return openItems(records.filter((record) => record.key !== key))
  })
  await opening
  await withinLimit(Promise.all(removals))
  return removals.length > 0
}

async function createYounger() {
  for (const name of YOUNGER) {
    await deleteDB(name) // one that a closing page has left would be older
    ;(await openDB(name)).close()
  }
}

async function deleteWholly() {
  for (const name of [NAME, ...YOUNGER]) await deleteDB(name)
}

/** The database "zv-db" with its one store of records. Every operation fails rather than never to answer. */
export const Database = { get, getAll, getKeys, put, remove, putIfAbsent, erase }
