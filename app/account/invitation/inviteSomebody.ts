import { openDialog } from '@/ui/modal/openDialog'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import type { Invited } from './records'

/** Creates the account of somebody new and shows how that person signs up. False when nobody was invited. */
export async function inviteSomebody(): Promise<Invited | false> {
  const dialog = ZvModalService.showInviteeEditDetails()
  return (await openDialog(dialog, 'AppInvitationService: Close edit invitee details with error')) ?? false
}
