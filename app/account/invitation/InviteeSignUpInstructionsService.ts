import { subjects } from '@/shell/subjects'
import { BASE_CONFIG } from '@/shell/config'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { unlessDone } from '@/shell/http/unlessDone'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { reportFailure } from '@/ui/modal/reportFailure'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvSocialShareService } from '@/ui/share/ZvSocialShareService'
import type { UserWrapper } from '@/user/data/User'
import { UserCacheService } from '@/user/data/UserCacheService'
import { UserDataService } from '@/user/data/UserDataService'
import { RegistrationDataService } from '../registration/RegistrationDataService'

/** Hands a code to another app of the device, with the organisation's name where the invited person is asked for that first. */
function shareCode(code: string) {
  const { appName, serverTenantName } = BASE_CONFIG.settings
  const text = t('addmembers.share_code.messages_email', { appName, code })
  const place = BASE_CONFIG.features.tenantKeyRequired ? `, ${t('common.label.tenant_key')}: ${serverTenantName}` : ''
  return ZvSocialShareService.share(text + place)
}

/** Sends an invitation once more. True when it has left; otherwise the user has been told why not. */
async function remind({ user }: UserWrapper, send: () => Promise<unknown>) {
  const { id, invitationSent: wasInvited } = user
  const isInvited = async () => !wasInvited && (await UserDataService.loadUser(id)).invitationSent
  try {
    await withSpinner(() => unlessDone(send(), isInvited), t('members.notification.send_reminder_progress'))
  } catch (error) {
    explain(error)
    return false
  }
  NotificationFactory.success(t('members.notification.send_reminder_success'))
  void UserCacheService.getUser(id, true).catch(() => undefined) // has been logged
  return true
}

function explain(error: unknown) {
  if (ServerErrorService.conflict(error)) {
    const text = 'reminder_max_retries_exceeded'
    void NotificationFactory.error(t(`members.notification.body.${text}`), t(`members.notification.title.${text}`))
    return
  }
  reportFailure(error, 'InviteeSignUpInstructionsService: An error occurred while sending invitation reminder', {
    tell: ['members.notification.body.send_reminder_error', 'common.notification.title.unexpected_error'],
  })
}

/** Passes on the codes of people who haven't registered yet. */
export const InviteeSignUpInstructionsService = {
  shareCode,
  sendAppInvitationReminder: (invitee: UserWrapper) =>
    remind(invitee, () => RegistrationDataService.sendAppInvitationReminder(invitee.user.id, invitee.user.email)),
  sendGroupInvitationReminder: (invitee: UserWrapper, groupId: Id) =>
    remind(invitee, async () => subjects.group?.sendInvitationReminder(groupId, invitee.user.id)),
}
