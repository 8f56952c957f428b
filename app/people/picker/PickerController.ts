/*
 * Runs the dialog in which people and user groups are picked. One search text feeds the people
 * search, the allowed user groups and the user's own groups, and whatever is chosen ends up in the
 * one store from createPicks. From there done hands users and user groups to closeModal as two
 * arrays, while cancel closes without a result. People and user groups created on the way enter
 * the same store.
 */
import { computed, onScopeDispose, reactive, ref } from 'vue'
import { AppInvitationService } from '@/account/invitation/AppInvitationService'
import type { Id } from '@/shell/records'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { openDialog } from '@/ui/modal/openDialog'
import { ZvActionSheetService } from '@/ui/modal/ZvActionSheetService'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { askBeforeReload } from '@/ui/utilities/leaveWarning'
import { openProfile } from '@/user/openProfile'
import type { UserWrapper } from '@/user/data/User'
import type { AddUsersParameters, AddUsersResult } from '@/user/picker/records'
import { usePeopleSearch } from '@/user/search/usePeopleSearch'
import { useAllowedUserGroups } from './useAllowedUserGroups'
import { createPicks } from './picks'
import { membersOf, useOwnGroups } from './useOwnGroups'

export function usePickerController(
  parameters: AddUsersParameters,
  closeModal: CloseModal<AddUsersResult>,
  showResults: () => void,
) {
  /** One of the user's groups, whose members are listed in place of everybody. */
  const groupId = ref<Id>('')
  const people = usePeopleSearch({
    enabledOnly: true,
    // The empty id of the start gives undefined, so members stand in only while a group is chosen.
    instead: () => (groupId.value ? membersOf(groupId.value) : undefined),
    showResults,
  })
  const userGroups = useAllowedUserGroups(() => people.text.value)
  if (parameters.selectUserGroupsEnabled) void userGroups.load()
  const picks = createPicks(parameters)
  const ownGroups = useOwnGroups(picks, () => people.text.value)

  async function createUser() {
    const result = await AppInvitationService.inviteUser().catch(() => undefined) // the user has been told
    if (!result) return
    // The same rules hold as for a tap: at the limit the new person exists but isn't picked.
    picks.pickUser(result.invitedUserWrapper)
    people.refresh() // it lacks whoever has just come
  }

  async function createUserGroup() {
    const group = await openDialog(ZvModalService.showAddOrEditUserGroup())
    if (!group || typeof group === 'string') return
    userGroups.add(group)
    picks.pickGroup(group)
  }

  const done = () => closeModal({ users: [...picks.users.values()], userGroups: [...picks.userGroups.values()] })

  function pressUser(wrapper: UserWrapper) {
    // Has to be read before pickUser changes the map.
    const isFirst = !picks.users.size
    picks.pickUser(wrapper)
    // The size is read again because pickUser can refuse: a tap on somebody who is already in the
    // list leaves it at 0, and the dialog stays open.
    if (parameters.isMostlyOne && isFirst && picks.users.size) done()
  }

  // What askBeforeReload returns runs when the scope ends; true keeps Vue from warning where there
  // is no active scope.
  onScopeDispose(
    askBeforeReload(() => picks.users.size > 0),
    true,
  )

  // reactive unwraps the refs and computed values spread in here, so they are read without .value.
  return reactive({
    ...people,
    ...picks,
    groupId,
    groupOptions: computed(() =>
      ownGroups.all.value.map(({ group, displayName }) => ({ value: group.id, label: displayName })),
    ),
    allowedGroups: userGroups,
    ownGroups,
    count: computed(() => picks.users.size + picks.userGroups.size),
    createUser,
    createUserGroup,
    openProfile,
    done,
    pressUser,
    /** Closes the dialog. Whoever has picked people is asked first: a slip doesn't drop them. */
    cancel() {
      // People handed in as already picked count too; user groups alone don't, so with 0 users and
      // 2 groups it closes at once.
      if (picks.users.size) ZvActionSheetService.showConfirmCancelActionSheet(() => closeModal())
      else closeModal()
    },
  })
}
