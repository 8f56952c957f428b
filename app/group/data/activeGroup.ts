import { watch } from 'vue'
import type { Id } from '@/shell/records'
import { sameSession, watchSession } from '@/shell/session/sameSession'
import { appEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { noticeTexts } from '@/shell/languages/popupTexts'
import { isSwitchedOff } from '@/tenant/inUse'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { reportFailure } from '@/ui/modal/reportFailure'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { UserService } from '@/shell/session/UserService'
import type { GroupWrapper } from '../GroupWrapper'
import { GroupDataService } from './GroupDataService'
import { mergeGroup } from './groupDerivation'
import * as groupLoading from './groupLoading'
import * as groupStore from './groupStore'

/** So many groups keep their content on this device. */
const MAX_OPENED = 15
const REFRESH_AFTER = 5000

/** Loads one group anew; fails when it can't. `replace` takes the record over also when it seems to be the same. */
export async function reloadGroup(groupId: Id, replace = true): Promise<GroupWrapper | undefined> {
  if (!groupStore.find(groupId)) return loadMissingGroup(groupId)
  const isOver = watchSession()
  const reading = groupStore.startReading()
  try {
    const group = await sameSession(GroupDataService.load(groupId))
    if (groupStore.isNews(groupId, reading)) mergeGroup(group, { replace, reading })
    return groupStore.find(groupId)
  } catch (error) {
    if (!isOver()) handleFailedReload(groupId, error)
    throw error
  }
}

async function loadMissingGroup(groupId: Id) {
  await groupLoading.loadGroupList()
  await loadHiddenChat(groupId)
  return groupStore.findInUse(groupId)
}

/** Gives a group that is held, or a chat that no list names since the user has hidden it. */
export async function loadHiddenChat(groupId: Id) {
  const held = groupStore.find(groupId)
  if (held || !UserService.isGroupOwner(groupId) || isSwitchedOff('rapidGroups')) return held
  const reading = groupStore.startReading()
  try {
    return mergeGroup(await sameSession(GroupDataService.load(groupId)), { reading, isHidden: true })
  } catch (error) {
    reportFailure(error, 'GroupCacheService: Error loading a hidden chat')
    return undefined
  }
}

function handleFailedReload(groupId: Id, error: unknown) {
  const { probablyOffline, notFound, getStatusCode } = ServerErrorService
  if (probablyOffline(error)) return zvRemoteLogger.info(`GroupCacheService: Offline, group ${groupId} not refreshed`)
  if (notFound(error)) return groupLoading.dropGroup(groupId, true)
  reportFailure(error, `GroupCacheService: Error refreshing group, status: ${getStatusCode(error)}`)
}

/** The group, loaded when it is forced or not yet held; nothing when the user doesn't have it. */
export async function getOrLoadGroupWrapper(groupId: Id, force = false) {
  if (force || !groupStore.find(groupId)) await reloadGroup(groupId)
  return groupStore.findInUse(groupId)
}

/** Nothing tells of a new name or of other settings: whoever has the group open asks for them. */
export async function refreshActiveGroup() {
  const groupId = groupStore.activeId()
  // A chat's record stays the same when its people are renamed or deactivated, or come back.
  const isChat = groupStore.find(groupId)?.group.rapid
  if (groupId) await reloadGroup(groupId, isChat).catch(() => undefined)
}

let wantedGroups = 0
const isListLoaded = () => groupStore.metaData().groupsLoadingState === 'groups_loaded'

/** Makes a group the one on screen, or none. A group that isn't held yet follows when the list was loaded. */
export async function setActiveGroup(groupId?: Id | null): Promise<void> {
  const mine = ++wantedGroups
  if (groupId && groupId === groupStore.activeId()) return
  if (!groupId || groupStore.findInUse(groupId)) return activate(groupId)
  const open = () => mine === wantedGroups && setActiveGroup(groupId)
  // Any load can bring the group: the one before must not stand under its address until the last load is over.
  const stopWaiting = watch(() => groupStore.findInUse(groupId), open, { once: true })
  loadMissingGroup(groupId).then(
    (wrapper) => {
      stopWaiting()
      if (mine !== wantedGroups) return // the user has gone on
      activate(wrapper && groupId)
      if (wrapper) return
      appEvents.send('navigate-request:home', { lostId: groupId })
      void NotificationFactory.error(...noticeTexts('navigation.notification.error', 'group_not_found'))
    },
    // A failure is logged, and shown by the loading state: the group opens when the list could be loaded after all.
    () => void watch(isListLoaded, open, { once: true }),
  )
}

function activate(groupId?: Id | null) {
  const wrapper = groupStore.find(groupId)
  groupStore.setActive(wrapper)
  if (!wrapper) return
  setTimeout(() => announce(wrapper))
  rememberOpened(wrapper.group.id)
  if (groupLoading.isRunning()) return // the list brings this group, too
  const refresh = () => reloadGroup(wrapper.group.id).catch(() => undefined)
  void ZvUpdateService.callWithDelayAndLowPrioGroupSpecific(
    'groups_refresh_group',
    wrapper.group.id,
    REFRESH_AFTER,
    refresh,
  )
}

export function announce(wrapper: GroupWrapper) {
  if (wrapper.group.id !== groupStore.activeId()) return
  appEvents.send('groups:change-group', { newActiveGroupWrapper: wrapper })
}

function rememberOpened(groupId: Id) {
  const opened = [...groupStore.lastOpened().filter((id) => id !== groupId), groupId]
  const pushedOut = opened.splice(0, opened.length - MAX_OPENED)
  groupStore.setLastOpened(opened)
  for (const id of pushedOut) appEvents.send('group:clearcache', { groupId: id })
}
