import { caches } from '@/shell/caches'
import { rolesOf, type Id } from '@/shell/records'
import { groupParts, isInUse, isSwitchedOff } from '@/tenant/inUse'
import { whenUsed } from '@/ui/modal/whenUsed'
import { UserCacheService } from '@/user/data/UserCacheService'
import { BASE_CONFIG } from '@/shell/config'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import type { GroupsMetaData, GroupWrapper } from '../GroupWrapper'
import * as activeGroup from './activeGroup'
import { initGroupForAppAdminRealm } from './groupDerivation'
import './groupEvents'
import * as groupEventsLink from './groupEventsLink'
import * as groupLoading from './groupLoading'
import { startGroups } from './groupReactions'
import {
  badgeCountSum,
  getAllMemberUserGroupIdsFlatted,
  getAllMemberUserIdsFlatted,
  initRestrictions,
} from './groupRules'
import * as groupMarks from './groupMarks'
import { startGroupMarks } from './groupMarks'
import * as groupStore from './groupStore'
import { newestEntries } from './newestEntries'

/** The groups and chats that the user's lists show. Templates and computed values follow changes of the list. */
const getGroupWrappers = () =>
  groupStore.list().filter(({ isHidden, group }) => !isHidden && isInUse(group.rapid ? 'rapidGroups' : 'groups'))

/** Live, as are the wrappers. Empty when the organisation uses neither groups nor chats. */
const getGroupsMetaData = (): Partial<GroupsMetaData> => (isInUse(...groupParts) ? groupStore.metaData() : {})

/** Whether a group is of a kind that the organisation has switched off. */
function isOff(groupId: Id) {
  const wrapper = groupStore.find(groupId)
  return wrapper ? groupStore.isOff(wrapper) : isSwitchedOff(...groupParts)
}

/** The tab that a group opens on. */
const getDefaultTab = () =>
  BASE_CONFIG.settings.defaultTab === 'events' ? 'home.main.group.events' : 'home.main.group.messages'

/** Empties the list and loads it again; a given group is opened then. */
async function refreshGroupWrappers(groupId?: Id) {
  groupStore.reset()
  if (!UserService.signedIn()) return
  await groupLoading.loadGroupList()
  if (!groupId) return
  void activeGroup.setActiveGroup(groupId)
  void router.replace({ name: getDefaultTab(), query: { groupId } })
}

/** Everybody who can see the group. */
const loadAllGroupMembers = ({ group }: GroupWrapper) => UserCacheService.loadUserVisibility(...rolesOf(group))

function start() {
  startGroups()
  startGroupMarks()
  caches.GroupCacheService = GroupCacheService
}

/** The groups and chats of the signed-in user, as the server has them, with what the screens show of them. */
export const GroupCacheService = {
  start,

  getGroupWrapper: groupStore.findInUse,
  getGroupWrappers,
  isOff,
  existsCachedGroup: (groupId: Id) => Boolean(groupStore.find(groupId)),
  getGroupsMetaData,
  getBadgeCountSum: () => badgeCountSum(getGroupWrappers()),
  getDefaultTab,
  getAllMemberUserIdsFlatted,
  getAllMemberUserGroupIdsFlatted,
  initRestrictions,
  loadAllGroupMembers,
  initGroupForAppAdminRealm,

  refreshGroupWrappers,
  setActiveGroup: activeGroup.setActiveGroup,
  getOrLoadGroupWrapper: activeGroup.getOrLoadGroupWrapper,
  refreshActiveGroup: activeGroup.refreshActiveGroup,
  loadOrRefreshEventAndGroup: groupEventsLink.loadOrRefreshEventAndGroup,
  refreshLatestMessagesForGroupsIfDirty: newestEntries.loadIfDirty,
  lookForDeletedMessages: newestEntries.look,

  ...whenUsed(() => import('./groupOperations'), 'create', 'uploadGroupImage', 'startDirectMessage'),
  ...whenUsed(
    () => import('./groupChanges'),
    'changeLook',
    'changeManaged',
    'changeRoles',
    'leaveGroup',
    'trashGroup',
    'convertChatIntoGroup',
    'loadGroupsForAdminRealm',
    'loadOtherGroups',
  ),
  ...groupMarks,

  /** For the other writers of a wrapper: stores what they have changed. */
  wrappersChanged: groupStore.changed,
}
