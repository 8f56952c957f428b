import { caches } from '@/shell/caches'
import type { Id } from '@/shell/records'
import { sameSession } from '@/shell/session/sameSession'
import { appEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'
import type { Group } from '../Group'
import type { GroupWrapper } from '../GroupWrapper'
import { GroupDataService } from './GroupDataService'
import { mergeGroup } from './groupDerivation'
import { groupStore, type Reading } from './groupStore'
import { newestEntries } from './newestEntries'

type ListLoad = Promise<GroupWrapper[]>
let running: ListLoad | undefined
/** The load after the running one, for everybody who has asked meanwhile: that one can have been answered before. */
let next: ListLoad | undefined
/** The list counts as loaded when these are over, too. */
let awaited: Promise<unknown>[] = []

/** Loads all groups. `refreshing` shows that over a list that is there. */
function loadGroupList(refreshing = false, until?: Promise<unknown>): ListLoad {
  if (!UserService.signedIn()) return Promise.resolve(groupStore.list())
  if (!groupStore.list().length) groupStore.setMetaData({ groupsLoadingState: 'groups_loading' })
  else if (refreshing) groupStore.setMetaData({ groupsLoadingState: 'groups_refreshing' })
  if (until) awaited.push(until.catch(() => undefined))
  if (!running) return begin()
  return (next ??= sameSession(running.catch(() => undefined)).then(begin))
}

function begin(): ListLoad {
  const load = requestList()
  next = undefined
  running = load
  const end = () => {
    if (running === load && !next) running = undefined
  }
  load.then(end, end)
  return load
}

async function requestList() {
  const session = UserService.getSession()
  const reading = groupStore.startReading()
  const wasEmpty = !groupStore.list().length
  try {
    take(await sameSession(GroupDataService.loadGroups()), reading)
  } catch (error) {
    if (session !== UserService.getSession()) throw error
    if (!ServerErrorService.handleError(error, true))
      zvRemoteLogger.error('GroupCacheService: Error loading groups', error)
    groupStore.setMetaData({ groupsLoadingState: wasEmpty ? 'groups_loading_error' : 'groups_refreshing_error' })
    throw error
  }
  appEvents.send('refresh-badges')
  void complete(session)
  return groupStore.list()
}

/** What has changed since the request left is newer than the answer. */
function take(groups: Group[], reading: Reading) {
  if (!Array.isArray(groups)) throw new Error('The answer is no list of groups') // else all groups would be gone
  const ids = new Set<Id>()
  for (const group of groups) {
    if (!group.id) {
      zvRemoteLogger.error('GroupCacheService: Group without id loaded from server: ', group)
      continue
    }
    ids.add(group.id)
    if (groupStore.isNews(group.id, reading)) mergeGroup(group, { reading })
  }
  const gone = groupStore.list().filter(({ group }) => !ids.has(group.id) && groupStore.isNews(group.id, reading))
  for (const { group } of gone) leaveGroupOnScreen(group.id)
  groupStore.setMetaData({ userId: UserService.getUserId() ?? undefined })
}

async function complete(session: number) {
  await Promise.all(awaited.splice(0))
  if (session !== UserService.getSession()) return
  if (!next) groupStore.setMetaData({ groupsLoadingState: 'groups_loaded' })
  if (!groupStore.metaData().alreadyInitializedLatestMessages) await newestEntries.load()
}

/** Takes a group off this device, with all that is stored of it. */
function removeGroupLocally(groupId: Id) {
  groupStore.remove(groupId)
  appEvents.send('group:clearcache', { groupId })
  const files = caches.ZvFileCacheService
  void Promise.allSettled([files?.clearGroupCacheForDocuments(groupId), files?.clearGroupCacheForImages(groupId)])
}

/** As `removeGroupLocally`; whoever is looking at the group is led home. */
function leaveGroupOnScreen(groupId: Id) {
  if (groupId === groupStore.activeId()) {
    groupStore.setActive(undefined)
    appEvents.send('navigate-request:home')
  }
  removeGroupLocally(groupId)
}

export const groupLoading = {
  loadGroupList,
  /** For those who don't wait: failures are logged and shown by the loading state. */
  reloadList: (refreshing?: boolean) => loadGroupList(refreshing).catch(() => undefined),
  isRunning: () => Boolean(running),
  /** Settles when the running load has, if there is one; never fails. */
  settled: () => (next ?? running ?? Promise.resolve()).catch(() => undefined),
  removeGroupLocally,
  dropGroup(groupId: Id, reload: boolean) {
    leaveGroupOnScreen(groupId)
    if (reload) void groupLoading.reloadList(true)
  },
  /** Loads that still run belong to nobody any more. */
  forget() {
    running = next = undefined
    awaited = []
  },
}
