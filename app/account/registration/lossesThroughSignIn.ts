import { t } from '@/shell/languages/texts'
import { UserService } from '@/shell/session/UserService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { listLosses, type Losses } from './listLosses'

/** The time without a user in which somebody has agreed to them already. */
let agreedIn: number | undefined

function ask(losses: Losses) {
  if (agreedIn === UserService.getSession()) return Promise.resolve(true)
  const body = () => [t('signin.question.body.losses_of_others'), listLosses(losses)]
  return ZvPopupService.confirm(t('signin.question.title.losses_of_others'), body, t('common.button.log_in'))
}

/** On a shared device a sign-in deletes what the last user hasn't sent: that one was told that it is still there. */
export const lossesThroughSignIn = {
  start: () => UserService.doBeforeLosses(ask),
  /** To be called once the last user is signed out, who has been told. */
  areAgreed: () => void (agreedIn = UserService.getSession()),
}
