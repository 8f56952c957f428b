/*
 * Keeps the picked people and user groups in two reactive maps and decides who may enter them.
 * Single taps go through pickUser and pickGroup, which switch between in and out; pickAll only
 * adds. The signs for the rows come from the same sets that the taps are checked against, so a row
 * marked as taken is one that a tap refuses. The limit counts people, not user groups.
 */
import { shallowReactive } from 'vue'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import type { RowSign } from '@/ui/blocks/ListRow.vue'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import type { UserGroup, UserWrapper } from '@/user/data/User'
import type { AddUsersParameters, PickedUser } from '@/user/picker/records'

/** Who has been picked, in this order, and the rules for it. Who can't be picked is told why. */
export function createPicks(parameters: AddUsersParameters) {
  const { alreadyInUserListKey = 'addmembers.notification.user_already_in_list', maxNewMembersCount } = parameters
  // A missing list gives an empty map. Preset people count towards the limit.
  const users = shallowReactive(new Map<Id, PickedUser>(parameters.pickedUsers?.map((user) => [user.userId, user])))
  const userGroups = shallowReactive(
    new Map<Id, UserGroup>(parameters.pickedUserGroups?.map((group) => [group.id, group])),
  )
  const takenUsers = new Set(parameters.alreadyIncludedUserIds)
  const takenGroups = new Set(parameters.alreadyIncludedUserGroupIds)
  const pickedSingly = new Set(parameters.pickedSinglyUserIds)
  const isMe = (id: Id) => !parameters.canInviteHimself && id === UserService.getUserId()

  /** Picks somebody. False when no more are allowed. */
  function addUser(userWrapper: UserWrapper) {
    // Compared with undefined because 0 is a limit too: nobody can be added then.
    if (maxNewMembersCount !== undefined && users.size >= maxNewMembersCount) {
      NotificationFactory.info(parameters.maxNewMembersCountReachedMessage)
      return false
    }
    const { id: userId, firstname, lastname } = userWrapper.user
    const { userDisplayName } = userWrapper.smallProfile
    users.set(userId, { userId, firstname, lastname, userDisplayName, userWrapper })
    return true
  }

  function pickUser(wrapper: UserWrapper) {
    const { id } = wrapper.user
    const { userDisplayName } = wrapper.smallProfile
    // The order matters: oneself and those already in the list are refused before anything
    // changes. After that delete answers true if the person was picked, so a second tap takes them
    // out, even at the limit, and only somebody new reaches addUser.
    if (isMe(id)) NotificationFactory.info(t('addmembers.notification.info.you_cannot_invite_yourself'))
    else if (takenUsers.has(id)) NotificationFactory.info(t(alreadyInUserListKey, { userDisplayName }))
    else if (!users.delete(id)) addUser(wrapper)
  }

  function pickGroup(group: UserGroup) {
    if (takenGroups.has(group.id)) NotificationFactory.info(t('addmembers.notification.user_group_already_in_list'))
    else if (!userGroups.delete(group.id)) userGroups.set(group.id, group)
  }

  const signOf = (isTaken: boolean, isPicked: boolean): RowSign => (isTaken ? 'taken' : isPicked ? 'picked' : 'free')
  // Oneself shows as taken, unless the caller allows it.
  const signOfUser = (id: Id) => signOf(isMe(id) || takenUsers.has(id), users.has(id))

  return {
    users,
    userGroups,
    pickUser,
    pickGroup,
    // The filter comes first because these people are added and not switched: whoever is picked
    // already stays. addUser returns false at the limit, which ends every, so the notice comes
    // once and not for each person left over.
    pickAll: (wrappers: readonly UserWrapper[]) =>
      void wrappers.filter(({ user: { id } }) => signOfUser(id) === 'free' && !pickedSingly.has(id)).every(addUser),
    signOfUser,
    signOfGroup: (id: Id) => signOf(takenGroups.has(id), userGroups.has(id)),
  }
}
