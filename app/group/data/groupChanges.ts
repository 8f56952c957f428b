/** Changes of groups on the server, and here with its answer. */
import { mergeRecords } from '@/tenant/mergeChanges'
import { reportFailure, reporting } from '@/ui/modal/reportFailure'
import { saveMerged } from '@/ui/modal/saveMerged'
import { tellIfImpossible } from '@/ui/modal/tellIfImpossible'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { additions } from '@/shell/http/additions'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import type { Dated, Id } from '@/shell/records'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { sameSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import type { Group } from '../Group'
import type { GroupWrapper } from '../GroupWrapper'
import * as activeGroup from './activeGroup'
import { GroupDataService, type SomeRoles } from './GroupDataService'
import { mergeGroup } from './groupDerivation'
import * as groupLoading from './groupLoading'
import { initRestrictions, type Roles } from './groupRules'
import * as groupStore from './groupStore'
import { endsAsAdmin, isAdministrated, mayChangeGroup } from './mayChangeGroup'
import { mergeRoles } from './sharedEditing'

/**
 * Saves what a group's editor has changed; tells the user when that fails. Roles only go along for managed groups, whose
 * administrators edit them in the same form.
 */
async function update(change: Group): Promise<GroupWrapper> {
  const { id } = change
  const begun = Date.now()
  const request = isAdministrated(change)
    ? GroupDataService.updateManagedGroup(id, change)
    : GroupDataService.update(id, change)
  try {
    return mergeGroup(await sameSession(request), { doNotAdd: true, begun })
  } catch (error) {
    if (!(await tellIfImpossible(error, () => mayChangeGroup(change))))
      reportFailure(error, `GroupCacheService: Error updating group with id ${id}`, {
        tell: ['group.notification.body.update_group_error', 'group.notification.title.update_group_error'],
      })
    throw error
  }
}

/** Gives people other roles. The caller tells of a failure. */
async function updateRestrictions(groupId: Id, roles: SomeRoles & Dated): Promise<GroupWrapper> {
  const begun = Date.now()
  const request = sameSession<Group | ''>(GroupDataService.updateRestrictions(groupId, roles))
  const group = await reporting(request, 'GroupCacheService: Error updating restrictions')
  if (group) return mergeGroup(group, { doNotAdd: true, begun })
  void activeGroup.getOrLoadGroupWrapper(groupId, true).catch(() => undefined)
  throw new Error('GroupCacheService: Error updating restrictions, updated group from server is empty')
}

/** What the settings of a group change. */
type Settings = Partial<Group>

const newestOf = async (load: Promise<Group | undefined>, held: Group) => {
  const group = (await load.catch(() => undefined)) ?? held
  initRestrictions(group)
  return group
}

/** Saves name and options as far as they differ from those of `before`; what others have changed meanwhile stays. */
export const changeLook = (before: Settings, wanted: Settings, held: Group) =>
  saveMerged({
    before,
    edited: wanted,
    load: () => newestOf(sameSession(GroupDataService.load(held.id)), held),
    send: (merged) => update(merged as Group),
  })

/** The same for a managed group and its roles, as administrators edit them without being in it. */
export async function changeManaged(before: Settings & Roles, wanted: Settings & Roles, held: Group) {
  const load = async () => (await loadGroupsForAdminRealm()).find(({ id }) => id === held.id)
  const wrapper = await saveMerged({
    before,
    edited: wanted,
    load: () => newestOf(load(), held),
    merge: (...versions) => ({ ...mergeRecords(...versions), ...mergeRoles(...versions) }),
    send: (merged) => update(merged as Group),
  })
  if (wrapper) await groupLoading.reloadList() // they can have put themselves into it, or taken themselves out
  return wrapper
}

/**
 * Gives people the roles that the user has chosen over those of `before`. What others have changed meanwhile stays: the
 * server takes whole lists only. The caller tells of a failure.
 */
export const changeRoles = (before: Group, wanted: Roles, { withOwners }: { withOwners: boolean }) =>
  saveMerged<Roles & Dated, GroupWrapper>({
    before,
    edited: wanted,
    isReplacing: false,
    async load() {
      const now = await sameSession(GroupDataService.load(before.id))
      initRestrictions(now)
      return now
    },
    merge: (old, own, now) => ({ ...mergeRoles(old, own, now), lastModified: now.lastModified }),
    send: ({ ownerRestriction, ...others }) =>
      updateRestrictions(before.id, withOwners ? { ...others, ownerRestriction } : others),
  })

/** Takes the signed-in user out of a group. False when a user group still holds them in it; the user has read why then. */
async function leave({ group }: GroupWrapper): Promise<boolean> {
  const userId = UserService.getUserId() ?? ''
  const answer = await withSpinner(() => sameSession(GroupDataService.removeMember(group.id, userId)))
  if (!answer?.currentUserInGroup) {
    if (group.id === groupStore.activeId()) void activeGroup.setActiveGroup()
    groupLoading.removeGroupLocally(group.id)
    return true
  }
  void activeGroup.getOrLoadGroupWrapper(group.id, true).catch(() => undefined)
  void ZvPopupService.alert(
    t('group.notification.title.still_part_of_the_group_via_user_group'),
    t('group.notification.body.still_part_of_the_group_via_user_group'),
  )
  return false
}

/** Deletes a group for everybody. One that the server keeps stays here too: without a line no list would bring it back. */
async function trash({ group }: GroupWrapper) {
  try {
    await sameSession(
      endsAsAdmin(group) ? GroupDataService.trashAsAdmin(group.id) : GroupDataService.trashGroup(group.id),
    )
  } catch (error) {
    if (ServerErrorService.notFound(error)) groupLoading.dropGroup(group.id, true)
    throw error
  }
  groupLoading.dropGroup(group.id, true)
}

/** Makes a group with a name and a colour of a chat; its members and messages stay. */
export async function convertChatIntoGroup(groupId: Id, name: string, color: string) {
  await sameSession(GroupDataService.convertChatIntoGroup(groupId, name, color))
  const wrapper = groupStore.find(groupId)
  if (!wrapper) return undefined
  const { group } = wrapper
  const options = { ...group.options, color } as Group['options']
  return mergeGroup({ ...group, rapid: false, name, options }, { replace: true, begun: Date.now() })
}

export async function loadGroupsForAdminRealm() {
  try {
    return await sameSession(GroupDataService.loadGroupsForAdminRealm())
  } catch (error) {
    zvRemoteLogger.error('GroupCacheService: Error loading managed groups in app admin area', error)
    throw error
  }
}

/** The groups that members have made, for administrators; none where the server doesn't tell of them. */
export async function loadOtherGroups() {
  if (!additions.areTaken) return []
  try {
    return await sameSession(GroupDataService.loadOtherGroups())
  } catch (error) {
    if (ServerErrorService.notFound(error)) return []
    zvRemoteLogger.error('GroupCacheService: Error loading the groups of members in app admin area', error)
    throw error
  }
}

export const leaveGroup = (wrapper: GroupWrapper) => groupLoading.whileLeaving(wrapper.group.id, () => leave(wrapper))
export const trashGroup = (wrapper: GroupWrapper) => groupLoading.whileLeaving(wrapper.group.id, () => trash(wrapper))
