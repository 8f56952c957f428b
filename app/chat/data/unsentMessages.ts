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

/** The live messages, by their keys. What is stored are copies from when they were written. */
const unsent = new Map<string, Unsent>()

const copyOf = (entry: Unsent) => JSON.parse(JSON.stringify(entry)) as Unsent

/**
 * Takes over what is stored of the user. Nothing is on its way any more after a restart: the user can send again what the
 * server doesn't have. Messages of this page stay the same objects, since their files hang on them.
 */
function restore() {
  for (const key of unsent.keys()) if (!(key in zvStorage.p)) unsent.delete(key)
  for (const key of Object.keys(zvStorage.p).filter((name) => name.startsWith(KEY))) {
    const entry = unsent.get(key) ?? copyOf(zvStorage.p[key] as Unsent)
    entry.message.state = MessageSendState.ERROR
    if (entry.message.userId === UserService.getUserId()) unsent.set(key, entry)
  }
}

/** Stored when this returns: the page may close at any time. */
function add(groupId: Id, message: CachedMessage) {
  const key = `${KEY}${groupId}/${message.cmId}`
  unsent.set(key, { groupId, message })
  zvStorage.set(key, copyOf({ groupId, message }))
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
  remove(message: CachedMessage) {
    const [key] = find(message) ?? []
    if (key) forget(key)
  },
  groupOf: (message: CachedMessage) => find(message)?.[1].groupId,
  of: (groupId: Id) => [...unsent.values()].flatMap((entry) => (entry.groupId === groupId ? [entry.message] : [])),
}
