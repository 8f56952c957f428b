import { reactive, toRaw } from 'vue'
import type { Id, Iso } from '../records'
import { openPages } from '../session/openPages'
import { watchSession } from '../session/sameSession'
import type { LOSSES, UNSENT_MARKS } from '../storage/keys'
import { isListOf } from '../storage/storedState'
import { zvStorage } from '../storage/zvStorage'

/** Something that a user has written and the server doesn't have yet. */
export interface Waiting {
  /** By its number the server knows it again when it is sent a second time. What gets the same one takes its place. */
  cmId: string
  createdAt: Iso
  /** The server doesn't want it, or it has waited too long: it is up to its writer. */
  hasFailed?: boolean
  /** It has found no server, and goes out when there is one again. */
  isCutOff?: boolean
  /** The session has ended when it was sent; after the sign-in it goes out once more. */
  hasEndedSession?: boolean
  /** The tab that sends it; another one takes it over when that is closed. */
  page?: string
}

interface Kind<Item> {
  /** How its keys begin. */
  key: keyof typeof LOSSES | `${typeof UNSENT_MARKS}${string}`
  /** Whether a stored item can be read. */
  isWhole(item: Item): unknown
  /** Where it belongs: what is written in one place goes out in this order. */
  placeOf(item: Item): Id
}

/** Whether what is stored is this item, and still up to this tab. */
const isSame = (stored: unknown, { createdAt, page }: Waiting) => {
  const left = stored as Waiting | undefined
  return left?.createdAt === createdAt && left.page === page
}

/** Keeps what waits of one kind over restarts, each by itself, for one of several tabs. */
export function createWaitingItems<Item extends Waiting>({ key: beginning, isWhole, placeOf }: Kind<Item>) {
  const items = reactive([]) as Item[]

  const keyOf = ({ cmId }: Waiting) => beginning + cmId
  const find = (cmId: Id) => items.find((item) => item.cmId === cmId)
  const store = (item: Item) => zvStorage.set(keyOf(item), toRaw(item))
  const drop = ({ cmId }: Waiting) => void items.splice(0, Infinity, ...items.filter((item) => item.cmId !== cmId))

  /** Gives the live form of the item. */
  function add(item: Item) {
    drop(item)
    items.push({ ...item, page: openPages.own() })
    const live = items.at(-1)!
    store(live)
    return live
  }

  /** Nobody needs to send it any more. It stays in sight until the app is closed, unless it is gone. */
  const forget = (item: Item) => zvStorage.set(keyOf(item), undefined)

  function remove(item: Item) {
    drop(item)
    forget(item)
  }

  /** False when it was deleted, and when something newer has taken its place. */
  const has = ({ cmId, createdAt }: Waiting) => find(cmId)?.createdAt === createdAt

  /** Notes what has become of an item, also when its session has ended meanwhile. */
  function change(item: Item, state: Partial<Waiting> | Partial<Omit<Item, keyof Waiting>>) {
    const held = find(item.cmId) ?? item
    if (held.createdAt !== item.createdAt) return
    Object.assign(held, state)
    if (isSame(zvStorage.p[keyOf(item)], held)) store(held) // else it was deleted, its writer has left, or another tab has it
  }

  /** Takes a stored item over once the tab that sends it is closed, or at once when that was an earlier run of this one. */
  function follow(key: string, found: () => void) {
    const stored = zvStorage.p[key] as Item | undefined
    if (!stored) return
    if (!isListOf([stored], (item) => item.cmId && isWhole(item))) return zvStorage.set(key, undefined)
    const hasLeft = watchSession()
    const take = () => {
      const left = zvStorage.p[key] as Item | undefined
      if (hasLeft() || !left || left.page !== stored.page || find(left.cmId)) return // or another tab was faster
      add(left)
      found()
    }
    if (stored.page === openPages.own()) return take()
    drop(stored) // written anew in the other tab
    openPages.whenGone(stored.page, take)
  }

  return {
    key: beginning,
    placeOf,
    /** Live. */
    all: () => items,
    /** In the order in which they were written. */
    of: (place: Id) =>
      items.filter((item) => placeOf(item) === place).toSorted((a, b) => a.createdAt.localeCompare(b.createdAt)),
    find,
    has,
    add,
    forget,
    remove,
    change,
    /** Brings back what an earlier run or session has left. `found` is called for each, also when another tab leaves it later. */
    restore(found: () => void) {
      items.splice(0)
      for (const key of Object.keys(zvStorage.p)) if (key.startsWith(beginning)) follow(key, found)
      zvStorage.onWrittenElsewhere(beginning, (rest) => openPages.own() && follow(beginning + rest, found))
    },
    /** Nobody may see those of the last user. */
    clear: () => void items.splice(0),
  }
}

export type WaitingItems<Item extends Waiting> = ReturnType<typeof createWaitingItems<Item>>
