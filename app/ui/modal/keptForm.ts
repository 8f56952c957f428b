import { is } from 'quasar'
import { writtenWords } from '@/shell/session/writtenWords'
import { zvStorage } from '@/shell/storage/zvStorage'
import { mergeRecords } from '@/tenant/mergeChanges'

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

/** What somebody has changed in a form that was closed over their head: it is there when they open the form again. */
export function keptForm<T extends object>({ name, fields }: Keep<T> = { name: '', fields: [] }) {
  const keyOf = (record: T) => `writtenForm/${typeof name === 'string' ? name : name(record)}`

  function forget(record: T) {
    const key = keyOf(record)
    if (key in zvStorage.p) zvStorage.set(key, undefined)
  }
  function takeBoth(record: T) {
    const { before, ...changes } = (zvStorage.p[keyOf(record)] ?? {}) as Partial<T> & { before?: Partial<T> }
    forget(record)
    return { before, changes: changes as Partial<T> }
  }
  /** Gives it once. */
  const take = (record: T) => takeBoth(record).changes
  /**
   * The same with what somebody else has saved since: of the texts in all languages perhaps only one was changed here. `before` is
   * what the changes were based on: whoever saves can ask before one text replaces another.
   */
  function takeOnto(record: T): { before?: Partial<T>; edited: Partial<T> } {
    const { before, changes } = takeBoth(record)
    if (!before) return { edited: changes }
    const newest = Object.fromEntries(Object.keys(changes).map((field) => [field, record[field as keyof T]]))
    const isSame: boolean = is.deepEqual(before, newest)
    return { before, edited: isSame ? changes : mergeRecords(before, changes, newest as Partial<T>) }
  }
  function keep(copy: Partial<T>, plainRecord: Partial<T>, record: T) {
    const changed = fields.filter((field) => !is.deepEqual(copy[field], plainRecord[field]))
    const changedOf = (source: Partial<T>) => Object.fromEntries(changed.map((field) => [field, source[field]]))
    if (!changed.length) forget(record)
    else if (writtenWords.areKept())
      zvStorage.set(keyOf(record), { ...changedOf(copy), before: changedOf(plainRecord) })
  }
  return { take, takeOnto, keep, forget }
}
