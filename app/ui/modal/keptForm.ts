import { is } from 'quasar'
import { writtenWords } from '@/shell/session/writtenWords'
import { zvStorage } from '@/shell/storage/zvStorage'

export interface Keep<T> {
  /** Names the form and its record. */
  name: string
  /** Those that are typed or chosen. Files can't be kept. */
  fields: (keyof T & string)[]
}

/** What somebody has changed in a form that was closed over their head: it is there when they open the form again. */
export function keptForm<T extends object>({ name, fields }: Keep<T> = { name: '', fields: [] }) {
  const key = `writtenForm/${name}`

  function forget() {
    if (key in zvStorage.p) zvStorage.set(key, undefined)
  }
  /** Gives it once. */
  function take() {
    const changes = zvStorage.p[key] as Partial<T> | undefined
    forget()
    return changes
  }
  function keep(copy: Partial<T>, record: Partial<T>) {
    const changed = fields.filter((field) => !is.deepEqual(copy[field], record[field]))
    if (changed.length && writtenWords.areKept())
      zvStorage.set(key, Object.fromEntries(changed.map((field) => [field, copy[field]])))
  }
  return { take, keep, forget }
}
