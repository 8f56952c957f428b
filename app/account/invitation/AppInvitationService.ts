import { openDialog } from '@/ui/modal/openDialog'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import type { Invited } from './records'

/** Creates the account of somebody new and shows how that person signs up. False when nobody was invited. */
async function inviteUser(): Promise<Invited | false> {
  const dialog = ZvModalService.showInviteeEditDetails()
  return (await openDialog(dialog, 'AppInvitationService: Close edit invitee details with error')) ?? false
}

export const AppInvitationService = { inviteUser }
