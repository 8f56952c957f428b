import { t } from '@/shell/languages/texts'
import { router } from '@/shell/router'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { afterSignIn } from './afterSignIn'

export function sayNotSignedIn() {
  if (afterSignIn.sessionHasEnded()) return // which the user hears of already
  void NotificationFactory.error(
    t('navigation.notification.error.body.not_signed_in'),
    t('navigation.notification.error.title.not_signed_in'),
  )
}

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
