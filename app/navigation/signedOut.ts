import { t } from '@/shell/languages/texts'
import { router } from '@/shell/router'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { afterSignIn } from './afterSignIn'

function say(body: string, title: string) {
  if (afterSignIn.sessionHasEnded()) return // which the user hears of already
  void NotificationFactory.error(body, title)
}

export const sayNotSignedIn = () =>
  say(t('navigation.notification.error.body.not_signed_in'), t('navigation.notification.error.title.not_signed_in'))

/** For posts that aren't public, or not yet: whoever has been sent the link may have no account. */
export const sayPostNotPublic = () =>
  say(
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
