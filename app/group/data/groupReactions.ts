import { watch } from 'vue'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import type { Id } from '@/shell/records'
import { appEvents, rootEvents, type PushMessage } from '@/shell/events'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { inPace } from '@/shell/singleFlight'
import { subjects } from '@/shell/subjects'
import { ZvTaskPoolService } from '@/shell/update/ZvTaskPoolService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { groupParts, isSwitchedOff } from '@/tenant/inUse'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import type { GroupWrapper } from '../GroupWrapper'
import * as activeGroup from './activeGroup'
import { deriveWrapper, nameCreator } from './groupDerivation'
import * as groupEventsLink from './groupEventsLink'
import * as groupLoading from './groupLoading'
import * as groupStore from './groupStore'
import { newestEntries } from './newestEntries'

const ANNOUNCE_RESTORED_AFTER = 350
const FIRST_REFRESH = 8000
/** In milliseconds: by so much the clocks of server and device can differ. */
const TOLERANCE = 1000

const { reloadList, removeGroupLocally, dropGroup } = groupLoading

function signedOut() {
  groupLoading.forget()
  void activeGroup.setActiveGroup() // what was to be opened isn't wanted any more
  groupStore.reset()
}

/** Takes the names of people anew: a chat's record stays the same when they have other names, or are gone. */
function nameAnew() {
  for (const wrapper of groupStore.list())
    if (wrapper.group.rapid) deriveWrapper(wrapper)
    else void nameCreator(wrapper)
}

function renewList() {
  nameAnew()
  return reloadList()
}

/** Nobody stays in a group whose kind has been switched off; what is switched on again is loaded. */
function followSwitches(off: string, before: string) {
  const active = groupStore.metaData().activeGroupWrapper
  if (active && groupStore.isOff(active)) {
    void activeGroup.setActiveGroup()
    // At the start the group of the last run needn't be on screen.
    if (String(router.currentRoute.value.name).startsWith('home.main.group.')) {
      NotificationFactory.info(t('navigation.notification.error.title.no_access_to_this_entry'))
      appEvents.send('navigate-request:home', { lostId: active.group.id })
    }
  }
  if (off.length < before.length && UserService.signedIn()) void reloadList()
}

function firstLoad(restored: boolean) {
  // Not before: the groups of the last run have the colours of its organisation.
  TenantConfigurationService.getAndNotifyTenantProperties('groups', deriveAll, true, true)
  if (!restored) return void reloadList()
  const active = groupStore.metaData().activeGroupWrapper
  if (active) setTimeout(() => activeGroup.announce(active), ANNOUNCE_RESTORED_AFTER)
  if (groupStore.hasOldLayout()) for (const wrapper of groupStore.list()) deriveWrapper(wrapper)
  void ZvUpdateService.callWithDelayAndLowPrio('groups_load_groups', FIRST_REFRESH, renewList)
}

async function pushed({ type, groupId }: PushMessage) {
  if (type === 'GROUP_INVITATION' || type === 'GROUP_INVITATION_REMINDER') await reloadList()
  if (type === 'GROUP_TRASHED' && groupId && groupId !== groupStore.activeId()) removeGroupLocally(String(groupId))
}

const reloadMembers = inPace((groupId: Id) =>
  activeGroup.reloadGroup(groupId).catch((error) => {
    NotificationFactory.hide()
    zvRemoteLogger.error('GroupCacheService: Error loading members, list not refreshed!', error)
  }),
)

/** Somebody has joined or left, or has another role now. Tells whether there was anything to do. */
function membersChanged(groupId: Id, creationDate?: number) {
  const wrapper = groupStore.find(groupId)
  if (!wrapper || (creationDate && (wrapper.beginLoading ?? 0) > creationDate + TOLERANCE)) return undefined
  reloadMembers(groupId)
  return wrapper
}

/** Lets go of a group that is gone: a hidden chat isn't in any list that could tell. */
async function lookFor(groupId: Id) {
  await activeGroup.reloadGroup(groupId).catch(() => undefined)
  if (!groupStore.find(groupId)) removeGroupLocally(groupId)
}

