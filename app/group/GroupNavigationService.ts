/*
 * Leads the user to a tab of a group, to an event or to the chat with one person. The ways into a
 * group end in toTab, which makes the group the active one and then changes the route, with the
 * group's id in the query. An event is announced only after that navigation, through the
 * "open-event" message. start has to run once: it puts these ways, together with lookups from the
 * group cache, into subjects.group, where other features find them.
 */
import { toRaw } from 'vue'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { reportFailure } from '@/ui/modal/reportFailure'
import { subjects, userServices } from '@/shell/subjects'
import { coverList } from '@/navigation/coveredList'
import { goTo } from '@/navigation/goTo'
import { NavigationService } from '@/navigation/NavigationService'
import { leadToSignIn } from '@/navigation/signedOut'
import type { Id } from '@/shell/records'
import { BASE_CONFIG } from '@/shell/config'
import { appEvents } from '@/shell/events'
import { noticeTexts } from '@/shell/languages/popupTexts'
import { t } from '@/shell/languages/texts'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { isSwitchedOff } from '@/tenant/inUse'
import { GroupCacheService } from './data/GroupCacheService'
import { GroupDataService } from './data/GroupDataService'
import type { GroupWrapper } from './GroupWrapper'
import { unlessLeft } from '@/ui/modal/unlessLeft'
import { withSpinner } from '@/ui/modal/withSpinner'

/**
 * Merged into the shared AppEvents type, so that senders and listeners of the event are checked
 * against this payload.
 */
declare module '@/shell/events' {
  interface AppEvents {
    /** Its details are to be shown over the group's events. */
    'open-event': { groupWrapper: GroupWrapper; eventId: Id; opened(): void }
  }
}

/** Shows a tab of a group. The address names the group, so that it can be shared. */
async function toTab(groupId: Id, stateName: string, arrived?: (opened: () => void) => unknown) {
  // Without a session the caller gets what leadToSignIn returns, not a group id.
  if (!UserService.signedIn()) return leadToSignIn()
  appEvents.send('close-fullscreen-view')
  // The group becomes active before the route changes. The other way round, useGroupController
  // would see an address that names another group than the open one, and would start to open it a
  // second time.
  await GroupCacheService.setActiveGroup(groupId)
  const tenantKey = router.currentRoute.value.query.tenantKey ?? BASE_CONFIG.settings.serverTenantKey
  const opened = coverList(Boolean(arrived))
  // Not awaited: the id is returned while the navigation may still be going on. A tenant key in
  // the present address goes before the configured one, and an empty key is left out of the query.
  void goTo(stateName, {}, { groupId, tenantKey: tenantKey || undefined }).then(() => arrived?.(opened))
  return groupId
}

const tab = (name: string) => (groupId: Id) => toTab(groupId, `home.main.group.${name}`)
const toDefaultTab = (groupId: Id) => toTab(groupId, GroupCacheService.getDefaultTab())

async function openEvent(groupId: Id, eventId: Id, opened: () => void) {
  const groupWrapper = await GroupCacheService.getOrLoadGroupWrapper(groupId).catch(() => undefined) // it has told
  await userServices.started
  // The callback from coverList is handed on with the event, or called here when there is no
  // group, so that it isn't lost on either path.
  if (groupWrapper) appEvents.send('open-event', { groupWrapper, eventId, opened })
  else opened()
}

/** The event opens when its list is there: the way out of the console closes all dialogs. */
const toEvent = (groupId: Id, eventId?: Id) =>
  toTab(groupId, 'home.main.group.events', eventId ? (opened) => openEvent(groupId, eventId, opened) : undefined)

/** Opens an event of any group; fails when it finds none, and has told the user then. */
async function toEventWithoutGroupId(eventId: Id) {
  if (!UserService.signedIn()) return leadToSignIn()
  const events = subjects.event
  // Without a cache of events their list is as near as we get.
  if (!events) return NavigationService.navigateToMyEvents()
  // The cached events are asked first, and the server only when they don't know the event.
  let groupId = events.findGroupOfEvent(eventId)
  if (!groupId) {
    // refreshEvents resolves with its error instead of rejecting. The error counts only while the
    // group is still unknown; if the event can be found all the same, it opens.
    const error = await events.refreshEvents()
    groupId = events.findGroupOfEvent(eventId)
    if (error && !groupId) {
      reportFailure(error, 'GroupNavigationService: Error loading events', { tell: true })
      throw error
    }
  }
  if (groupId) return toEvent(groupId, eventId)
  void NotificationFactory.error(...noticeTexts('navigation.notification.error', 'event_not_found'))
  throw new Error(`The event ${eventId} doesn't exist`)
}

async function toEventWithReload(groupId: Id, eventId: Id) {
  if (!UserService.signedIn()) return leadToSignIn()
  // Awaited, so that the event and its group are loaded before the tab opens. The opening itself
  // isn't awaited.
  await GroupCacheService.loadOrRefreshEventAndGroup(groupId, eventId)
  void toEvent(groupId, eventId)
}

/** Opens the chat with one person. */
async function toRapidGroup(userId: Id) {
  if (!UserService.signedIn()) return leadToSignIn()
  if (isSwitchedOff('rapidGroups'))
    return void NotificationFactory.info(t('navigation.notification.error.title.no_access_to_this_entry'))
  // Without a chat nothing is navigated, and the caller gets undefined.
  const chat = await unlessLeft(withSpinner(() => GroupCacheService.startDirectMessage(userId)))
  if (!chat) return undefined
  await toDefaultTab(chat.loaded.group.id)
  return chat.loaded
}

/**
 * The spread reads GroupNavigationService, which is declared further down: start can therefore
 * only be called once this module has been evaluated.
 */
function start() {
  const { getGroupWrapper, getAllMemberUserIdsFlatted, getAllMemberUserGroupIdsFlatted } = GroupCacheService
  subjects.group = {
    ...GroupNavigationService,
    setActive: GroupCacheService.setActiveGroup,
    confirmInvitation: GroupDataService.confirmInvitation,
    getInvitationCode: GroupDataService.getInvitationCodeForGroup,
    sendInvitationReminder: GroupDataService.sendGroupInvitationReminder,
    // A group that isn't cached, or has no badges yet, counts as read.
    isUnread: (id) => Boolean(getGroupWrapper(id)?.badges?.sum),
    find: getGroupWrapper,
    load: GroupCacheService.getOrLoadGroupWrapper,
    isOff: GroupCacheService.isOff,
    membersOf(id) {
      const group = getGroupWrapper(id)?.group
      if (!group) return { userIds: [], userGroupIds: [] }
      return { userIds: getAllMemberUserIdsFlatted(group), userGroupIds: getAllMemberUserGroupIdsFlatted(group) }
    },
    // toRaw takes the plain record from behind Vue's proxy, so that going through the members
    // doesn't register a dependency for each id. The set holds people of several groups once.
    peopleWithUser: () =>
      new Set(GroupCacheService.getGroupWrappers().flatMap(({ group }) => getAllMemberUserIdsFlatted(toRaw(group)))),
  }
  // The timeout lets the handlers of the change that are running now finish first.
  ZvUpdateService.onChangeGroup('group-navigation', () =>
    setTimeout(() => ZvUpdateService.setSwitchingVerySoonToAnotherEntity()),
  )
}

/** The last step of every way to a group. */
export const GroupNavigationService = {
  start,
  toDefaultTab,
  toMessages: tab('messages'),
  toMembers: tab('members'),
  toGallery: tab('gallery'),
  toDocuments: tab('documents'),
  toEvent,
  toEventWithoutGroupId,
  toEventWithReload,
  toRapidGroup,
}
