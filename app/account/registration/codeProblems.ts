import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { noticeTexts } from '@/shell/languages/popupTexts'
import type { PopupUnder } from '@/shell/languages/texts'
import { UserService } from '@/shell/session/UserService'
import { offerSignIn } from '@/navigation/signedOut'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'

/** Why a code opens nothing although it once did, by the name of the texts: its person has the new one, or has to ask. */
export function replacedCode(error: unknown) {
  const { getDetailValue } = ServerErrorService
  if (!getDetailValue(error, 'isReplaced')) return undefined
  return getDetailValue(error, 'isSent') === false ? 'registration_code_replaced' : 'registration_old_code_used'
}

/** Why a code, or the registration that it has opened, leads nowhere, by the name of the texts; nothing for other failures. */
export function refusedCode(error: unknown) {
  if (ServerErrorService.conflict(error)) return 'registration_already_completed_error'
  return replacedCode(error) ?? (ServerErrorService.notFound(error) ? 'no_code_in_link_error' : undefined)
}

/** One of the errors that end a step of the registration, by the name of its texts. */
export function showError(name: PopupUnder<'register.notification'>) {
  const texts = noticeTexts('register.notification', name)
  if (name !== 'registration_already_completed_error') void NotificationFactory.error(...texts)
  // Many people keep the link of their invitation, and open the app by it from then on.
  else if (UserService.signedIn()) NotificationFactory.info(texts[1])
  else offerSignIn(...texts)
}
