import { computed, reactive } from 'vue'
import { CacheService } from '@/account/cache/CacheService'
import { pictureOf } from '@/document/upload/DocumentForUploadResult'
import { ImageUrlService } from '@/tenant/ImageUrlService'
import { useEditor } from '@/ui/modal/useEditor'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { openDialog } from '@/ui/modal/openDialog'
import { withProgress } from '@/ui/modal/withSpinner'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { isVeryLimited, PermissionService } from '@/user/roles/PermissionService'
import { mayConvert } from '../create/groupRights'
import { GroupCacheService } from '../data/GroupCacheService'
import type { GroupWrapper } from '../GroupWrapper'
import { closeWithGroup } from './closeWithGroup'
import { groupExits } from './groupExits'
import { groupFormOf, settingsOf, type GroupForm } from './groupForm'

export interface GroupSettingsParameters {
  groupWrapper: GroupWrapper
  /** An administrator edits a managed group, perhaps without being in it. */
  calledFromAppAdminRealm?: boolean
}

export function useGroupSettingsController(parameters: GroupSettingsParameters, closeModal: CloseModal) {
  const { id } = parameters.groupWrapper.group
  const isAdminRealm = Boolean(parameters.calledFromAppAdminRealm)
  /** Live: others can change the group and the user's own role in it meanwhile. */
  const wrapper = computed(() => GroupCacheService.getGroupWrapper(id) ?? parameters.groupWrapper)

  const before = groupFormOf(parameters.groupWrapper.group)
  const editor = useEditor<GroupForm, true>({
    name: 'SettingsController',
    record: before,
    save,
    closeModal: () => closeModal(),
    // The permissions aren't kept: others can have changed them meanwhile.
    keep: { name: `group/${id}`, except: ['options', 'roles', 'picked'] },
  })

  /** After a failure, of which the user has been told, the form stays as it is. */
  async function save(copy: GroupForm): Promise<true | undefined> {
    const { picked } = copy
    if (picked && !(await GroupCacheService.uploadGroupImage(id, pictureOf(picked), picked))) return undefined
    const { changeManaged, changeLook } = GroupCacheService
    const change = () =>
      (isAdminRealm ? changeManaged : changeLook)(settingsOf(before), settingsOf(copy), wrapper.value.group)
    return (await withProgress('save', change).catch(() => undefined)) ? true : undefined
  }

  /** Whoever empties a group puts everybody out at once, also when it was the wrong one. */
  async function askAndSave() {
    const [restrictions, earlier] = [Object.values(editor.copy.roles), Object.values(before.roles)]
    const isEmptied = isAdminRealm && isVeryLimited(restrictions) && !isVeryLimited(earlier)
    if (!isEmptied || (await PermissionService.showReallySaveDialogWithRestrictionWarning(restrictions)))
      await editor.save()
  }

  const closeAfter = async (exit: Promise<boolean>) => void ((await exit) && closeModal())

  // Administrators needn't be in the group that they edit.
  if (!isAdminRealm) closeWithGroup(id, closeModal)

  async function convertChat() {
    const dialog = ZvModalService.showConvertChatIntoGroup({ groupWrapper: wrapper.value })
    if (await openDialog(dialog)) closeModal()
  }

  return reactive({
    wrapper,
    isAdminRealm,
    form: editor.copy,
    editor: { ...editor, save: askAndSave },
    /** Whoever loses the role while typing keeps the form with what was typed. */
    mayEdit: computed(
      () => isAdminRealm || Boolean(wrapper.value.isCurrentUserGroupOwner) || editor.copy.name !== before.name,
    ),
    mayConvert: computed(() => mayConvert(wrapper.value.group)),
    picture: computed(() => ImageUrlService.groupPreview(id, wrapper.value.group.lastModified)),

    toggleFavorite: () => GroupCacheService.markGroupAsFavorite(wrapper.value).catch(() => undefined), // told there
    showNotificationSettings: () =>
      openDialog(ZvModalService.showGroupNotificationSettings({ group: wrapper.value.group })),
    clearCache: () => CacheService.clearCacheForGroup(wrapper.value),
    leave: () => closeAfter(groupExits.leave(wrapper.value)),
    trash: () => closeAfter(groupExits.trash(wrapper.value)),
    hide() {
      closeModal()
      void groupExits.hide(wrapper.value)
    },
    convertChat,
  })
}
