import { NavigationService } from '@/navigation/NavigationService'
import { t } from '@/shell/languages/texts'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'

/** Leaves the console for a record's own page. Administrators have it only when they are among those who see the record. */
export function showToUsers(mayRead: boolean, open: () => void) {
  if (!mayRead) {
    const name = 'no_read_permission'
    return void NotificationFactory.error(t(`common.notification.body.${name}`), t(`common.notification.title.${name}`))
  }
  open()
  NavigationService.broadcastAppAdminConsoleOpenedOrClosed()
}
