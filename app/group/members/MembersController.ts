/*
 * Holds the state and actions of a group's member lists. The lists change working copies of the
 * three roles; `changed` and `giveRole` then save them at once, and a refused or failed save puts
 * the copies back to the cached group. A new record of the group replaces the copies as well.
 * Beside this, badge entries are gathered as new members, and an event reports them as seen while
 * the tab is on screen.
 */
import { computed, reactive, shallowRef, watch } from 'vue'
import { appEvents } from '@/shell/events'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import type { Id, Restriction } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { useResumeWhileShown } from '@/shell/update/refreshWhileShown'
import { useViewEvents } from '@/shell/useViewEvents'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { openDialog } from '@/ui/modal/openDialog'
import { reportFailure } from '@/ui/modal/reportFailure'
import { NOTHING_WRITTEN, tellIfImpossible } from '@/ui/modal/tellIfImpossible'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { UserCacheService } from '@/user/data/UserCacheService'
import { openProfile } from '@/user/openProfile'
import { StatisticUserDialogService } from '@/user/statistic/StatisticUserDialogService'
import { mayConvert } from '../create/groupRights'
import { GroupCacheService } from '../data/GroupCacheService'
import { keepOneRoleEach, type Role } from '../data/groupRules'
import type { Group } from '../Group'
import { groupExits } from '../settings/groupExits'
import { useShownGroup } from '../useShownGroup'
import { createNewMembers } from './newMembers'

/**
 * The arrays are copied too, as a list that changed the originals would alter the cached group
 * without any save.
 */
const copyOf = ({ userIds, userGroupIds }: Restriction): Restriction => ({
  userIds: [...userIds],
  userGroupIds: [...userGroupIds],
})

