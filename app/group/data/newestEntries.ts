import { sameSession, watchSession } from '@/shell/session/sameSession'
import { appEvents, type AppEvents } from '@/shell/events'
import { newestOnly } from '@/shell/newestOnly'
import { router } from '@/shell/router'
import { inPace, singleFlight } from '@/shell/singleFlight'
import { createTurns } from '@/shell/update/intervals'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { Id } from '@/shell/records'
import type { ChatMessage } from '../Group'
import type { GroupWrapper, NewestEntry } from '../GroupWrapper'
import { findDeleted } from './findDeleted'
import * as groupStore from './groupStore'
import { MessagesDataService } from './MessagesDataService'
import { loadingErrorEntry, nameAuthor, newestEntryText, toNewestEntry } from './newestEntry'
import { olderPages } from './olderPages'

/** Stored, since the app can close before its start page is seen again. */
const setDirty = (hasUnshownNews: boolean) => groupStore.setMetaData({ hasUnshownNews })

/**
 * Whether a message is newer than its row: numbers and places come more rarely, and the new line would stand as if it
 * was read. A chat that the user has begun on another device has no row yet.
 */
function isAheadOfBadges(message?: ChatMessage, wrapper?: GroupWrapper) {
  if (!message) return false
  if (wrapper && !(message.creationDate > Date.parse(wrapper.newestBadgeDate ?? ''))) return false
  const isNews = !wereAhead.has(message.id)
  wereAhead.add(message.id)
  return isNews
}
/** The badges were loaded for these: where they stay behind, nobody asks again and again. */
const wereAhead = new Set<Id>()

/** Where a line comes from: the group and its message. */
type Line = readonly [groupId: Id, messageId: Id]

/** A message that is neither the newest one of its group nor older than that was deleted, or is on its way there. */
const isMissing = ({ id, creationDate }: NonNullable<NewestEntry['message']>, newest?: ChatMessage) =>
  id !== newest?.id && creationDate >= (newest?.creationDate ?? 0)

const ask = newestOnly(() => sameSession(MessagesDataService.listLatestMessagesForGroups()))

/** Loads the line under each group. */
async function load() {
  const isOver = watchSession()
  setDirty(false)
  try {
    const { latest } = (await ask()) ?? {}
    if (!latest) return
    // After a sign-in the start page can ask for the lines before the groups are there. It asks again then.
    groupStore.setMetaData({ alreadyInitializedLatestMessages: groupStore.list().length > 0 })
    const silent: [GroupWrapper, ChatMessage][] = []
    const missing: Line[] = []
    const isListLoaded = Boolean(groupStore.metaData().userId)
    const unknown = Object.keys(latest).filter((id) => isListLoaded && !groupStore.find(id))
    let isAhead = unknown.filter((id) => isAheadOfBadges(latest[id])).length > 0
    for (const wrapper of groupStore.list()) {
      const message = latest[wrapper.group.id]
      const before = wrapper.newestEntry
      if (before?.message && isMissing(before.message, message)) missing.push([wrapper.group.id, before.message.id])
      if (message && !newestEntryText(message)) {
        silent.push([wrapper, message])
        continue
      }
      if (isAheadOfBadges(message, wrapper)) isAhead = true
      if (message && before?.until === message.id && isNamedAnew(before)) continue
      wrapper.newestEntry = message && toNewestEntry(message, groupStore.changed)
      groupStore.changed()
    }
    if (isAhead) appEvents.send('refresh-badges', 'in pace')
    searching = lookFurtherBack(silent, isOver)
    void tellOfDeleted(missing)
  } catch (error) {
    if (isOver()) return
    setDirty(true)
    reportFailure(error, 'GroupCacheService: Error loading the newest messages')
    groupStore.setMetaData({ alreadyInitializedLatestMessages: false })
    // What is known stays: without a connection it is all that there is.
    for (const wrapper of groupStore.list()) wrapper.newestEntry ??= loadingErrorEntry()
    groupStore.changed()
  }
}

/** The chats hold these messages as well. */
async function tellOfDeleted(lines: Line[]) {
  try {
    for (const [groupId, messageId] of lines) {
      const messageIds = await findDeleted(groupId, [messageId])
      if (messageIds.length) appEvents.send('update:deleted-message-entry', { groupId, messageIds })
    }
  } catch (error) {
    reportFailure(error, 'GroupCacheService: Error looking for deleted messages')
  }
}

