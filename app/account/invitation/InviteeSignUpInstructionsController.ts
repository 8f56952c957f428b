/*
 * Fills the sheet of one invited person and sends that person a reminder. Loading starts at once
 * without being awaited, so `invitee` is undefined at first and both computed values stay falsy
 * until it is set. A user who can't be loaded closes the sheet; a missing code leaves it open,
 * because loadCode notes the failure on the invitee and `retry` can run it again.
 */
import { computed, shallowRef } from 'vue'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { UserWrapper } from '@/user/data/User'
import { UserCacheService } from '@/user/data/UserCacheService'
import { inviteeOf, isUnregistered, loadCode, type InviteeWithCode } from './codes'
import { InviteeSignUpInstructionsService } from './InviteeSignUpInstructionsService'
import { isPhoneAllowed } from './inviteeForm'
import { mayInvite } from './mayInvite'
import type { InviteeParameters } from './records'

/** Who may invite for the whole organisation does that; others act as owners of the group. */
export function useInviteeSignUpInstructionsController(
  { userWrapper, userId, code, groupWrapper }: InviteeParameters,
  closeModal: CloseModal,
) {
  // Decides three things alike: where the code comes from, who may remind and which reminder goes
  // out.
  const group = mayInvite() ? undefined : groupWrapper
  const invitee = shallowRef<InviteeWithCode>()

  async function load() {
    try {
      // One of userWrapper and userId has to be given; the id counts only without a wrapper.
      const wrapper = userWrapper ?? ((await UserCacheService.getUser(userId!)) as UserWrapper)
      invitee.value = inviteeOf(wrapper, code)
    } catch (error) {
      closeModal()
      return reportFailure(error, 'InviteeSignUpInstructionsController: Error loading the user', { tell: true })
    }
    if (!code) await retry()
  }
  const retry = () => loadCode(invitee.value!, group)

  const hasAddress = computed(() => {
    const profile = invitee.value?.userWrapper.smallProfile
    return profile && (profile.userEmailAddressIsKnown || profile.userPhoneNumberIsKnown)
  })
  const mayRemind = computed(
    () =>
      invitee.value &&
      hasAddress.value &&
      (invitee.value.userWrapper.smallProfile.userEmailAddressIsKnown || isPhoneAllowed()) &&
      isUnregistered(invitee.value.userWrapper) &&
      (group ? group.isCurrentUserGroupOwner : mayInvite()),
  )

  async function remind() {
    const { sendAppInvitationReminder, sendGroupInvitationReminder } = InviteeSignUpInstructionsService
    const person = invitee.value!.userWrapper
    const isSent = group
      ? await sendGroupInvitationReminder(person, group.group.id)
      : await sendAppInvitationReminder(person)
    // After a failure the sheet stays, so that the user can try again.
    if (isSent) closeModal()
  }

  void load()
  return { invitee, hasAddress, mayRemind, retry, remind }
}
