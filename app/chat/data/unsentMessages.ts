import { shallowRef } from 'vue'
import type { Id } from '@/shell/records'
import { openPages } from '@/shell/session/openPages'
import { UserService } from '@/shell/session/UserService'
import { zvStorage } from '@/shell/storage/zvStorage'
import { MessageSendState, type CachedMessage } from './CachedMessage'

/** Each message is stored by itself: what another tab of the browser writes stays untouched. */
const KEY = 'unsentMessages/'

interface Unsent {
  groupId: Id
  message: CachedMessage
  /** The tab that sends it; the others take it over when that one is closed. */
  page?: string
}

/** The live messages of this tab, by their keys. What is stored are copies. */
const unsent = new Map<string, Unsent>()
/** The other tabs that send messages. */
const others = new Set<string | undefined>()
let tellFound: (groupId: Id) => void = () => {}
/** The chats in which a message of the user could not be sent, by this tab or another. */
const failedIn = shallowRef<ReadonlySet<Id>>(new Set())

const copyOf = (entry: Unsent) => JSON.parse(JSON.stringify(entry)) as Unsent

const stored = () => Object.entries(zvStorage.p).filter(([key]) => key.startsWith(KEY)) as (readonly [string, Unsent])[]

function findFailed() {
  const userId = UserService.getUserId()
  const failed = stored().filter(([, { message }]) => message.userId === userId && message.state?.state === 'error')
  failedIn.value = new Set(failed.map(([, { groupId }]) => groupId))
}

/** Takes over what is stored of the user. Messages of this tab stay the same objects, since their files hang on them. */
function restore() {
  for (const key of unsent.keys()) if (!(key in zvStorage.p)) unsent.delete(key)
  for (const page of new Set(stored().map(([, entry]) => entry.page))) follow(page)
  findFailed()
}

function follow(page?: string) {
  if (page === openPages.own()) return takeFrom(page)
  if (others.has(page)) return
  others.add(page)
  openPages.whenGone(page, () => {
    others.delete(page)
    takeFrom(page)
  })
}

/** Messages that have failed wait for the user; the others were waiting when their tab was closed, and still are. */
function takeFrom(page?: string) {
  const userId = UserService.getUserId()
  const found = stored().filter(([key, entry]) => entry.page === page && !unsent.has(key))
  const groupIds = new Set<Id>()
  for (const [key, entry] of found) {
    if (entry.message.userId !== userId) continue
    const { groupId, message } = copyOf(entry)
    message.state = message.state?.state === 'error' ? MessageSendState.ERROR : MessageSendState.SENDING
    put(key, { groupId, message })
    groupIds.add(groupId)
  }
  groupIds.forEach((groupId) => tellFound(groupId))
}

/** Stores a message before it returns: the page may close at any time. */
function put(key: string, entry: Unsent) {
  unsent.set(key, entry)
  zvStorage.set(key, copyOf({ ...entry, page: openPages.own() }))
  findFailed()
}

const keyOf = (groupId: Id, cmId: CachedMessage['cmId']) => `${KEY}${groupId}/${cmId}`
const add = (groupId: Id, message: CachedMessage) => put(keyOf(groupId, message.cmId), { groupId, message })

/** Stores what has changed about a message, if it is one of these. */
function changed(message: CachedMessage) {
  const [key, entry] = find(message) ?? []
  if (key) put(key, entry!)
}

const find = (message: CachedMessage) => [...unsent].find(([, entry]) => entry.message === message)

/** What the user has written here and the server hasn't confirmed. No cache that is emptied takes these along. */
export const unsentMessages = {
  restore,
  /** Calls back for each chat with messages of a tab that was closed. */
  followOtherTabs(found: (groupId: Id) => void) {
    tellFound = found
    zvStorage.onWrittenElsewhere(KEY, (rest) => {
      const entry = zvStorage.p[KEY + rest] as Unsent | undefined
      if (entry?.page) follow(entry.page)
      findFailed()
    })
  },
  add,
  changed,
  remove(message: CachedMessage) {
    const [key] = find(message) ?? []
    if (!key) return
    unsent.delete(key)
    zvStorage.set(key, undefined)
    findFailed()
  },
  groupOf: (message: CachedMessage) => find(message)?.[1].groupId,
  /** Whether a draft has become a message, here or in another tab. */
  cameFrom: (groupId: Id, cmId: string | undefined, content: string) =>
    (zvStorage.p[keyOf(groupId, cmId)] as Unsent | undefined)?.message.content === content,
  areThere: () => stored().length > 0,
  hasFailedIn: (groupId: Id) => failedIn.value.has(groupId),
  groupIds: () => new Set([...unsent.values()].map(({ groupId }) => groupId)),
  /** In the order in which they were written. */
  of: (groupId: Id) =>
    [...unsent.values()]
      .flatMap((entry) => (entry.groupId === groupId ? [entry.message] : []))
      .toSorted((a, b) => a.creationDate - b.creationDate),
}
