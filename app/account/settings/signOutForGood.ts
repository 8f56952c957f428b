/*
 * Signs the user out and reports the success, after a question if there are written words to lose.
 */
import { h } from 'vue'
import { t } from '@/shell/languages/texts'
import { UserService } from '@/shell/session/UserService'
import { writtenWords } from '@/shell/session/writtenWords'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'

/** Who chooses to leave leaves no words behind, also none that were on their way. */
export async function signOutForGood() {
  const losses = writtenWords.losses()
  // Without losses nobody is asked. A refusal returns before anything has changed, so the session
  // goes on.
  if (losses.length && !(await askToLose(losses))) return
  await UserService.signOut()
  NotificationFactory.success(t('mysettings.notification.sign_out_success'))
}

function askToLose(losses: ReturnType<typeof writtenWords.losses>) {
  // One list entry per loss, whose key is part of the text's key.
  const names = () => losses.map((what) => h('li', t(`mysettings.question.loss.${what}`)))
  const body = () => [t('mysettings.question.body.losses'), h('ul', { class: 'zv-popup__names' }, names())]
  return ZvPopupService.confirm(t('mysettings.question.title.losses'), body, t('common.button.sign_out'))
}
