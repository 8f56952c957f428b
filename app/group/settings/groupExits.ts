import { NavigationService } from '@/navigation/NavigationService'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t, type KeyUnder } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { reportFailure } from '@/ui/modal/reportFailure'
import { NOTHING_WRITTEN, tellIfImpossible } from '@/ui/modal/tellIfImpossible'
import { unlessLeft } from '@/ui/modal/unlessLeft'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { GroupCacheService } from '../data/GroupCacheService'
import { endsAsAdmin, isAdministrated, mayChangeGroup } from '../data/mayChangeGroup'
import { mustFindOwner } from '../data/groupRules'
import type { Group } from '../Group'
import type { GroupWrapper } from '../GroupWrapper'
import type { VisibleUser } from '@/user/data/userDirectory'
import { hideChat } from './hideChat'

const text = (key: KeyUnder<'groupsettings'>) => t(`groupsettings.${key}`)
const really = (what: 'leave_group' | 'delete_group', body: string) =>
  ZvPopupService.confirm(text(`popup.title.${what}`), body, text(`popup.oktext.${what}`))

const failed = (what: 'leave_group' | 'delete_group', error: unknown) =>
  reportFailure(error, `SettingsController: ${what} failed`, {
    tell: [`groupsettings.notification.body.${what}_error`, `groupsettings.notification.title.${what}_error`],
  })

const reload = (groupId: Id) => GroupCacheService.getOrLoadGroupWrapper(groupId, true).catch(() => undefined)
/** Whether the group is gone: the server can have done it although its answer was lost. */
const isGone = async (groupId: Id, error: unknown) =>
  ServerErrorService.unanswered(error) &&
  GroupCacheService.getOrLoadGroupWrapper(groupId, true).then((held) => !held, ServerErrorService.notFound)

/** Administrators needn't be in a group that they delete: that it isn't among theirs says nothing. */
async function isDeleted(group: Group, error: unknown) {
  if (!(await isGone(group.id, error))) return false
  if (!endsAsAdmin(group)) return true
  const { loadGroupsForAdminRealm, loadOtherGroups } = GroupCacheService
  const groups = await (isAdministrated(group) ? loadGroupsForAdminRealm : loadOtherGroups)().catch(() => undefined) // logged there
  return Boolean(groups?.every(({ id }) => id !== group.id))
}

const myId = () => UserService.getUserId() ?? ''

/** The others who are left in a group, which goes on naming deleted users. */
async function findOthers(wrapper: GroupWrapper) {
  const members = await GroupCacheService.loadAllGroupMembers(wrapper)
  return members.filter(({ userId, smallProfile }) => userId !== myId() && !smallProfile.deleted)
}

async function sendToMembers({ group }: GroupWrapper) {
  const key = 'last_owner_cant_leave'
  await ZvPopupService.alert(text(`popup.title.${key}`), text(`popup.body.${key}`), text(`popup.oktext.${key}`))
  NavigationService.navigateToGroupMembersTab(group.id)
  return true
}

/** True when the user is through with it here: they have left, have to find a new owner, or can't leave. */
async function leave(wrapper: GroupWrapper): Promise<boolean> {
  const { group } = wrapper
  let found: { loaded: VisibleUser[] } | undefined
  try {
    found = await unlessLeft(withSpinner(() => findOthers(wrapper)))
  } catch (error) {
    failed('leave_group', error)
  }
  if (!found) return false
  const others = found.loaded
  if (mustFindOwner(group, myId(), others)) return sendToMembers(wrapper)
  // Administrators look after managed groups without being in them.
  const isLost = !group.managed && !others.length
  if (!(await really('leave_group', text(`popup.body.${isLost ? 'leave_last' : 'leave_group'}`)))) return false
  const place = router.currentRoute.value.fullPath
  try {
    const hasLeft = await withSpinner(
      () => GroupCacheService.leaveGroup(wrapper),
      text('notification.leave_group_progress'),
    )
    if (!hasLeft) return true
  } catch (error) {
    // The other owners can have gone since the group was loaded.
    const now = ServerErrorService.badRequest(error) && (await reload(group.id))
    if (now && mustFindOwner(now.group, myId(), others)) return sendToMembers(now)
    if (!(await isGone(group.id, error))) {
      failed('leave_group', error)
      return false
    }
  }
  // On a slow line its user can have gone on elsewhere.
  if (router.currentRoute.value.fullPath === place) NavigationService.navigateToHome()
  NotificationFactory.success(text('notification.leave_group_success'))
  return true
}

/** True when the group is gone. */
async function trash(wrapper: GroupWrapper): Promise<boolean> {
  const { group } = wrapper
  if (!(await really('delete_group', t('groupsettings.popup.body.delete_group', { name: group.name })))) return false
  try {
    await withSpinner(() => GroupCacheService.trashGroup(wrapper), text('notification.delete_group_progress'))
  } catch (error) {
    if (!(await isDeleted(group, error))) {
      if (!(await tellIfImpossible(error, () => endsAsAdmin(group) || mayChangeGroup(group), NOTHING_WRITTEN)))
        failed('delete_group', error)
      return false
    }
  }
  NotificationFactory.success(text('notification.delete_group_success'))
  return true
}

/** The ways out of a group or chat, with all that the user is asked and told. */
export const groupExits = { leave, trash, hide: hideChat }
