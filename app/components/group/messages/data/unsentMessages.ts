import type { Id } from '../../../../common/records'
import { UserService } from '../../../../shell/session/UserService'
import { zvStorage } from '../../../../shell/storage/zvStorage'
import { MessageSendState, type CachedMessage } from './CachedMessage'

const KEY = 'unsentMessages'

interface Unsent {
  groupId: Id
  message: CachedMessage
}

let unsent: Unsent[] = []

/** Nothing is on its way any more after a restart: the user can send again what the server doesn't have. */
function restore() {
  const stored = (zvStorage.p[KEY] as Unsent[] | undefined) ?? []
  unsent = stored.filter(({ message }) => message.userId === UserService.getUserId())
  for (const { message } of unsent) if (message.state?.state === 'sending') message.state = MessageSendState.ERROR
  zvStorage.set(KEY, unsent)
}

/** Stored when this returns: the page may close at any time. */
function add(groupId: Id, message: CachedMessage) {
  unsent.push({ groupId, message })
  zvStorage.saveNow(KEY)
}

/** A message that comes back once, because the page closed just now, is recognised by its number. */
function remove(message: CachedMessage) {
  const index = unsent.findIndex((entry) => entry.message === message)
  if (index < 0) return
  unsent.splice(index, 1)
  zvStorage.changed(KEY)
}

function clear() {
  unsent = []
  zvStorage.set(KEY, unsent)
}

/** What the user has written and the server hasn't confirmed. No cache that is emptied takes these along. */
export const unsentMessages = {
  restore,
  add,
  remove,
  clear,
  groupOf: (message: CachedMessage) => unsent.find((entry) => entry.message === message)?.groupId,
  of: (groupId: Id) => unsent.flatMap((entry) => (entry.groupId === groupId ? [entry.message] : [])),
}