export function useMembersController() {
  const groupWrapper = useShownGroup()
  const group = computed(() => groupWrapper.value?.group)
  const memberIds = computed(() => (group.value ? GroupCacheService.getAllMemberUserIdsFlatted(group.value) : []))
  const newMembers = createNewMembers()
  /** Working copies of the group's roles, which the lists change. */
  const roles = shallowRef<Record<Role, Restriction>>()

  // Throws away what the lists have changed and starts again from the given record. It sets a new
  // object, so whoever holds the earlier `roles` value must read it again.
  function takeRoles({ ownerRestriction, readerRestriction, authorRestriction }: Group) {
    roles.value = reactive({
      ownerRestriction: copyOf(ownerRestriction),
      readerRestriction: copyOf(readerRestriction),
      authorRestriction: copyOf(authorRestriction),
    })
  }
  // Runs at once for the group already shown. When the group is gone the last copies stay, and the
  // returned `roles` hides them.
  watch(group, (record) => record && takeRoles(record), { immediate: true })

  const mayChangeOwners = computed(() => !group.value?.rapid && Boolean(groupWrapper.value?.isCurrentUserGroupOwner))
  // Owners may change members, and so may authors if the group lets any user invite. In a rapid
  // group nobody may do either here.
  const mayChangeMembers = computed(
    () =>
      mayChangeOwners.value ||
      (!group.value?.rapid &&
        Boolean(groupWrapper.value?.isCurrentUserGroupAuthor && group.value?.options?.groupInvitationByAnyUser)),
  )

  /** Saves the roles at once; what isn't allowed or fails is taken back. False when another try can help. */
  async function save() {
    // Kept for the whole save, as `group` can point to a newer record after an await.
    const before = group.value!
    const wanted = roles.value!
    const { userIds, userGroupIds } = wanted.ownerRestriction
    // Without one who is still there the group would fall to a member by chance, unless it is a managed one.
    const isThere = (id: Id) => UserCacheService.findKnownUser(id)?.smallProfile.enabled !== false
    // A user group counts as an owner without a look at its people. A person counts unless known
    // to be disabled, so somebody who isn't in the cache counts as well.
    const hasOwner = userGroupIds.length > 0 || userIds.some(isThere)
    if (mayChangeOwners.value && !before.managed && !hasOwner) {
      takeRoles(group.value!)
      const text = 'at_least_one_group_owner_is_required'
      void ZvPopupService.alert(t(`members.notification.title.${text}`), t(`members.notification.body.${text}`))
      return false
    }
    const isIn = (ids: Id[]) => ids.includes(UserService.getUserId()!)
    // The user was a member and is in none of the wanted roles: that is leaving, so the copies are
    // put back and the leave action takes over. With owners A and the user, removing the user ends
    // here; moving the user to the readers doesn't, as the user is still in the wanted lists.
    if (hasOwner && isIn(memberIds.value) && !isIn(GroupCacheService.getAllMemberUserIdsFlatted(wanted))) {
      takeRoles(group.value!)
      return groupExits.leave(groupWrapper.value!)
    }
    try {
      // Read before the request, so that the rights at the time of saving decide whether the
      // owners are sent along.
      const withOwners = mayChangeOwners.value
      await withSpinner(() => GroupCacheService.changeRoles(before, wanted, { withOwners }))
      NotificationFactory.success()
      return true
    } catch (error) {
      // Loads the group afresh before asking again, as the user's rights may have changed since
      // the lists were shown.
      const mayStillChange = async () => {
        await GroupCacheService.getOrLoadGroupWrapper(before.id, true)
        return mayChangeMembers.value
      }
      const isImpossible = await tellIfImpossible(error, mayStillChange, NOTHING_WRITTEN)
      if (!isImpossible) reportFailure(error, 'MembersController: Error saving the roles', { tell: true })
      takeRoles(group.value!)
      // True here doesn't mean saved: it means that trying again is no use, and the user has been
      // told why. An ordinary failure gives false.
      return isImpossible
    }
  }

  function changed(role: Role) {
    // The role just changed is passed along, since somebody added to it can still stand in another
    // one.
    keepOneRoleEach(roles.value!, role)
    return save()
  }
  function giveRole(role: Role, userId: Id) {
    roles.value![role].userIds.push(userId)
    return changed(role)
  }

  async function refresh() {
    try {
      // Must come before the group is loaded, and if it fails the group isn't loaded either. The
      // failure is only logged, and the lists go on with the cached group.
      await UserCacheService.clearCache()
      await GroupCacheService.getOrLoadGroupWrapper(group.value!.id, true)
    } catch (error) {
      zvRemoteLogger.error('Members: Error refreshing group.', error)
    }
    if (group.value) takeRoles(group.value) // the people are asked for anew
  }

  async function showAllMembers() {
    try {
      const users = await withSpinner(() => GroupCacheService.loadAllGroupMembers(groupWrapper.value!))
      StatisticUserDialogService.showUsers({ users, headerTranslationKey: 'common.label.members' })
    } catch (error) {
      reportFailure(error, 'MembersController: Error loading user visibility', { tell: true })
    }
  }

  // New members are taken over before the server forgets them.
  let isOnScreen = false
  const seen = () => appEvents.send('group:members-seen', { groupWrapper: groupWrapper.value })
  // Another group starts with an empty list of new members.
  watch(() => group.value?.id, newMembers.clear)
  watch(memberIds, newMembers.membersChanged)
  watch(
    () => groupWrapper.value?.badges,
    (badges) => {
      newMembers.add(badges?.memberNewList)
      // The first, immediate run only gathers entries, as the tab isn't on screen yet. Later,
      // badges that arrive while it is shown are reported at once, but not when their sum is zero.
      if (isOnScreen && badges?.memberSum) seen()
    },
    { immediate: true },
  )
  useViewEvents({
    entered() {
      // Set before anything is reported, so that badges arriving from now on count as seen.
      isOnScreen = true
      seen()
    },
    left: () => (isOnScreen = false),
  })
  useResumeWhileShown('members', seen)

  // Being reactive, this unwraps the computed values, so users read `members.roles` without
  // `.value`. Destructuring would lose the updates.
  return reactive({
    group,
    /** Nothing when the group is gone: what was opened from the lists closes with them. */
    roles: computed(() => (GroupCacheService.existsCachedGroup(group.value?.id ?? '') ? roles.value : undefined)),
    newMembers: newMembers.list,
    userCount: computed(() => memberIds.value.length),
    userGroupCount: computed(() =>
      group.value ? GroupCacheService.getAllMemberUserGroupIdsFlatted(group.value).length : 0,
    ),
    mayChangeOwners,
    mayChangeMembers,
    mayAddUserGroups: computed(
      () => Boolean(group.value?.managed) && (UserService.hasRoleAdmin() || UserService.hasRoleSuperior()),
    ),
    mayConvert: computed(() => Boolean(group.value && mayConvert(group.value))),
    changed,
    giveRole,
    refresh,
    showAllMembers,
    openProfile: (userId: Id) => openProfile(userId, { caller: 'MembersController' }),
    sendCode: (userId: Id) =>
      openDialog(ZvModalService.showInviteeSignUpInstructions({ userId, groupWrapper: groupWrapper.value })),
    convertChat: () => openDialog(ZvModalService.showConvertChatIntoGroup({ groupWrapper: groupWrapper.value! })),
  })
}
