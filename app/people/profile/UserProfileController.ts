import { computed, ref, shallowRef } from 'vue'
import type { Id } from '@/shell/records'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { openDialog } from '@/ui/modal/openDialog'
import { reportFailure } from '@/ui/modal/reportFailure'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { ZvUtilsService } from '@/ui/utilities/ZvUtilsService'
import type { UserWrapper } from '@/user/data/User'
import { UserCacheService } from '@/user/data/UserCacheService'
import { changeAccount } from '../leaving/changeAccount'
import { profileRights } from './profileRights'

export interface UserProfileParameters {
  userId: Id
  /** Set where the dialog is opened from the chat with this person. */
  hideStartChatButton?: boolean
}

/** Shows somebody as known, and at once loads what has changed. Every way out gives the caller the user's object. */
export function useUserProfileController({ userId }: UserProfileParameters, closeModal: CloseModal<UserWrapper>) {
  const wrapper = shallowRef(UserCacheService.findKnownUser(userId))
  const isLoading = ref(false)
  const rights = computed(() => wrapper.value && profileRights(wrapper.value))
  const close = () => closeModal(wrapper.value)

  async function load() {
    isLoading.value = true
    try {
      wrapper.value = await UserCacheService.reloadUser(userId)
    } catch (error) {
      reportFailure(error, 'UserProfileController: Error occurred loading user', { tell: !wrapper.value })
      if (!wrapper.value) closeModal()
    } finally {
      isLoading.value = false
    }
  }
  void load()

  /** Changes a role or the account. A failure has been told; what holds then is loaded too. */
  async function administer(action: (id: Id) => Promise<boolean>) {
    const isDone = await action(userId).catch(() => undefined)
    if (isDone !== false) await load()
  }

  async function deleteUser() {
    if (await changeAccount('delete')(userId).catch(load)) close()
  }

  async function sendCode() {
    const dialog = ZvModalService.showInviteeSignUpInstructions({ userWrapper: wrapper.value! })
    await openDialog(dialog, 'UserProfileController: Close show invitee sign up instructions with error')
  }

  async function edit() {
    close()
    const dialog = ZvModalService.showEditProfile({ userWrapper: wrapper.value! })
    await openDialog(dialog, 'UserProfileController: Close editprofile modal with error')
  }

  const copyLink = () =>
    ZvUtilsService.copyTextToClipboard(ZvUtilsService.getAppLink(`/user-profile?userId=${encodeURIComponent(userId)}`))

  return { wrapper, isLoading, rights, close, administer, deleteUser, sendCode, edit, copyLink }
}
