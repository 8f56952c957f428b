import { t } from '@/shell/languages/texts'
import { UserService } from '@/shell/session/UserService'
import { writtenWords } from '@/shell/session/writtenWords'
import type { PopupText } from '@/ui/modal/markupText'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { listLosses } from './listLosses'
import { lossesThroughSignIn } from './lossesThroughSignIn'

/**
 * For what can only go on with nobody signed in, such as a code for somebody else. Ask when it is known to be right.
 * False when the user would rather stay.
 */
export async function askToSignOut(reason?: PopupText) {
  if (!UserService.signedIn()) return true
  const title = t('signin.question.title.sign_out')
  const agreed = await ZvPopupService.confirm(title, reason ?? reasonOfCode(), t('common.button.sign_out'))
  if (!agreed || !UserService.signedIn()) return agreed
  await UserService.signOutAndStay()
  if (!reason) lossesThroughSignIn.areAgreed()
  return agreed
}

/** Whose code it is nobody knows here: unsent words wait for their writer, but not beyond the sign-in of somebody else. */
function reasonOfCode(): PopupText {
  const reason = t('signin.question.body.sign_out_for_code')
  const losses = writtenWords.lossesToOthers()
  if (!losses.length) return reason
  return () => [`${reason} ${t('signin.question.body.losses')}`, listLosses(losses)]
}
