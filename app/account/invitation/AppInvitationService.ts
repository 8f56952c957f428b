import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import type { UserWrapper } from '@/user/data/User'

/** Creates the account of somebody who isn't registered yet. False: it was left; nothing: it failed, and the user was told. */
function inviteUser(): Promise<{ invitedUserWrapper: UserWrapper } | false | void> {
  NotificationFactory.comingSoon()
  return Promise.resolve(false)
}

export const AppInvitationService = { inviteUser }
