import { t, type PopupUnder } from '@/shell/languages/texts'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'

/** One of the errors that end a step of the registration, by the name of its texts. */
export const showError = (name: PopupUnder<'register.notification'>) =>
  void NotificationFactory.error(t(`register.notification.body.${name}`), t(`register.notification.title.${name}`))
