import { is } from 'quasar'
import { writtenWords } from '@/shell/session/writtenWords'
import { zvStorage } from '@/shell/storage/zvStorage'

export interface Keep<T> {
  /** Names the form and its record. A function follows a new record that gets its id while it is edited. */
  name: string | ((record: T) => string)
  /** Those that are typed or chosen. Files can't be kept. */
  fields: (keyof T & string)[]
  /**
   * Also while somebody types, for long texts: browsers and batteries end without a word. What takes too long for every key is
   * kept `now and then`.
   */
  always?: boolean | 'now and then'
}

interface Kept<T> {
  edited: Partial<T>
  /** What the same fields held when the editing began: others can have changed them before it goes on. */
  before: Partial<T>
}

const keyFor = (name: string) => `writtenForm/${name}`
/** Whether a closed form has left something, for whoever opens it by another way. */
export const isFormKept = (name: string) => Boolean(zvStorage.p[keyFor(name)])

/** What somebody has changed in a form that was closed over their head: it is there when they open the form again. */
export function keptForm<T extends object>({ name, fields }: Keep<T> = { name: '', fields: [] }) {
  const keyOf = (record: T) => keyFor(typeof name === 'string' ? name : name(record))

  function forget(record: T) {
    const key = keyOf(record)
    if (key in zvStorage.p) zvStorage.set(key, undefined)
  }
  /** Gives it once. */
  function take(record: T) {
    const kept = zvStorage.p[keyOf(record)] as Kept<T> | undefined
    forget(record)
    if (!kept?.edited) return undefined
    // What was empty isn't stored.
    const empty = Object.fromEntries(Object.keys({ ...kept.before, ...kept.edited }).map((field) => [field, undefined]))
    const complete = (form: Partial<T>) => ({ ...empty, ...form }) as Partial<T>
    return { edited: complete(kept.edited), before: complete(kept.before) }
  }
  function keep(copy: Partial<T>, plainRecord: Partial<T>, record: T) {
    const changed = fields.filter((field) => !is.deepEqual(copy[field], plainRecord[field]))
    if (!changed.length) forget(record)
    else if (writtenWords.areKept()) {
      const valuesIn = (form: Partial<T>) => Object.fromEntries(changed.map((field) => [field, form[field]]))
      zvStorage.set(keyOf(record), { edited: valuesIn(copy), before: valuesIn(plainRecord) })
    }
  }
  return { take, keep, forget }
}
