/*
 * Lets the user pick people and turns them into a chat or a group, then opens it. Both ways start
 * with a picker dialog, whose null result ends them without creating anything. They differ after a
 * failure: the chat way opens its picker again by itself with the same people, while the group way
 * rejects and leaves the next try to the caller, who holds the picked people in `chosen`.
 */
import { NavigationService } from '@/navigation/NavigationService'
import { t } from '@/shell/languages/texts'
import type { DocumentForUploadResult } from '@/document/upload/DocumentForUploadResult'
import type { Id } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { AppSystemService } from '@/tenant/AppSystemService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { openDialog } from '@/ui/modal/openDialog'
import { messagesRead } from '@/ui/modal/popups'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import type { PickedUser } from '@/user/picker/records'
import { mayStartChat } from '../create/groupRights'
import { GroupCacheService } from '../data/GroupCacheService'
import type { Group } from '../Group'
import type { NewGroup } from '../data/GroupDataService'

const tenant = () => TenantConfigurationService.getTenantProperties()
/** The people who have been picked for a group that isn't there yet. */
interface Chosen {
  users?: PickedUser[]
}

const mayUse = AppSystemService.isProtectedButAllowedForCurrentUser
const FAILURE = 'GroupMemberService: Error opening the dialog to add users'

/**
 * Finds an existing chat of exactly two owners, one of them this person. Owners me and u2 match
 * for u2; me, u2 and u3 don't.
 */
const chatWith = (userId: Id) =>
  GroupCacheService.getGroupWrappers().find(({ group: { rapid, ownerRestriction } }) => {
    // A set, so that an id listed twice counts as one person.
    const members = new Set(ownerRestriction.userIds)
    return rapid && members.size === 2 && members.has(userId)
  })

async function startChat(pickedUsers?: PickedUser[]): Promise<void> {
  const chat = { rapid: true, name: '' } as Group
  GroupCacheService.initRestrictions(chat)
  // The limit includes the user, so 8 lets 7 others be picked. Without a limit, or with 0, the
  // dialog gets none.
  const { maxMembersInRapidGroup } = tenant()
  const result = await openDialog(
    ZvModalService.showAddUsersAndUserGroupsFromBottom({
      titleKey: 'dashboard.button.start_chat',
      nextStepButtonKeyIfEmptyList: 'common.button.start',
      nextStepButtonKeyIfNotEmptyList: 'common.button.start',
      disableNextStepButtonIfEmptyList: true,
      isMostlyOne: true,
      alreadyInUserListKey: 'addmembers.notification.info.user_is_already_member',
      maxNewMembersCount: maxMembersInRapidGroup ? maxMembersInRapidGroup - 1 : undefined, // the user is there, too
      maxNewMembersCountReachedMessage: t('addmembers.notification.info.no_more_members_in_rapid_group_allowed', {
        maxMembersInRapidGroup,
      }),
      pickedUsers,
      zvIsNarrowInsetModal: true,
    }),
    FAILURE,
  )
  // Covers both going back and an answer without people.
  if (!result?.users.length) return
  // Everybody in a chat is an owner, which is also where `chatWith` looks for them.
  chat.ownerRestriction.userIds = result.users.map(({ userId }) => userId)
  const [first, second] = chat.ownerRestriction.userIds
  // Only a single pick can lead to an existing chat; with two or more a new one is created. A
  // failed creation becomes undefined, which leads to another try below.
  const wrapper =
    (!second && chatWith(first!)) || (await withSpinner(() => GroupCacheService.create(chat)).catch(() => undefined)) // the user has been told
  if (wrapper) return NavigationService.navigateToGroup(wrapper.group.id)
  // Waits for the failure message to be read before the picker opens again. Meanwhile the user can
  // have been signed out or lost the right to start chats, hence the check that follows.
  await messagesRead()
  if (UserService.signedIn() && mayStartChat()) return startChat(result.users) // for another try
}

/** Lets the user choose people and opens the chat with them. Two people have one chat only. */
export const selectMembersAndStartDirectMessage = () => startChat()

/**
 * The last step of creating a group: lets the user choose its members, creates it and opens it. "success" when it is there,
 * nothing when the user went back; fails when it couldn't be created, which the user has been told. `chosen` keeps the
 * people for another try.
 */
export async function selectMembersAndCreateGroup(
  group: NewGroup,
  image?: string | Blob,
  picked?: DocumentForUploadResult,
  chosen: Chosen = {},
): Promise<'success' | undefined> {
  const result = await openDialog(
    ZvModalService.showAddUsersAndUserGroupsFromRight({
      titleKey: 'addmembers.navbar.label.add_members',
      nextStepButtonKeyIfEmptyList: 'common.button.skip',
      nextStepButtonKeyIfNotEmptyList: 'common.button.invite',
      showBackInsteadOfCancelButton: true,
      alreadyInUserListKey: 'addmembers.notification.info.user_is_already_member',
      currentUserMayInviteOtherNotRegisteredUsers: mayUse(tenant().inviteNotRegisteredUsersProtection),
      pickedUsers: chosen.users,
    }),
    FAILURE,
  )
  // Only null is going back. An empty choice goes on and creates a group without further members.
  if (!result) return undefined
  // Written before the group is created, so that the people survive a failure. This works only if
  // the caller passes the same object again; the default one is forgotten after the call.
  chosen.users = result.users
  const { userIds = [], userGroupIds = [] } = group.readerRestriction ?? {}
  // Joins the readers already set in the form with those picked, each once: u2 from the form and
  // u3, u2 from the dialog give u2, u3.
  const readerRestriction = {
    userIds: [...new Set([...userIds, ...result.users.map(({ userId }) => userId)])],
    userGroupIds: [...new Set([...userGroupIds, ...result.userGroups.map(({ id }) => id)])],
  }
  // A failure isn't caught here: it rejects for the caller, and neither the success message nor
  // the navigation below happens.
  const { group: created } = await withSpinner(() =>
    GroupCacheService.create({ ...group, readerRestriction }, image, picked),
  )
  // Counts the joined lists, so readers from the form alone are enough for the text about invited
  // members.
  const hasMembers = readerRestriction.userIds.length > 0 || readerRestriction.userGroupIds.length > 0
  const text = hasMembers ? 'group_created_members_invited_success' : 'group_created_no_members_invited_success'
  NotificationFactory.success(t(`addmembers.notification.body.${text}`))
  NavigationService.navigateToGroup(created.id)
  return 'success'
}
