import { caches } from '@/shell/caches'
import type { Id } from '@/shell/records'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { UserCacheService } from '@/user/data/UserCacheService'
import { BASE_CONFIG } from '@/shell/config'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import type { GroupsMetaData, GroupWrapper } from '../GroupWrapper'
import { activeGroup } from './activeGroup'
import { initGroupForAppAdminRealm } from './groupDerivation'
import { groupChanges } from './groupChanges'
import './groupEvents'
import { groupEventsLink } from './groupEventsLink'
import { groupLoading } from './groupLoading'
import { startGroups } from './groupReactions'
import {
  badgeCountSum,
  getAllMemberUserGroupIdsFlatted,
  getAllMemberUserIdsFlatted,
  initRestrictions,
  rapidGroupMaxCountInfos,
} from './groupRules'
import { groupMarks } from './groupMarks'
import { groupOperations } from './groupOperations'
import { groupStore } from './groupStore'
import { newestEntries } from './newestEntries'

const tenant = () => TenantConfigurationService.getTenantProperties()

/** Whether the organisation uses groups, or chats if it is one. */
const isInUse = ({ group }: GroupWrapper) => Boolean(tenant()[group.rapid ? 'rapidGroupEnabled' : 'groupEnabled'])

/** The groups and chats that the user's lists show. Templates and computed values follow changes of the list. */
const getGroupWrappers = () => groupStore.list().filter((wrapper) => !wrapper.isHidden && isInUse(wrapper))

/** Live, as are the wrappers. Empty when the organisation uses neither groups nor chats. */
function getGroupsMetaData(): Partial<GroupsMetaData> {
  const { groupEnabled, rapidGroupEnabled } = tenant()
  return groupEnabled || rapidGroupEnabled ? groupStore.metaData() : {}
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
const loadAllGroupMembers = ({ group }: GroupWrapper) =>
  UserCacheService.loadUserVisibility(group.readerRestriction, group.authorRestriction, group.ownerRestriction)

function start() {
  startGroups()
  caches.GroupCacheService = GroupCacheService
}

/** The groups and chats of the signed-in user, as the server has them, with what the screens show of them. */
export const GroupCacheService = {
  start,

  getGroupWrapper: groupStore.find,
  getGroupWrappers,
  isInUse,
  existsCachedGroup: (groupId: Id) => Boolean(groupStore.find(groupId)),
  getGroupsMetaData,
  getBadgeCountSum: () => badgeCountSum(getGroupWrappers()),
  getDefaultTab,
  getAllMemberUserIdsFlatted,
  getAllMemberUserGroupIdsFlatted,
  initRestrictions,
  getRapidGroupMaxCountInfos: ({ group }: Pick<GroupWrapper, 'group'>, countMe = false) =>
    rapidGroupMaxCountInfos(group, tenant().maxMembersInRapidGroup, countMe),
  loadAllGroupMembers,
  initGroupForAppAdminRealm,

  refreshGroupWrappers,
  setActiveGroup: activeGroup.setActiveGroup,
  getOrLoadGroupWrapper: activeGroup.getOrLoadGroupWrapper,
  refreshActiveGroup: activeGroup.refreshActiveGroup,
  loadOrRefreshEventAndGroup: groupEventsLink.loadOrRefreshEventAndGroup,
  refreshLatestMessagesForGroupsIfDirty: newestEntries.loadIfDirty,
  lookForDeletedMessages: newestEntries.look,

  ...groupOperations,
  ...groupChanges,
  ...groupMarks,

  /** For the other writers of a wrapper: stores what they have changed. */
  wrappersChanged: groupStore.changed,
}
