import { is } from 'quasar'
import { appEvents } from '@/shell/events'
import { openPages } from '@/shell/session/openPages'
import { writtenWords } from '@/shell/session/writtenWords'
import { zvStorage } from '@/shell/storage/zvStorage'

/** Forms are kept while somebody types: browsers and batteries end without a word, and another tab may sign out. */
export interface Keep<T> {
  /** Names the form and its record. A function follows a new record that gets its id while it is edited. */
  name: string | ((record: T) => string)
  /** Only these are kept, else all that were typed or chosen. Files can't be. */
  fields?: (keyof T & string)[]
  /** These aren't: they are quickly chosen again. */
  except?: (keyof T & string)[]
  /** Takes too long to be kept with every key. */
  rarely?: boolean
  /**
   * The field by which people know a new record. What was left can be on the server already: under another name it is another
   * record, and doesn't take that one's place.
   */
  named?: keyof T & string
}

interface Kept<T> {
  edited: Partial<T>
  /** What the same fields held when the editing began: others can have changed them before it goes on. */
  before: Partial<T>
  /** The tab in which the form is still open. */
  page?: string
}

const KEY = 'writtenForm/'
const keyFor = (name: string) => KEY + name
const read = (key: string) => zvStorage.p[key] as Partial<Kept<object>> | undefined

/** The other tabs in which forms are open. */
const others = new Set<string | undefined>()
const isOpenElsewhere = (key: string) => others.has(read(key)?.page)

async function follow(key: string) {
  const page = read(key)?.page
  if (!page || others.has(page) || !(await openPages.isOther(page))) return
  others.add(page)
  openPages.whenGone(page, () => others.delete(page))
}

/** Learns which forms people are writing in other tabs. */
export const openForms = {
  start() {
    for (const key of Object.keys(zvStorage.p)) if (key.startsWith(KEY)) void follow(key)
    zvStorage.onWrittenElsewhere(KEY, (rest) => void follow(KEY + rest))
  },
}

/** Where a form was left that had to lie beside the same one of another tab. */
const BESIDE = '|'
const findLeft = (key: string) =>
  [key, ...Object.keys(zvStorage.p).filter((other) => other.startsWith(key + BESIDE))].find(
    (candidate) => read(candidate)?.edited && !isOpenElsewhere(candidate),
  )

/** For a record that is gone: its form won't open again. */
export function forgetKept(name: string) {
  const key = keyFor(name)
  for (const other of Object.keys(zvStorage.p))
    if (other === key || other.startsWith(key + BESIDE)) zvStorage.set(other, undefined)
}

/** For a new record that the server has now: what was left of its form goes on with that. */
export function renameKept(name: string, now: string) {
  const left = read(keyFor(name))
  if (!left) return
  zvStorage.set(keyFor(now), left)
  zvStorage.set(keyFor(name), undefined)
}

/** Adds what has come too late for a form that was closed over its user's head. `key` is what its `keyOf` gives. */
export function addToKept(key: string, added: object) {
  const { edited, before }: Partial<Kept<object>> = read(key) ?? {}
  zvStorage.set(key, { edited: { ...edited, ...added }, before: { ...before } })
  appEvents.send('kept-form:added', { key, added })
}

/** Whether a closed form has left something, for whoever opens it by another way. */
export const isFormKept = (name: string) => Boolean(findLeft(keyFor(name)))

/**
 * What somebody has changed in a form that was closed over their head: it is there when they open the form again. One that
 * is still open in another tab stays there, and this one begins anew.
 */
export function keptForm<T extends object>({ name, fields, except = [] }: Keep<T> = { name: '', fields: [] }) {
  const usualKey = (record: T) => keyFor(typeof name === 'string' ? name : name(record))
  let beside = ''
  function keyOf(record: T) {
    if (isOpenElsewhere(usualKey(record) + beside)) beside = BESIDE + openPages.own()
    return usualKey(record) + beside
  }

  function forget(record: T) {
    const key = keyOf(record)
    if (key in zvStorage.p) zvStorage.set(key, undefined)
  }
  /** Gives what was left, once. */
  function take(record: T) {
    const key = findLeft(usualKey(record))
    if (!key) return undefined
    const kept = read(key) as Kept<T>
    zvStorage.set(key, undefined)
    // What was empty isn't stored.
    const empty = Object.fromEntries(Object.keys({ ...kept.before, ...kept.edited }).map((field) => [field, undefined]))
    const complete = (form: Partial<T>) => ({ ...empty, ...form }) as Partial<T>
    return { edited: complete(kept.edited), before: complete(kept.before) }
  }
  const changesOf = (copy: Partial<T>, plainRecord: Partial<T>) =>
    (Object.keys({ ...plainRecord, ...copy }) as (keyof T & string)[]).filter(
      (field) => !is.deepEqual(copy[field], plainRecord[field]),
    )
  const isKept = (field: keyof T & string) => !except.includes(field) && (fields?.includes(field) ?? true)

  /** `isOpen`: somebody goes on writing in it. */
  function keep(copy: Partial<T>, plainRecord: Partial<T>, record: T, isOpen = false) {
    const changed = changesOf(copy, plainRecord).filter(isKept)
    if (!changed.length) forget(record)
    else if (writtenWords.areKept()) {
      const valuesIn = (form: Partial<T>) => Object.fromEntries(changed.map((field) => [field, form[field]]))
      const page = isOpen ? openPages.own() : undefined
      zvStorage.set(keyOf(record), { edited: valuesIn(copy), before: valuesIn(plainRecord), page })
    }
  }
  /** Whether some of what was changed can't be kept. */
  const loses = (copy: Partial<T>, plainRecord: Partial<T>) =>
    changesOf(copy, plainRecord).some((field) => !writtenWords.areKept() || !isKept(field))
  return { keyOf, take, keep, forget, loses }
}
