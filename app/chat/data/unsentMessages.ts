import { reactive, shallowRef, watch } from 'vue'
import type { Group } from '@/group/Group'
import type { Id, Ms } from '@/shell/records'
import { openPages } from '@/shell/session/openPages'
import { UserService } from '@/shell/session/UserService'
import { UNSENT_MESSAGES as KEY } from '@/shell/storage/keys'
import { isListOf } from '@/shell/storage/storedState'
import { zvStorage } from '@/shell/storage/zvStorage'
import { MessageSendState, type CachedMessage } from './CachedMessage'
import { hasFailed, isLate, isWaiting, waitsForLine } from './messageRules'

interface Unsent {
  groupId: Id
  /** Whether the group is a chat. */
  rapid?: boolean
  message: CachedMessage
  /** The tab that sends it; the others take it over when that one is closed. */
  page?: string
  /** When that tab has last told of it: browsers put pages to sleep, and some files take long. */
  toldAt?: Ms
}

/** What the chats have to do when other tabs change what is still to be sent. */
interface Reactions {
  /** The messages of a chat are others, or in other states. */
  changed(groupId: Id): void
  /** Their tab is closed, or can't reach the server: it is up to this one. */
  found(groupId: Id): void
  /** It was sent or deleted. */
  gone(groupId: Id, message: CachedMessage): void
}

/** The live messages, by their keys: all that this tab sends, and what the others couldn't. What is stored are copies. */
const unsent = new Map<string, Unsent>()
/** The other tabs that send messages. */
const others = new Set<string | undefined>()
let tell: Reactions = { changed() {}, found() {}, gone() {} }
/** The chats in which a message of the user could not be sent, by this tab or another, or waits for a line. */
const stuckIn = shallowRef<ReadonlyMap<Id, 'failed' | 'waiting'>>(new Map())

/** How far a file has come is true only of the upload that runs. */
const copyOf = (entry: Unsent) =>
  JSON.parse(
    JSON.stringify(entry, (key, value: unknown) => (/^upload(InP|P)rogress/.test(key) ? undefined : value)),
  ) as Unsent

/** Each message is stored by itself: what another tab of the browser writes stays untouched. */
const stored = () => Object.entries(zvStorage.p).filter(([key]) => key.startsWith(KEY)) as (readonly [string, Unsent])[]

function findStuck() {
  const messages = stored().filter(([, entry]) => isOfUser(entry))
  const waiting = messages.filter(([, { message }]) => waitsForLine(message))
  const failed = messages.filter(([, { message }]) => hasFailed(message) && !waitsForLine(message))
  stuckIn.value = new Map([
    ...waiting.map(([, { groupId }]) => [groupId, 'waiting'] as const),
    ...failed.map(([, { groupId }]) => [groupId, 'failed'] as const),
  ])
}

/** One that is damaged would hold up the others, and nobody could send or delete it. */
function dropDamaged() {
  const isWhole = ({ groupId, message }: Unsent) => groupId && message.id
  for (const [key, entry] of stored()) if (!isListOf([entry], isWhole)) zvStorage.set(key, undefined)
}

/** Takes over what is stored of the user. Messages of this tab stay the same objects, since their files hang on them. */
function restore() {
  dropDamaged()
  for (const key of unsent.keys()) if (!(key in zvStorage.p)) unsent.delete(key)
  for (const page of new Set(stored().map(([, entry]) => entry.page))) follow(page)
  for (const [key] of stored()) showOther(key)
  findStuck()
}

const isOwn = (key: string) => unsent.has(key) && unsent.get(key)!.page === openPages.own()
const isOfUser = ({ message }: Unsent) => message.userId === UserService.getUserId()

function follow(page?: string) {
  const takeAll = () => take((entry) => entry.page === page)
  if (page === openPages.own()) return takeAll()
  if (others.has(page)) return
  others.add(page)
  openPages.whenGone(page, () => {
    others.delete(page)
    takeAll()
  })
}

/** Another tab has changed a message. What it is just sending arrives in a moment. */
function hear(key: string) {
  const entry = zvStorage.p[key] as Unsent | undefined
  const held = unsent.get(key)
  if (entry?.page) follow(entry.page)
  if (entry && (held || hasFailed(entry.message))) showOther(key)
  if (!entry && held) {
    unsent.delete(key)
    tell.gone(held.groupId, held.message)
  }
  findStuck()
}

/** Whoever misses a message in the chat writes it again. */
function showOther(key: string) {
  if (!isOfUser(zvStorage.p[key] as Unsent) || (isOwn(key) && isWaiting(unsent.get(key)!.message))) return
  const entry = read(key, MessageSendState.SENDING_ELSEWHERE)
  unsent.set(key, entry)
  tell.changed(entry.groupId)
}

