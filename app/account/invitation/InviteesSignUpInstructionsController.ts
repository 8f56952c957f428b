/*
 * Shows several invited people with their codes and opens documents for all of them or for one.
 * Registered people are left out at the start; for the others loadCode runs through a task pool
 * and writes code or failure into the same reactive objects that the list shows. The buttons for
 * all work on whoever has a way in at the moment of the click.
 */
import { computed, h, reactive } from 'vue'
import { Config } from '@/shell/config'
import { t } from '@/shell/languages/texts'
import { UserService } from '@/shell/session/UserService'
import { ZvTaskPoolService } from '@/shell/update/ZvTaskPoolService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { showActions } from '@/ui/modal/showActions'
import { hasWayIn, inviteeOf, isUnregistered, loadCode, type InviteeWithCode } from './codes'
import { isPhoneAllowed } from './inviteeForm'
import { InviteeSignUpInstructionsService } from './InviteeSignUpInstructionsService'
import type { InviteesParameters } from './records'
import type { Invitee } from './signUpSheet'
import { useSignUpPdfs } from './useSignUpPdfs'

const { shareCode, sendAppInvitationReminder } = InviteeSignUpInstructionsService

/**
 * The names become text children of the list items, so a name with angle brackets shows as it is
 * written.
 */
function tellOfMissing(names: string[]) {
  const list = () =>
    h(
      'ul',
      { class: 'zv-popup__names' },
      names.map((name) => h('li', name)),
    )
  void NotificationFactory.error(list, t('common.notification.title.unexpected_error'))
}

/** The codes load one after the other, a few at a time. */
export function useInviteesSignUpInstructionsController({ invitedUserWrappers }: InviteesParameters) {
  const pdfs = useSignUpPdfs()
  // The arrow function matters: `map(inviteeOf)` would pass the index as the second argument, and
  // the second person would get 1 as a code.
  const invitees = reactive(invitedUserWrappers.filter(isUnregistered).map((wrapper) => inviteeOf(wrapper)))
  const load = (invitee: InviteeWithCode) =>
    void ZvTaskPoolService.runWithLowPrio('app_load_user_code', () => loadCode(invitee))
  invitees.forEach(load)

  /** Who has no code is missing in the document, and named when it is there. */
  const openForAll = (open: (invitees: Invitee[]) => Promise<void>) => async () => {
    const known = invitees.filter(hasWayIn)
    const missing = invitees.filter((invitee) => !hasWayIn(invitee))
    // The document comes first and the names follow once `open` has resolved; without anybody
    // known only the names appear.
    if (known.length) await open(known)
    if (missing.length) tellOfMissing(missing.map(({ userWrapper }) => userWrapper.smallProfile.userDisplayName))
  }

  function showMenu(invitee: InviteeWithCode, event: Event) {
    const { userWrapper, code } = invitee
    const {
      userEmailAddressIsKnown: byEmail,
      userPhoneNumberIsKnown: byPhone,
      userDisplayName,
    } = userWrapper.smallProfile
    const info = (text: string) => t(`addmembers.invitee_info.label.${text}`)
    // An action that doesn't apply leaves a falsy entry in the list. Email wins over phone: with
    // both known the label ends in `email`, with the phone alone in `sms`, and then only where
    // phones are allowed.
    void showActions<unknown>(
      userDisplayName,
      [
        UserService.hasRoleAdmin() &&
          isUnregistered(userWrapper) &&
          (byEmail || (byPhone && isPhoneAllowed())) && {
            text: info(`send_invitation_via_${byEmail ? 'email' : 'sms'}`),
            icon: 'unread',
            run: () => sendAppInvitationReminder(userWrapper),
          },
        hasWayIn(invitee) && {
          text: info('generate_pdf_instructions'),
          icon: 'file',
          run: () => pdfs.open([invitee]),
        },
        Boolean(code) &&
          !Config.IsBuildTargetBrowser && {
            text: info('share_code').replace('&hellip;', '…'),
            icon: 'shareSmall',
            run: () => shareCode(code!),
          },
      ],
      event,
    )
  }

  // A failed code counts as settled in isReady, so one failure doesn't hold up the documents of
  // the others. Loading it again resets hasFailed, and isReady turns false until that try has
  // ended.
  return {
    invitees,
    isReady: computed(() => pdfs.state.isReady && invitees.every((invitee) => hasWayIn(invitee) || invitee.hasFailed)),
    load,
    showMenu,
    openSheets: openForAll(pdfs.open),
    openCodes: openForAll(pdfs.openCodes),
  }
}
