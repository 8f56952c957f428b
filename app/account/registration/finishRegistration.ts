import { appEvents } from '@/shell/events'
import { ZvLocalSettings } from '@/shell/storage/ZvLocalSettings'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { openDialog } from '@/ui/modal/openDialog'
import { askToSignOut } from './askToSignOut'
import type { RegistrationDetails } from './records'

/** Goes on with a registration whose code was right. Whoever is signed in here until now is somebody else. */
export async function finishRegistration(registrationDetails: RegistrationDetails, code: string, failure: string) {
  if (!(await askToSignOut())) return
  if (registrationDetails.username) void ZvLocalSettings.setLastUsedUseremail(registrationDetails.username)
  appEvents.send('close-all-modals')
  const parameters = { registrationDetails, code, isAwaited: true }
  await openDialog(ZvModalService.showRegisterFinishProfile(parameters), failure)
}
