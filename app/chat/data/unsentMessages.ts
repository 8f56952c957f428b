import type { Id } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { zvStorage } from '@/shell/storage/zvStorage'
import { MessageSendState, type CachedMessage } from './CachedMessage'

/** Each message is stored by itself: what another tab of the browser writes stays untouched. */
const KEY = 'unsentMessages/'

interface Unsent {
  groupId: Id
  message: CachedMessage
}

/** The live messages, by their keys, in the order in which they were written. What is stored are copies. */
const unsent = new Map<string, Unsent>()

const copyOf = (entry: Unsent) => JSON.parse(JSON.stringify(entry)) as Unsent

/** Messages that have failed wait for the user; the others were waiting when the page closed, and still are. */
function restore() {
  unsent.clear()
  const keys = Object.keys(zvStorage.p).filter((name) => name.startsWith(KEY))
  const entries = keys.map((key) => [key, copyOf(zvStorage.p[key] as Unsent)] as const)
  for (const [key, entry] of entries.toSorted(([, a], [, b]) => a.message.creationDate - b.message.creationDate)) {
    const { message } = entry
    message.state = message.state?.state === 'error' ? MessageSendState.ERROR : MessageSendState.SENDING
    if (message.userId === UserService.getUserId()) unsent.set(key, entry)
    else zvStorage.set(key, undefined)
  }
}

/** Stored when this returns: the page may close at any time. */
function add(groupId: Id, message: CachedMessage) {
  const key = `${KEY}${groupId}/${message.cmId}`
  unsent.set(key, { groupId, message })
  zvStorage.set(key, copyOf({ groupId, message }))
}

/** Stores what has changed about a message, if it is one of these. */
function changed(message: CachedMessage) {
  const [key, entry] = find(message) ?? []
  if (key) zvStorage.set(key, copyOf(entry!))
}

const find = (message: CachedMessage) => [...unsent].find(([, entry]) => entry.message === message)

function forget(key: string) {
  unsent.delete(key)
  zvStorage.set(key, undefined)
}

/** What the user has written and the server hasn't confirmed. No cache that is emptied takes these along. */
export const unsentMessages = {
  restore,
  add,
  changed,
  remove(message: CachedMessage) {
    const [key] = find(message) ?? []
    if (key) forget(key)
  },
  clear: () => [...unsent.keys()].forEach(forget),
  groupOf: (message: CachedMessage) => find(message)?.[1].groupId,
  groupIds: () => new Set([...unsent.values()].map(({ groupId }) => groupId)),
  /** In the order in which they were written. */
  of: (groupId: Id) => [...unsent.values()].flatMap((entry) => (entry.groupId === groupId ? [entry.message] : [])),
}
