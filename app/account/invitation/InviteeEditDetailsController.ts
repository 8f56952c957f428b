/*
 * Drives the form that invites a new person, from the typed contact to the sheet with the code.
 * Each recognised contact goes to the address check; submit waits for the form and for that check,
 * then lets the editor run save. That creates the invitation, fetches the new user and returns
 * both, after which the form closes and the instructions open. When the server refuses, save hands
 * the error to `refused` and returns undefined.
 */
import { computed, ref, toRef, watch } from 'vue'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { useForm } from '@/ui/blocks/form'
import { useEditor } from '@/ui/modal/useEditor'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { openDialog } from '@/ui/modal/openDialog'
import { reportFailure } from '@/ui/modal/reportFailure'
import { tellIfImpossible } from '@/ui/modal/tellIfImpossible'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import type { UserWrapper } from '@/user/data/User'
import { useAddressCheck } from '@/user/data/useAddressCheck'
import { UserCacheService } from '@/user/data/UserCacheService'
import { submitAddress } from '../registration/submitAddress'
import { RegistrationDataService } from '../registration/RegistrationDataService'
import { RegistrationService } from '../registration/RegistrationService'
import { emptyForm, entryOf, isPhoneAllowed, kindOf, type InviteeForm } from './inviteeForm'
import { mayInvite } from './mayInvite'
import type { Invited } from './records'

/**
 * Taken off the service once, when the module loads: a spy set on UserCacheService later doesn't
 * reach these two.
 */
const { findUserByEmailAddress, findUserByMobilePhoneNumber } = UserCacheService

/** Creates the account of somebody new. The form stays until the server has taken it. */
export function useInviteeEditDetailsController(closeModal: CloseModal<Invited>) {
  const form = useForm()
  /** The field whose value the server has found to be somebody else's. */
  const takenFieldId = ref<number>()
  const editor = useEditor<InviteeForm, Invited & { code: string }>({
    name: 'AppInvitationService',
    record: emptyForm(),
    isNew: true,
    save,
    keep: {
      name: 'invitee',
      fields: ['contact', 'firstname', 'lastname', 'values'],
      named: 'contact',
    },
    // The caller gets the user without the code, which goes to the instructions alone. They open
    // after the form has closed, and not at all when it closes without a result.
    closeModal(invited) {
      closeModal(invited && { invitedUserWrapper: invited.invitedUserWrapper })
      if (invited) showInstructions(invited.invitedUserWrapper, invited.code)
    },
  })
  const invitee = editor.copy

  const lookUp = useAddressCheck(undefined, (address) =>
    (kindOf(address) === 'email' ? findUserByEmailAddress : findUserByMobilePhoneNumber)(address),
  )
  // With `sync` the check starts in the same step as the change, so a submit right after the last
  // key asks about the current contact, not the one before. A half-typed contact passes on the
  // falsy answer of kindOf instead of the text.
  watch(() => kindOf(invitee.contact) && invitee.contact, lookUp.check, { flush: 'sync', immediate: true })

  async function submit() {
    const isReady = await submitAddress(form, toRef(invitee, 'contact')).catch((error: unknown) =>
      reportFailure(error, 'AppInvitationService: Error loading the numbering plans', { tell: true }),
    )
    // An empty contact has nothing to look up, so the user's confirmation takes the place of
    // isFree. A no from either ends here, before anything is sent.
    if (!isReady || !(invitee.contact ? await lookUp.isFree() : await confirmWithoutAddress())) return
    await editor.save()
  }

  async function save(copy: InviteeForm) {
    // Cleared first, so that a second try doesn't go on marking the field that the first one
    // failed on.
    takenFieldId.value = undefined
    try {
      const { userId, code } = await RegistrationDataService.createAppInvitation(entryOf(copy))
      const invitedUserWrapper = (await UserCacheService.getUser(userId)) as UserWrapper
      return { invitedUserWrapper, code }
    } catch (error) {
      await refused(error)
      return undefined
    }
  }

  // Goes from the most precise answer to the vaguest. A conflict that names a field, say '7', sets
  // takenFieldId to 7 and ends there; a conflict without a field goes on like other errors. The
  // general message comes last, when neither the lost right nor the form explains the refusal.
  async function refused(error: unknown) {
    const fieldId = ServerErrorService.conflict(error) && ServerErrorService.getDetailValue(error, 'customFieldId')
    if (fieldId) return void (takenFieldId.value = Number(fieldId))
    if (await tellIfImpossible(error, mayStillInvite)) return
    // With the settings that were loaded anew the field itself can say that this address may not come in.
    if (!(await form.submit())) return
    reportFailure(error, 'AppInvitationService: Error inviting the user', {
      tell: ['userdirectory.notification.body.invite_user_error', 'userdirectory.notification.title.invite_user_error'],
    })
  }

  return {
    editor: { save: submit, cancel: editor.cancel },
    invitee,
    takenFieldId,
    lookUp: lookUp.state,
    canSave: computed(() => lookUp.state.outcome === 'free'),
  }
}

/** The organisation can have taken the right away since its settings were loaded. */
async function mayStillInvite() {
  await TenantConfigurationService.refreshTenantProperties()
  return mayInvite()
}

/** Without an address nothing can be sent: the user has to pass on the code, or how to get in without one. */
function confirmWithoutAddress() {
  // Gives invite_user_without_email_address, with _or_phone_number added where phones are allowed.
  // The title uses that key in both cases, the body only where passwords exist.
  const text = `invite_user_without_email_address${isPhoneAllowed() ? '_or_phone_number' : ''}` as const
  return ZvPopupService.confirm(
    t(`addmembers.invitee_info.popup.title.${text}`),
    t(
      `addmembers.invitee_info.popup.body.${RegistrationService.hasPasswords() ? text : 'invite_company_account_without_address'}`,
    ),
    t('common.button.yes_add'),
  )
}

function showInstructions(userWrapper: UserWrapper, code: string) {
  // The code goes along because the sheet's controller asks the server for one only when it gets
  // none.
  const dialog = ZvModalService.showInviteeSignUpInstructions({ userWrapper, code, isAwaited: true })
  void openDialog(dialog, 'AppInvitationService: Close show invitee sign up instructions with error')
}