/** A message stays the same object, whichever tab has changed it: its chat shows it. */
function read(key: string, waiting: MessageSendState): Unsent {
  const entry = copyOf(zvStorage.p[key] as Unsent)
  const message = unsent.get(key)?.message ?? entry.message
  // What was on its way when its tab was closed can be late by now.
  const isLeft = waiting === MessageSendState.SENDING && !hasFailed(entry.message) && isLate(entry.message)
  const state = isLeft || hasFailed(entry.message) ? MessageSendState.ERROR : waiting
  Object.assign(reactive(message), entry.message, { state }, isLeft && { isCutOff: true })
  return { ...entry, message }
}

/** Messages that have failed wait for the user; the others were waiting when their tab was closed, and still are. */
function take(isMeant: (entry: Unsent) => boolean) {
  const found = stored().filter(([key, entry]) => !isOwn(key) && isOfUser(entry) && isMeant(entry))
  for (const [key] of found) put(key, read(key, MessageSendState.SENDING))
  new Set(found.map(([, { groupId }]) => groupId)).forEach((groupId) => tell.found(groupId))
}

/** Stores a message before it returns: the page may close at any time. */
function put(key: string, unsentOne: Unsent) {
  const entry = { ...unsentOne, page: openPages.own(), toldAt: Date.now() }
  unsent.set(key, entry)
  zvStorage.set(key, copyOf(entry))
  findStuck()
}

const keyOf = (groupId: Id, cmId: CachedMessage['cmId']) => `${KEY}${groupId}/${cmId}`
const add = ({ id, rapid }: Group, message: CachedMessage) =>
  put(keyOf(id, message.cmId), { groupId: id, rapid, message })

/** Stores what has changed about a message, if it is one of these. */
function changed(message: CachedMessage) {
  const [key, entry] = find(message) ?? []
  if (key) put(key, entry!)
}

const find = (message: CachedMessage) => [...unsent].find(([, entry]) => entry.message === message)

/** What the user has written here and the server hasn't confirmed. No cache that is emptied takes these along. */
export const unsentMessages = {
  restore,
  followOtherTabs(reactions: Reactions) {
    tell = reactions
    zvStorage.onWrittenElsewhere(KEY, (rest) => hear(KEY + rest))
  },
  /** This tab reaches the server. What another one couldn't send is up to it, unless that one has just begun again. */
  takeFailed: () => openPages.inTurn('unsent-messages', () => take(({ message }) => hasFailed(message))),
  add,
  changed,
  remove(message: CachedMessage) {
    const [key] = find(message) ?? []
    if (!key) return
    unsent.delete(key)
    zvStorage.set(key, undefined)
    findStuck()
  },
  /** Whether it is up to this tab to send it when there is a server again. */
  isOwn: (message: CachedMessage) => isOwn(find(message)?.[0] ?? ''),
  /** When another tab has last told of an older message that it is sending in the same chat. */
  olderElsewhereSince(groupId: Id, { creationDate }: CachedMessage) {
    const isSent = (entry: Unsent) =>
      isOfUser(entry) && !hasFailed(entry.message) && entry.message.creationDate < creationDate
    const isElsewhere = ({ page }: Unsent) => page && page !== openPages.own()
    const older = stored().filter(([, entry]) => entry.groupId === groupId && isElsewhere(entry) && isSent(entry))
    return Math.max(...older.map(([, { toldAt = 0 }]) => toldAt))
  },
  /** Resolves when something about these messages has changed, here or in another tab. */
  nextChange: () => new Promise((resolve) => watch(stuckIn, resolve, { once: true })),
  groupOf: (message: CachedMessage) => find(message)?.[1].groupId,
  /** Whether a draft has become a message, here or in another tab. */
  cameFrom: (groupId: Id, cmId: string | undefined, content: string) =>
    (zvStorage.p[keyOf(groupId, cmId)] as Unsent | undefined)?.message.content === content,
  /** Whether a message is one of these, in any tab. */
  isOneOf: (groupId: Id, cmId: CachedMessage['cmId']) => keyOf(groupId, cmId) in zvStorage.p,
  /** Whether some wait for a line, in any chat. */
  areWaiting: () => [...stuckIn.value.values()].includes('waiting'),
  /** Whether something of the user has failed in a chat, else whether something waits there for a line. */
  stuckIn: (groupId: Id) => stuckIn.value.get(groupId),
  /** The groups with such messages, and whether each is a chat. */
  groups: () => new Map([...unsent.values()].map(({ groupId, rapid }) => [groupId, rapid])),
  /** In the order in which they were written. */
  of: (groupId: Id) =>
    [...unsent.values()]
      .flatMap((entry) => (entry.groupId === groupId ? [entry.message] : []))
      .toSorted((a, b) => a.creationDate - b.creationDate),
}