/** Calls back for each group that the changes name; groups that aren't held yet are loaded before. */
async function forGroupsOf<Change extends { groupId: Id }>(
  changes: Change[],
  apply: (wrapper: GroupWrapper, change: Change) => void,
) {
  await groupLoading.settled()
  const missing = changes.filter(({ groupId }) => !groupStore.find(groupId))
  if (missing.length) {
    await reloadList()
    await Promise.all(missing.map(({ groupId }) => activeGroup.loadHiddenChat(groupId)))
  }
  for (const change of changes) {
    const wrapper = groupStore.find(change.groupId)
    if (wrapper) apply(wrapper, change)
  }
  groupStore.changed()
}

/** Derives all wrappers anew: any answer can tell of another role, and the organisation can have other colours. */
function deriveAll() {
  for (const wrapper of groupStore.list()) deriveWrapper(wrapper, { unchanged: true })
  groupStore.changed()
}

/** Names and newest messages hold texts of the app. The language can still change while its user signs out. */
function changedLanguage() {
  if (!groupStore.list().length || !UserService.signedIn()) return
  nameAnew()
  for (const { newestEntry } of groupStore.list()) delete newestEntry?.until // its line is loaded anew, too
  void newestEntries.load()
}

/** Loads a list that has failed, so that nobody who had no line for a moment needs to ask for it by hand. */
function loadAgainIfFailed() {
  if (groupStore.metaData().groupsLoadingState.endsWith('_error')) void reloadList()
}

function listenToHub(restored: boolean) {
  watch(() => groupParts.filter((part) => isSwitchedOff(part)).join(), followSwitches)
  ZvUpdateService.onStartup('groups', () => firstLoad(restored))
  ZvUpdateService.onInterval('groups', () => reloadList())
  ZvUpdateService.onSignInAndSignOut(
    'groups',
    () => void ZvTaskPoolService.runWithHighPrio('groups_refresh_groups', () => reloadList()),
    signedOut,
  )
  ZvUpdateService.onResumeOrOnline('groups', loadAgainIfFailed)
  ZvUpdateService.onChangedLanguage('groups', changedLanguage)
  ZvUpdateService.onPushNotification('groups', pushed)
  ZvUpdateService.onNewGroup('groups', () => void (groupLoading.isRunning() || reloadList()))
  ZvUpdateService.onChangedMember('groups', (data) => {
    const { groupId, memberId } = data as { groupId: Id; memberId: Id }
    if (memberId !== UserService.getUserId()) membersChanged(groupId)
    else if (groupStore.find(groupId)) void reloadList()
  })
}

function listenToChat() {
  rootEvents.on('update:members-changed', ({ groupId, creationDate }) => {
    const wrapper = membersChanged(groupId, creationDate)
    if (!wrapper) return
    deriveWrapper(wrapper)
    appEvents.send('refresh-badges', 'in pace')
  })
  rootEvents.on('update:current-user-is-owner-now', () => void reloadList())
  rootEvents.on('update:group-lost', ({ groupId }) => dropGroup(groupId, true))
}

function listenToCaches() {
  appEvents.on('documents:refreshed', (changes) => {
    void forGroupsOf(changes, (wrapper, { documents = [] }) => {
      wrapper.hasUnreadAndImportantDocument = documents.some(
        ({ active, important, currentUserRead }) => active && important && !currentUserRead,
      )
    })
  })
  appEvents.on('events:refreshed', (changes) => {
    void forGroupsOf(changes, (wrapper, { groupId }) => {
      const { userHasToVote, userHasToRSVP } = subjects.event?.getEventInfos(groupId) ?? {}
      Object.assign(wrapper, { userHasToVote, userHasToRSVP })
    })
  })
  appEvents.on('menu:refresh', () => {
    nameAnew()
    void groupEventsLink.refreshEventsAndGroups()
  })
  appEvents.on('user:deleted', () => void renewList())
  appEvents.on('group:lost', (lost) => void (lost ? lookFor(lost.groupId) : reloadList()))
  // Some groups take their people by their profile.
  appEvents.on('userprofile:changed-own-userprofile', () => void reloadList())
  appEvents.on('user:updated', nameAnew)
  appEvents.on('usertoken:groups-have-changed', deriveAll)
}

/** Brings back the groups of the last run, so that the first screen has them. Needs the storage and the session. */
export function startGroups() {
  const restored = groupStore.restore()
  listenToHub(restored)
  listenToChat()
  listenToCaches()
  newestEntries.start()
  groupEventsLink.start()
}
