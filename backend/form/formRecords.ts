import type { Id } from '@/shell/records'
import type { LargeMap } from '../frame/store/large'
import type { Sending, StoredForm } from './forms'

/** What is kept of a record that has much in common with another one: without those parts, but with their names. */
type Apart<T> = Partial<T> & { common?: (keyof T)[] }
export type KeptForm = StoredForm | Apart<StoredForm>

function apart<T extends object>(own: T, other: T): Apart<T> {
  const names = Object.keys(own) as (keyof T)[]
  const common = names.filter((name) => typeof own[name] === 'object' && own[name] && own[name] === other[name])
  const kept: Apart<T> = { ...own, common }
  for (const name of common) delete kept[name]
  return kept
}

function whole<T extends object>({ common = [], ...own }: Apart<T>, other: T) {
  const parts = common.map((name) => [name, other[name]])
  return { ...own, ...Object.fromEntries(parts) } as T
}

/**
 * The forms by their ids. Of a campaign or survey thousands can get one each: what these have in common is kept with the sending
 * alone.
 */
export function openForms(recordsOf: () => { forms: LargeMap<KeptForm>; sendings: ReadonlyMap<Id, Sending> }) {
  const read = new WeakMap<KeptForm, StoredForm>()
  const originalOf = ({ sendingId }: KeptForm) => recordsOf().sendings.get(sendingId ?? '')?.original

  function formOf(kept: KeptForm) {
    const original = 'common' in kept ? originalOf(kept) : undefined
    if (!original) return kept as StoredForm
    if (!read.has(kept)) read.set(kept, whole(kept, original))
    return read.get(kept)!
  }

  return {
    has: (id: Id) => recordsOf().forms.has(id),
    get(id: Id) {
      const kept = recordsOf().forms.get(id)
      return kept && formOf(kept)
    },
    *values() {
      for (const kept of recordsOf().forms.values()) yield formOf(kept)
    },
    set(id: Id, form: StoredForm) {
      const original = originalOf(form)
      recordsOf().forms.set(id, original ? apart(form, original) : form)
    },
    delete: (id: Id) => recordsOf().forms.delete(id),
  }
}
