/*
 * Edits, creates or deletes one user group on a working copy. Saving and removing both run inside
 * the working copy's `finish` and give it undefined when a check, a question or the server stops
 * them. An existing group is saved by merging the edits into the newest loaded state, while a new
 * one is created directly. Removal checks the usages both before and after its question.
 */
import { reactive, shallowRef } from 'vue'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { popupTexts } from '@/shell/languages/popupTexts'
import type { Id } from '@/shell/records'
import { succeeds } from '@/shell/succeeds'
import { isNameMissing } from '@/ui/modal/missingName'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { reportAdminFailure } from '@/ui/modal/reportAdminFailure'
import { reportFailure } from '@/ui/modal/reportFailure'
import { saveMerged } from '@/ui/modal/saveMerged'
import { withProgress, withSpinner } from '@/ui/modal/withSpinner'
import { useWorkingCopy } from '@/ui/modal/useWorkingCopy'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import type { UserGroup } from '@/user/data/User'
import { UserCacheService } from '@/user/data/UserCacheService'
import { PermissionService } from '@/user/roles/PermissionService'
import { isUsed } from './usageKinds'

/**
 * The string lets whoever opened the dialog tell a deletion from a saved group.
 */
type Result = UserGroup | 'user_group_deleted'

const newGroup = () => ({ title: { [ZvLanguageService.getLanguage()]: '' } })

/** Whether nothing uses the group. The user is told when something does, or when that can't be found out. */
async function mayDelete({ id }: UserGroup) {
  try {
    // `isUsed` rejects as soon as one kind of usage can't be loaded. That lands in the catch
    // below, so an unknown answer blocks the deletion just as a usage does.
    if (!(await withSpinner(() => isUsed(id)))) return true
  } catch (error) {
    reportFailure(error, 'AddOrEditUserGroupController: Error checking usages of user group', { tell: true })
    return false
  }
  await ZvPopupService.alert(...popupTexts('add-or-edit-user-group.popup', 'usage_found_cannot_be_deleted'))
  return false
}

/**
 * A group that is still being created has no id, so `id` is optional here.
 */
type Edited = Omit<UserGroup, 'id'> & { id?: Id; cmId?: string }

const update = (id: Id, before: Edited, edited: Edited) =>
  saveMerged({
    before,
    edited,
    async load() {
      // The failure is reported here and thrown again. If it were swallowed, `groups` would be
      // undefined and the search below would break with an unrelated error.
      const groups = await UserCacheService.loadUserGroupsForAdminRealm().catch(async (error) => {
        await reportAdminFailure(error, 'AddOrEditUserGroupController: Error loading the newest user group')
        throw error
      })
      // Gives undefined when the group is no longer among the loaded ones.
      return groups.find((group) => group.id === id)
    },
    // `id` comes last, so the merged record can't replace the id of the group that was opened.
    send: (merged) => UserCacheService.updateUserGroup({ ...merged, id }),
  })

export function useEditUserGroupController(group: UserGroup | undefined, closeModal: CloseModal<Result>) {
  // The defaults precede the group's own fields and so fill in just those that it lacks. A new
  // group starts with an empty title in the current language and is kept under `userGroup/new`.
  const { copy, cancel, finish } = useWorkingCopy<Edited, Result>({
    name: 'AddOrEditUserGroupController',
    record: { description: {}, additionalUserIds: [], readProtection: [], ...(group ?? newGroup()) },
    isNew: !group,
    closeModal,
    keep: { name: `userGroup/${group?.id ?? 'new'}`, named: 'title' },
  })

  const save = () =>
    finish(async (record, before) => {
      if (isNameMissing(record.title)) return undefined
      // A group needs at least one source of people: everybody, a visibility rule or a single
      // added user. With the first two unset and an empty id list, the alert shows and nothing is
      // sent.
      if (!record.everybody && !record.userVisibility && !record.additionalUserIds.length)
        return void ZvPopupService.alert(...popupTexts('add-or-edit-user-group.popup', 'no_user_selected'))
      if (!(await PermissionService.showReallySaveDialog())) return undefined
      const send = () => (group ? update(group.id, before, record) : UserCacheService.createUserGroup(record))
      // A failed request becomes undefined, the same answer as a declined question.
      return withProgress('save', send).catch(() => undefined) // told there
    })

  // Needs an existing group: `group` is asserted here, and a new one has nothing to delete.
  const remove = () =>
    finish(async () => {
      if (!(await mayDelete(group!))) return undefined
      if (!(await ZvPopupService.confirmDeletion(...popupTexts('add-or-edit-user-group.popup', 'delete_user_group'))))
        return undefined
      // Somebody else can have used the group while the question was open.
      if (!(await mayDelete(group!))) return undefined
      // `succeeds` gives a yes or no in place of an error, so a failed deletion ends here without
      // the success notice.
      if (!(await succeeds(withSpinner(() => UserCacheService.deleteUserGroup(group!))))) return undefined
      NotificationFactory.success()
      return 'user_group_deleted'
    })

  /** The language whose texts are edited. */
  const language = shallowRef('')

  return reactive({ copy, language, save, remove, cancel })
}
