import { sameSession, watchSession } from '@/shell/session/sameSession'
import { appEvents } from '@/shell/events'
import { newestOnly } from '@/shell/newestOnly'
import { router } from '@/shell/router'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { Id } from '@/shell/records'
import type { ChatMessage } from '../Group'
import type { GroupWrapper, NewestEntry } from '../GroupWrapper'
import { groupStore } from './groupStore'
import { MessagesDataService } from './MessagesDataService'
import { loadingErrorEntry, nameAuthor, newestEntryText, toNewestEntry } from './newestEntry'
import { olderPages } from './olderPages'

/** Stored, since the app can close before its start page is seen again. */
const setDirty = (hasUnshownNews: boolean) => groupStore.setMetaData({ hasUnshownNews })

/**
 * Whether a message is newer than its row: numbers and places come more rarely, and the new line would stand as if it
 * was read.
 */
const isAheadOfBadges = ({ newestBadgeDate }: GroupWrapper, message?: ChatMessage) =>
  Boolean(message && newestBadgeDate && message.creationDate > Date.parse(newestBadgeDate))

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
    let isAhead = false
    for (const wrapper of groupStore.list()) {
      const message = latest[wrapper.group.id]
      if (message && !newestEntryText(message)) {
        silent.push([wrapper, message])
        continue
      }
      wrapper.newestEntry = message && toNewestEntry(message, groupStore.changed)
      isAhead ||= isAheadOfBadges(wrapper, message)
    }
    if (isAhead) appEvents.send('refresh-badges')
    void lookFurtherBack(silent, isOver)
  } catch (error) {
    if (isOver()) return
    setDirty(true)
    reportFailure(error, 'GroupCacheService: Error loading the newest messages')
    groupStore.setMetaData({ alreadyInitializedLatestMessages: false })
    // What is known stays: without a connection it is all that there is.
    for (const wrapper of groupStore.list()) wrapper.newestEntry ??= loadingErrorEntry()
  }
  groupStore.changed()
}

/** Stored, an author is a copy that no longer follows the person. Older versions have stored the name alone: false then. */
function isNamedAnew(entry: NewestEntry) {
  if (entry.author?.userId) void nameAuthor(entry, entry.author.userId, groupStore.changed)
  return !entry.author || Boolean(entry.author.userId)
}

/** Counts the searches. One that a newer one has followed gives way to it: its line would be an older one. */
let searches = 0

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

async function loadIfDirty() {
  if (groupStore.metaData().hasUnshownNews) await load()
}

function start() {
  appEvents.on('badges:groups', () => {
    setDirty(true)
    // Hundreds of groups can change at once, as after a night offline: one request is for all of them.
    if (router.currentRoute.value.name === 'home.main.dashboard') queueMicrotask(() => void loadIfDirty())
  })
  appEvents.on('message:new-message-sent', ({ activeGroupWrapper, newSentMessage }) =>
    show(activeGroupWrapper.group.id, newSentMessage),
  )
  appEvents.on('update:new-message-entry', ({ groupWrapper, message }) => {
    setDirty(true) // a load under way can lack it
    if (message) show(groupWrapper.group.id, message)
  })
  appEvents.on('app-admin-console-opened-or-closed', () => void load())
}

export const newestEntries = { start, load, loadIfDirty }
