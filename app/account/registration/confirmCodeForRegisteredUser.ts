import { t } from '@/shell/languages/texts'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { UserService } from '@/shell/session/UserService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { subjects } from '@/shell/subjects'
import { NavigationService } from '@/navigation/NavigationService'
import { offerSignIn } from '@/navigation/signedOut'
import type { Id } from '@/shell/records'
import { withSpinner } from '@/ui/modal/withSpinner'

const textsOf = (problem: 'add_to_group_failed' | 'not_signed_in') =>
  [t(`invitee.notification.error.body.${problem}`), t(`invitee.notification.error.title.${problem}`)] as const

/** An invitation into a group by mail: `userId` is a member already, whoever else is signed in joins now. */
export async function confirmCodeForRegisteredUser(code: string, groupId: Id, userId: Id) {
  if (!UserService.signedIn()) return offerSignIn(...textsOf('not_signed_in'))
  if (UserService.getUserId() === userId) return NavigationService.navigateToGroup(groupId)
  try {
    await withSpinner(() => subjects.group!.confirmInvitation(code))
  } catch (error) {
    // Without an answer the invitation may be as good as before.
    return void (
      ServerErrorService.handleError(error, false) || NotificationFactory.error(...textsOf('add_to_group_failed'))
    )
  }
  NavigationService.navigateToGroup(groupId)
  NotificationFactory.success()
}
