import { computed, onScopeDispose, reactive, ref } from 'vue'
import { AppInvitationService } from '@/account/invitation/AppInvitationService'
import { byName } from '@/content/byName'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { Id } from '@/shell/records'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { openDialog } from '@/ui/modal/openDialog'
import { ZvActionSheetService } from '@/ui/modal/ZvActionSheetService'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { askBeforeReload } from '@/ui/utilities/leaveWarning'
import { UserCacheService } from '@/user/data/UserCacheService'
import { openProfile } from '@/user/openProfile'
import type { AddUsersParameters, AddUsersResult } from '@/user/picker/records'
import { usePeopleSearch } from '@/user/search/usePeopleSearch'
import { UserSearchService } from '@/user/search/UserSearchService'
import { useAllowedUserGroups } from './useAllowedUserGroups'
import { createPicks } from './picks'

/** The people whom a group names, by name. Nobody can pick who is gone. */
async function membersOf(groupId: Id) {
  const group = GroupCacheService.getGroupWrapper(groupId)?.group
  const ids = [...new Set(group && GroupCacheService.getAllMemberUserIdsFlatted(group))]
  await UserCacheService.preloadUsers(ids)
  const wrappers = await Promise.all(ids.map((id) => UserCacheService.getUser(id)))
  const users = wrappers.filter((wrapper) => typeof wrapper === 'object')
  return UserSearchService.mergeSearchResult(
    users.filter(({ userLoadingError, smallProfile }) => !userLoadingError && !smallProfile.deleted),
    [],
  )
}

export function usePickerController(
  parameters: AddUsersParameters,
  closeModal: CloseModal<AddUsersResult>,
  showResults: () => void,
) {
  /** One of the user's groups, whose members are listed in place of everybody. */
  const groupId = ref<Id>('')
  const people = usePeopleSearch({
    enabledOnly: true,
    instead: () => (groupId.value ? membersOf(groupId.value) : undefined),
    showResults,
  })
  const userGroups = useAllowedUserGroups(() => people.text.value)
  if (parameters.selectUserGroupsEnabled) void userGroups.load()
  const picks = createPicks(parameters)

  async function createUser() {
    const result = await AppInvitationService.inviteUser().catch(() => undefined) // the user has been told
    if (result) picks.pickUser(result.invitedUserWrapper)
  }

  async function createUserGroup() {
    const group = await openDialog(
      ZvModalService.showAddOrEditUserGroup(),
      'AddUsersAndUserGroupsController: Error opening the user group editor',
    )
    if (!group || typeof group === 'string') return
    userGroups.add(group)
    picks.pickGroup(group)
  }

  onScopeDispose(
    askBeforeReload(() => picks.users.size > 0),
    true,
  )

  return reactive({
    ...people,
    ...picks,
    groupId,
    /** The user's groups, by name. */
    groupOptions: computed(() =>
      byName(
        GroupCacheService.getGroupWrappers().filter(({ group }) => !group.rapid),
        ({ displayName }) => displayName,
      ).map(({ group, displayName }) => ({ value: group.id, label: displayName })),
    ),
    allowedGroups: userGroups,
    count: computed(() => picks.users.size + picks.userGroups.size),
    createUser,
    createUserGroup,
    openProfile,
    done: () => closeModal({ users: [...picks.users.values()], userGroups: [...picks.userGroups.values()] }),
    /** Closes the dialog. Whoever has picked people is asked first: a slip doesn't drop them. */
    cancel() {
      if (picks.users.size) ZvActionSheetService.showConfirmCancelActionSheet(() => closeModal())
      else closeModal()
    },
  })
}