const inTurn = createTurns(([groupId]: Line) => groupId)
/** For a start page that somebody is looking at: no badge tells of what was deleted. */
const looks = singleFlight(async () => {
  await load()
  await searching
  // Behind a newest message without a line the answer says nothing of the one that is shown: these are asked for in turn.
  const lines = groupStore.list().flatMap(({ group, newestEntry }): Line[] => {
    const { message, until } = newestEntry ?? {}
    return message && message.id !== until ? [[group.id, message.id]] : []
  })
  const { item: line, rest } = inTurn(lines)
  if (line) await tellOfDeleted([line])
  return rest
})

/**
 * Stored, an author is a copy that no longer follows the person, or is missing: the app was closed before the answer. Older
 * versions haven't stored whose line it is: false then.
 */
function isNamedAnew(entry: NewestEntry) {
  const { userId } = entry.message ?? {}
  if (userId) void nameAuthor(entry, userId, groupStore.changed)
  return !entry.text || Boolean(userId)
}

/** Counts the searches. One that a newer one has followed gives way to it: its line would be an older one. */
let searches = 0
let searching: Promise<void> | undefined

/** Finds the line of groups whose newest message has none, as when somebody has joined: the last that there was. */
async function lookFurtherBack(silent: [GroupWrapper, ChatMessage][], hasLeft: () => boolean) {
  const search = ++searches
  const isOver = () => hasLeft() || search !== searches
  for (const [wrapper, { id }] of silent) {
    if (isOver()) return
    const before = wrapper.newestEntry
    if (before?.until === id && isNamedAnew(before)) continue
    const line = await lineBefore(wrapper.group.id, id, before).catch(() => undefined)
    if (!line || isOver() || wrapper.newestEntry !== before) continue // the old line stays, or a newer one has come
    wrapper.newestEntry = line
    wrapper.newestEntry.until = id
    groupStore.changed()
  }
}

/**
 * Finds the last line before a message. The search ends where the one for the `known` line has begun: thousands of
 * answers to an event aren't read again.
 */
async function lineBefore(groupId: Id, messageId: Id, known?: NewestEntry): Promise<NewestEntry> {
  for await (const { page } of olderPages(groupId, messageId)) {
    const message = page.findLast(newestEntryText)
    if (message) return toNewestEntry(message, groupStore.changed)
    if (known && page.some(({ id }) => id === known.until)) return known
  }
  return { text: '' }
}

/** A message has just come or was sent. */
function show(groupId: Id, message: ChatMessage) {
  const wrapper = groupStore.find(groupId)
  if (!wrapper || !newestEntryText(message)) return
  wrapper.newestEntry = toNewestEntry(message, groupStore.changed)
  groupStore.changed()
}

function forget({ groupId, messageIds }: AppEvents['update:deleted-message-entry']) {
  const wrapper = groupStore.find(groupId)
  if (!wrapper?.newestEntry?.message || !messageIds.includes(wrapper.newestEntry.message.id)) return
  wrapper.newestEntry = undefined
  groupStore.changed()
  loadSoon()
}

async function loadIfDirty() {
  if (groupStore.metaData().hasUnshownNews) await load()
}

const loadInPace = inPace(loadIfDirty)

/** Loads the lines now if they are on screen, else when they are seen again. */
function loadSoon() {
  setDirty(true)
  // Hundreds of groups can change at once, as after a night offline: one request is for all of them.
  if (router.currentRoute.value.name === 'home.main.dashboard') queueMicrotask(loadInPace)
}

function start() {
  appEvents.on('badges:groups', loadSoon)
  appEvents.on('update:deleted-message-entry', forget)
  appEvents.on('message:new-message-sent', ({ activeGroupWrapper, newSentMessage }) =>
    show(activeGroupWrapper.group.id, newSentMessage),
  )
  appEvents.on('update:new-message-entry', ({ groupWrapper, message }) => {
    setDirty(true) // a load under way can lack it
    if (message) show(groupWrapper.group.id, message)
  })
  appEvents.on('app-admin-console-opened-or-closed', () => void load())
}

export const newestEntries = { start, load, loadIfDirty, look: looks.join }
