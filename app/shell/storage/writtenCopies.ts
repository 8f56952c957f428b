import { succeeds } from '../succeeds'
import { Database } from './Database'
import { isOfWords } from './keys'
import { localStore, REMOVED } from './localStore'

/**
 * What a user has written lies in local storage and in the database. A browser that is killed hasn't put the last seconds
 * of local storage on the disk yet; a page that closes may not come to the end with the database. Both copies carry the
 * time of their change, removals too, and the newer one counts.
 */
const IN_DATABASE = 'written/'
/** So long after a removal, local storage is on the disk: nothing can bring the text back any more. */
const REMOVAL_COUNTS = 24 * 60 * 60 * 1000

export interface Copy {
  /** `REMOVED` when there is none any more. */
  text: string
  time: number
}

let lastTime = 0
/** Later than all times before, also when the clock was set back. */
const nextTime = () => (lastTime = Math.max(Date.now(), lastTime + 1))

/** JSON has no line breaks of its own. */
const join = ({ text, time }: Copy) => `${text}\n${time}`

/** Reads an entry of local storage. */
export function readCopy(entry: string): Copy {
  const [text = '', time = 0] = entry.split('\n')
  lastTime = Math.max(lastTime, Number(time))
  return { text, time: Number(time) }
}

/** The text lies in local storage when this returns. Resolves to whether it is stored at all. */
export async function storeWritten(key: string, text: string): Promise<boolean> {
  const copy = { text, time: nextTime() }
  const inLocalStorage = localStore.write(key, join(copy))
  return (await putIntoDatabase(key, copy)) || inLocalStorage
}

export async function removeWritten(key: string) {
  const copy = { text: REMOVED, time: nextTime() }
  localStore.write(key, join(copy))
  const isKnown = await putIntoDatabase(key, copy)
  if (isKnown && localStore.read(key) === join(copy)) localStore.remove(key)
}

const putIntoDatabase = (key: string, { text, time }: Copy) =>
  succeeds(Database.put({ key: IN_DATABASE + key, value: text, time }))

/** The newest texts by their keys, `REMOVED` where an older one has to go. */
export async function loadWritten(): Promise<Map<string, string>> {
  const copies = new Map<string, Copy>()
  for (const { key, value, time = 0 } of await Database.getAll(IN_DATABASE).catch(() => [])) {
    copies.set(key.slice(IN_DATABASE.length), { text: value as string, time })
    lastTime = Math.max(lastTime, time)
    if (value === REMOVED && time < Date.now() - REMOVAL_COUNTS) Database.remove(key).catch(() => undefined)
  }
  const local = new Map(localStore.entries().filter(([name]) => isOfWords(name)))
  for (const [key, entry] of local) {
    const copy = readCopy(entry)
    if (copy.time >= (copies.get(key)?.time ?? 0)) copies.set(key, copy)
  }
  const texts = [...copies].map(([key, { text }]) => [key, text] as const)
  return new Map(texts.filter(([key, text]) => text !== REMOVED || local.has(key)))
}
