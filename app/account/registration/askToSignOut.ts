import { t } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { UserService } from '@/shell/session/UserService'
import { succeeds } from '@/shell/succeeds'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'

/**
 * For what can only go on with nobody signed in, such as a code for somebody else. Ask when it is known to be right.
 * False when the user would rather stay.
 */
export async function askToSignOut(reason = t('signin.question.body.sign_out_for_code')) {
  if (!UserService.signedIn()) return true
  const title = t('signin.question.title.sign_out')
  const agreed = await ZvPopupService.confirm(title, reason, t('common.button.sign_out'))
  if (agreed && UserService.signedIn()) {
    await UserService.signOutAndStay()
    await succeeds(ZvLanguageService.returnToVisitors()) // new members go on in the language in which they register
  }
  return agreed
}
