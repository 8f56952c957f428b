import { appEvents } from '@/shell/events'
import { noticeTexts } from '@/shell/languages/popupTexts'
import { t } from '@/shell/languages/texts'
import { router } from '@/shell/router'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import * as afterSignIn from './afterSignIn'

let isAsked = false

/** For what can't be shown until somebody signs in: offers that. */
export function offerSignIn(body: string, title: string) {
  if (isAsked) return
  isAsked = true
  const options = { cancelText: t('common.button.close') }
  void ZvPopupService.confirm(title, body, t('common.button.sign_in'), options).then((isWanted) => {
    isAsked = false
    if (isWanted) appEvents.send('user:wants-sign-in')
  })
}

export function sayNotSignedIn() {
  if (afterSignIn.sessionHasEnded()) return // the user hears of it already
  offerSignIn(...noticeTexts('navigation.notification.error', 'not_signed_in'))
}

/** For posts that aren't public, or not yet: whoever has been sent the link may have no account. */
export const sayPostNotPublic = () =>
  offerSignIn(
    t('navigation.notification.error.body.post_not_public'),
    t('mynotifications.notification.title.post_not_available_anymore'),
  )

/** For what only users can see: leads to the first screen and tells why. */
export function leadToSignIn() {
  ZvUpdateService.afterStartup(
    'group-navigation-not-signed-in',
    () => {
      void router.replace('/')
      sayNotSignedIn()
    },
    true,
  )
}
