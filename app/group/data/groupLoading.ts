import { caches } from '@/shell/caches'
import type { Id } from '@/shell/records'
import { sameSession, watchSession } from '@/shell/session/sameSession'
import { appEvents } from '@/shell/events'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'
import { singleFlight } from '@/shell/singleFlight'
import { createUnwanted } from '@/shell/unwanted'
import { t } from '@/shell/languages/texts'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { showToast } from '@/ui/notices/toasts'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { Group } from '../Group'
import type { GroupWrapper } from '../GroupWrapper'
import { GroupDataService } from './GroupDataService'
import { mergeGroup } from './groupDerivation'
import * as groupStore from './groupStore'
import type { Reading } from './groupStore'
import { newestEntries } from './newestEntries'

/** The list counts as loaded when these promises are over, too. */
let awaited: Promise<unknown>[] = []
/** Counts the requests for the list: when one comes after a load has begun, another load follows it. */
let asked = 0

const loads = singleFlight(async (isOver) => {
  const reading = groupStore.startReading()
  const wasEmpty = !groupStore.list().length
  const askedBefore = asked
  try {
    take(await sameSession(GroupDataService.loadGroups()), reading)
  } catch (error) {
    if (isOver()) throw error
    reportFailure(error, 'GroupCacheService: Error loading groups')
    groupStore.setMetaData({ groupsLoadingState: wasEmpty ? 'groups_loading_error' : 'groups_refreshing_error' })
    throw error
  }
  appEvents.send('refresh-badges')
  void complete(isOver, askedBefore)
  return groupStore.list()
})

/** Loads all groups. `refreshing` shows that over a list that is there. */
export function loadGroupList(refreshing = false, until?: Promise<unknown>): Promise<GroupWrapper[]> {
  if (!UserService.signedIn()) return Promise.resolve(groupStore.list())
  if (!groupStore.list().length) groupStore.setMetaData({ groupsLoadingState: 'groups_loading' })
  else if (refreshing) groupStore.setMetaData({ groupsLoadingState: 'groups_refreshing' })
  if (until) awaited.push(until.catch(() => undefined))
  asked++
  return loads.joinNext()
}

/** Takes over a list from the server. What has changed since the request left is newer than the answer. */
function take(groups: Group[], reading: Reading) {
  if (!Array.isArray(groups)) throw new Error('The answer is no list of groups') // else all groups would be gone
  const ids = new Set<Id>()
  for (const group of groups) {
    if (!group.id) {
      zvRemoteLogger.error('GroupCacheService: Group without id loaded from server: ', group)
      continue
    }
    ids.add(group.id)
    if (groupStore.isNews(group.id, reading)) mergeGroup(group, { reading, isHidden: false })
  }
  const gone = groupStore.list().filter(({ group }) => !ids.has(group.id) && groupStore.isNews(group.id, reading))
  for (const wrapper of gone)
    if (!isInChat(wrapper)) leaveGroupOnScreen(wrapper.group.id)
    else if (!wrapper.isHidden) hideHere(wrapper)
  groupStore.setMetaData({ userId: UserService.getUserId() ?? undefined })
}

async function complete(isOver: () => boolean, askedBefore: number) {
  await Promise.all(awaited.splice(0))
  if (isOver()) return
  if (asked === askedBefore) groupStore.setMetaData({ groupsLoadingState: 'groups_loaded' })
  if (!groupStore.metaData().alreadyInitializedLatestMessages) await newestEntries.load()
}

/** Tells a chat that is only hidden from one that is gone: everybody in a chat owns it. */
const isInChat = ({ group }: GroupWrapper) => Boolean(group.rapid && UserService.isGroupOwner(group.id))

/** Takes a group off this device, with all that is stored of it. */
export function removeGroupLocally(groupId: Id) {
  groupStore.remove(groupId)
  clearContent(groupId)
}

function clearContent(groupId: Id) {
  appEvents.send('group:clearcache', { groupId })
  const files = caches.ZvFileCacheService
  void Promise.allSettled([files?.clearGroupCacheForDocuments(groupId), files?.clearGroupCacheForImages(groupId)])
}

const unwanted = createUnwanted()

/** Whoever is looking at the group is led home and told why. */
function leaveScreen(groupId: Id) {
  if (groupId !== groupStore.activeId()) return
  const wrapper = groupStore.find(groupId)
  groupStore.setActive(undefined)
  appEvents.send('navigate-request:home')
  if (wrapper && !unwanted.has(groupId)) void tellWhy(wrapper)
}

/** The organisation can have switched such groups off since the app has asked for its settings: menus follow then, too. */
async function tellWhy(wrapper: GroupWrapper) {
  const isOver = watchSession()
  await TenantConfigurationService.refreshTenantProperties().catch(() => undefined) // has been logged
  // Else nobody is put out of a chat: the user has hidden or left it on another device.
  if (isOver() || (wrapper.group.rapid && !groupStore.isOff(wrapper))) return
  showToast('warning', t('in-app-notification.group_gone', { groupName: wrapper.displayName }))
}

function leaveGroupOnScreen(groupId: Id) {
  leaveScreen(groupId)
  removeGroupLocally(groupId)
}

/** Takes a chat off the lists. */
export function hideHere(wrapper: GroupWrapper) {
  const { id } = wrapper.group
  leaveScreen(id)
  groupStore.noteChange(id)
  wrapper.isHidden = true
  groupStore.changed()
  clearContent(id)
}

/** For callers who don't wait: failures are logged and shown by the loading state. */
export const reloadList = (refreshing?: boolean) => loadGroupList(refreshing).catch(() => undefined)
export const isRunning = () => loads.isRunning()
/** Resolves when no load runs; never fails. */
export const settled = () => loads.settled()
export const whileLeaving = unwanted.during

export function dropGroup(groupId: Id, reload: boolean) {
  leaveGroupOnScreen(groupId)
  if (reload) void reloadList(true)
}

/** What was waited for belongs to nobody any more. */
export const forget = () => void (awaited = [])
