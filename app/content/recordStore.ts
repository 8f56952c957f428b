import { computed, reactive, toRaw } from 'vue'
import { createAnswerOrder } from '@/shell/answerOrder'
import type { Id } from '@/shell/records'
import type { CacheKey } from '@/shell/storage/keys'
import { isListOf, storedState } from '@/shell/storage/storedState'
import type { ContentRecord } from './ContentRecord'
import { reader } from './readers'

type Progress = 'loading' | 'refreshing' | 'loaded' | 'loading_error' | 'refreshing_error'

interface MetaData<Wrapper> {
  /** Whose records these are; `reader` gives it. */
  userId?: Id
  wrappers: Wrapper[]
  progress: Progress
}

export interface Wrapping<Entity, Wrapper> {
  /** The key under which the records are stored. */
  key: CacheKey
  /** Computes what the app shows of a record, in the user's language and with the user's rights. */
  wrap(record: Entity, held?: Wrapper): Wrapper
  recordOf(wrapper: Wrapper): Entity
  /** Whether a stored one can be read, if that takes more than its id. */
  isWhole?(wrapper: Wrapper): unknown
}

/** Holds the records of one kind, one object for each, and keeps them over a restart. */
export function createRecordStore<Entity extends Pick<ContentRecord, 'id'>, Wrapper extends object>({
  key,
  wrap,
  recordOf,
  isWhole = (wrapper) => recordOf(wrapper).id,
}: Wrapping<Entity, Wrapper>) {
  const idOf = (wrapper: Wrapper) => recordOf(wrapper).id
  const stored = storedState<{ metaData: MetaData<Wrapper> }>({
    keys: { metaData: key },
    owner: (last) => last.metaData.userId,
    isUsable: (last) => isListOf(last.metaData.wrappers, isWhole),
  })
  const order = createAnswerOrder()
  const empty = (): MetaData<Wrapper> => ({ userId: undefined, wrappers: [], progress: 'loading' })
  /** This object always stays the same: screens can hold it before the cache has started. */
  const metaData = reactive(empty()) as MetaData<Wrapper>

  const changed = () => stored.changed('metaData')
  const byId = computed(() => new Map(metaData.wrappers.map((wrapper) => [idOf(wrapper), wrapper])))
  const find = (id: Id | undefined) => (id === undefined ? undefined : byId.value.get(id))

  /** Gives back the records of the last run, unless they were another user's; tells whether there were any. */
  function restore() {
    const state = stored.restore()?.metaData
    Object.assign(metaData, state ? { ...state, progress: 'loaded' } : empty())
    stored.reset({ metaData })
    return state !== undefined
  }

  function reset() {
    Object.assign(metaData, empty())
    order.forget()
    stored.reset({ metaData })
  }

  function setProgress(progress: Progress) {
    metaData.progress = progress
    changed()
  }

  /** Puts a record from the server into its one object, if it has one. `asked` is given when it was only read. */
  function put(record: Entity, held: Wrapper | undefined, asked?: number): Wrapper {
    order.note(record.id, asked)
    return held ? Object.assign(held, wrap(record, held)) : wrap(record)
  }

  function merge(record: Entity) {
    const held = find(record.id)
    const wrapper = put(record, held)
    if (!held) metaData.wrappers.push(wrapper)
    changed()
  }

  /** Takes the complete list; what has changed since it was asked for is newer. Gives those that are gone. */
  function take(records: Entity[], asked: number) {
    if (!Array.isArray(records)) throw new Error('The answer is no list') // else all of them would be gone
    const ids = new Set(records.map(({ id }) => id))
    const others = metaData.wrappers.filter((wrapper) => !ids.has(idOf(wrapper)))
    const gone = others.filter((wrapper) => order.isNews(idOf(wrapper), asked))
    const added = others.filter((wrapper) => !order.isNews(idOf(wrapper), asked))
    const held = byId.value // each record that is put makes the next value a new one
    const inOrder = records.map((record) => {
      const wrapper = held.get(record.id)
      return order.isNews(record.id, asked) ? put(record, wrapper, asked) : wrapper
    })
    // The raw objects are stored: proxies among them would slow that down.
    metaData.wrappers = [...inOrder, ...added].flatMap((wrapper) => (wrapper ? [toRaw(wrapper)] : []))
    metaData.userId = reader()
    changed()
    return gone
  }

  function remove(id: Id) {
    order.note(id)
    metaData.wrappers = toRaw(metaData.wrappers).filter((wrapper) => idOf(wrapper) !== id)
    changed()
  }

  /** Derives all wrappers anew, after a change of language or colours. */
  function derive() {
    for (const wrapper of metaData.wrappers) Object.assign(wrapper, wrap(toRaw(recordOf(wrapper)), wrapper))
    changed()
  }

  return {
    restore,
    reset,
    order,
    list: () => metaData.wrappers,
    find,
    reader: () => metaData.userId,
    progress: () => metaData.progress,
    setProgress,
    merge,
    take,
    remove,
    derive,
    /** To be called after a change of a record. */
    changed,
  }
}
