import { onScopeDispose } from 'vue'
import { popupTexts } from '@/shell/languages/popupTexts'
import { t, type TextKey } from '@/shell/languages/texts'
import type { Id, Restriction } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { findNewest } from '@/ui/modal/findNewest'
import { openDialog } from '@/ui/modal/openDialog'
import { messagesRead } from '@/ui/modal/popups'
import { reportFailure } from '@/ui/modal/reportFailure'
import { showActions, type SheetAction } from '@/ui/modal/showActions'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { nameOf } from '../custom-fields/customFields'
import type { SmallProfile, UserGroup } from '../data/User'
import { UserCacheService } from '../data/UserCacheService'
import { openProfile } from '../openProfile'
import type { AddUsersResult } from '../picker/records'
import { StatisticUserDialogService } from '../statistic/StatisticUserDialogService'
import { useRoleHolders } from './useRoleHolders'

export interface RoleSectionProps {
  /** Without a title there is only the list. */
  title?: string
  helpTextKey?: TextKey
  /** Who holds the role. Reactive: the section changes its lists in place. */
  restriction: Restriction
  /** Who holds a higher role, and keeps it when all who were found are added here. */
  higherUserIds?: Id[]
  /** Whose role the user may not change: they can't be added here. */
  fixedUserIds?: Id[]
  readOnly?: boolean
  /** Whole user groups can be added, too. */
  withUserGroups?: boolean
  /** Whoever isn't there yet can be created on the way. */
  withNewUsers?: boolean
  withoutRemoveAll?: boolean
  /** Stands there when nobody holds the role. */
  emptyText?: string
  /** Somebody has to hold the role: its absence shows as a warning. */
  required?: boolean
  /** For lists that are saved at once. After false those who were picked are offered for another try. */
  save?(): Promise<boolean>
  /** More things to do with a person of the list. */
  actions?: PersonAction[]
}

export interface PersonAction {
  text: string
  icon?: SheetAction['icon']
  /** Absent when everybody in the list has the action. */
  isFor?(profile: SmallProfile): boolean
  run(userId: Id): unknown
}

async function showUsersOf({ id, additionalUserIds }: UserGroup) {
  try {
    const users = await withSpinner(() =>
      UserCacheService.loadUserVisibility({ userIds: additionalUserIds, userGroupIds: [id] }),
    )
    StatisticUserDialogService.showUsers({ users, headerTranslationKey: 'common.label.user', hideEmptyState: true })
  } catch (error) {
    reportFailure(error, 'RoleSection: Error loading the users of a user group', { tell: true })
  }
}

/** For what is saved at once: not everybody who removes a whole user group can add it again. */
const askToRemoveGroup = () =>
  ZvPopupService.confirm(...popupTexts('members.popup', 'remove_user_group'), t('common.button.yes_remove'))

type Actions = (SheetAction | false | undefined)[]
const offered = (actions: Actions) => actions.filter((action) => action !== false && action !== undefined)

/** A sheet with a single entry would only be one more tap. */
function choose(title: string | undefined, actions: Actions, event: Event) {
  const [first, second] = offered(actions)
  if (second) void showActions(title, actions, event)
  else void first?.run()
}
const signOf = (actions: Actions) => (offered(actions).length > 1 ? 'menu' : 'opens')

