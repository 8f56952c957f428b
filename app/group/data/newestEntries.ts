import { sameSession, watchSession } from '@/shell/session/sameSession'
import { appEvents } from '@/shell/events'
import { newestOnly } from '@/shell/newestOnly'
import { router } from '@/shell/router'
import { reportFailure } from '@/ui/modal/reportFailure'
import { groupStore } from './groupStore'
import { MessagesDataService } from './MessagesDataService'
import { loadingErrorEntry, toNewestEntry } from './newestEntry'

/** Something is new, but the dashboard that shows it wasn't on screen. */
let dirty = false

const ask = newestOnly(() => sameSession(MessagesDataService.listLatestMessagesForGroups()))

/** Loads the line under each group. */
async function load() {
  const isOver = watchSession()
  dirty = false
  try {
    const { latest } = (await ask()) ?? {}
    if (!latest) return
    groupStore.setMetaData({ alreadyInitializedLatestMessages: true })
    for (const wrapper of groupStore.list()) {
      const message = latest[wrapper.group.id]
      wrapper.newestEntry = message && toNewestEntry(message, groupStore.changed)
    }
  } catch (error) {
    if (isOver()) return
    dirty = true
    reportFailure(error, 'GroupCacheService: Error loading the newest messages')
    groupStore.setMetaData({ alreadyInitializedLatestMessages: false })
    // What is known stays: without a connection it is all that there is.
    for (const wrapper of groupStore.list()) wrapper.newestEntry ??= loadingErrorEntry()
  }
  groupStore.changed()
}

async function loadIfDirty() {
  if (dirty) await load()
}

function start() {
  appEvents.on('badges:groups', () => {
    if (router.currentRoute.value.name === 'home.main.dashboard') void load()
    else dirty = true
  })
  appEvents.on('message:new-message-sent', ({ activeGroupWrapper, newSentMessage }) => {
    const wrapper = groupStore.find(activeGroupWrapper.group.id)
    if (!wrapper) return
    wrapper.newestEntry = toNewestEntry(newSentMessage, groupStore.changed)
    groupStore.changed()
  })
  appEvents.on('app-admin-console-opened-or-closed', () => void load())
}

export const newestEntries = { start, load, loadIfDirty }