export function useRoleSectionController(props: RoleSectionProps, tellChange: () => void) {
  const { holders, unseenGroupIds, state, loadUserGroups } = useRoleHolders(() => props.restriction)
  /** What was opened from a list must not change another one that has taken its place. */
  const gone = new AbortController()
  onScopeDispose(() => gone.abort())
  async function changed() {
    tellChange()
    return (await props.save?.()) ?? true
  }
  const isListed = (id: Id) => !gone.signal.aborted && props.restriction.userIds.includes(id)

  async function remove(kind: 'userIds' | 'userGroupIds', id: Id) {
    if (kind === 'userGroupIds' && props.save && !(await askToRemoveGroup())) return
    if (gone.signal.aborted) return
    const list = props.restriction[kind]
    for (let at = list.length - 1; at >= 0; at--) if (list[at] === id) list.splice(at, 1)
    void changed()
  }
  const removal = (kind: 'userIds' | 'userGroupIds', id: Id): SheetAction | false =>
    !props.readOnly && {
      text: t(`common.button.remove_${kind === 'userIds' ? 'user' : 'user_group'}_from_list`),
      icon: 'delete',
      isNegative: true,
      run: () => remove(kind, id),
    }

  const renew = async ({ id }: UserGroup) => ({
    userGroup: await findNewest(UserCacheService.loadUserGroups(), (group) => group.id === id),
  })
  async function edit(userGroup: UserGroup) {
    const result = await openDialog(ZvModalService.showAddOrEditUserGroup({ userGroup, renewed: renew(userGroup) }))
    if (!result) return
    await loadUserGroups()
    void changed()
  }

  const actionsOfUser = (id: Id, profile?: SmallProfile): Actions => [
    { text: t('common.button.open_profile'), icon: 'contacts', run: () => openProfile(id) },
    ...(props.actions ?? []).map(
      ({ text, icon = 'members', isFor, run }) =>
        (!isFor || (profile !== undefined && isFor(profile))) && { text, icon, run: () => isListed(id) && run(id) },
    ),
    removal('userIds', id),
  ]
  const actionsOfGroup = (group: UserGroup): Actions => [
    { text: t('common.button.show_users_of_user_group'), icon: 'members', run: () => showUsersOf(group) },
    UserService.hasRoleAdmin() && {
      text: t('common.button.show_or_edit_user_group'),
      icon: 'edit',
      run: () => edit(group),
    },
    removal('userGroupIds', group.id),
  ]

  async function add(picked?: AddUsersResult): Promise<void> {
    const { withUserGroups, restriction, fixedUserIds = [] } = props
    const result = await openDialog(
      ZvModalService.showAddUsersAndUserGroupsFromRight({
        titleKey: withUserGroups ? 'common.label.user_and_user_groups' : 'common.label.user',
        selectUserGroupsEnabled: withUserGroups,
        alreadyIncludedUserIds: [...restriction.userIds, ...fixedUserIds],
        alreadyIncludedUserGroupIds: restriction.userGroupIds,
        pickedSinglyUserIds: props.higherUserIds,
        currentUserMayInviteOtherNotRegisteredUsers: props.withNewUsers,
        canInviteHimself: true,
        disableNextStepButtonIfEmptyList: true,
        pickedUsers: picked?.users,
        pickedUserGroups: picked?.userGroups,
        signal: gone.signal,
      }),
    )
    if (!result) return
    // The list can be another one by now.
    const { userIds, userGroupIds } = props.restriction
    userIds.push(...result.users.map(({ userId }) => userId).filter((id) => !userIds.includes(id)))
    userGroupIds.push(...result.userGroups.map(({ id }) => id).filter((id) => !userGroupIds.includes(id)))
    if (await changed()) return
    await messagesRead()
    if (!gone.signal.aborted && UserService.signedIn()) await add(result)
  }

  return {
    holders,
    unseenGroupIds,
    state,
    loadUserGroups,
    add: () => add(),
    /** Nobody removes what isn't in sight. */
    removeAll() {
      props.restriction.userIds.splice(0)
      props.restriction.userGroupIds.splice(0, Infinity, ...unseenGroupIds.value)
      void changed()
    },
    showUserActions: (id: Id, profile: SmallProfile | undefined, event: Event) =>
      choose(profile?.userDisplayName, actionsOfUser(id, profile), event),
    showGroupActions: (group: UserGroup, event: Event) => choose(nameOf(group.title), actionsOfGroup(group), event),
    signOfUser: (id: Id, profile?: SmallProfile) => signOf(actionsOfUser(id, profile)),
    signOfGroup: (group: UserGroup) => signOf(actionsOfGroup(group)),
  }
}
