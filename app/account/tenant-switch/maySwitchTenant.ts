/*
 * Decides whether the switch between organisations is offered, and opens its dialog.
 */
import { BASE_CONFIG } from '@/shell/config'
import { openDialog } from '@/ui/modal/openDialog'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import * as userStore from '@/user/data/userStore'

/** Whether the user works in several organisations of this build. Templates follow. */
export function maySwitchTenant() {
  const email = userStore.current()?.user.email?.toLowerCase()
  const { tenantSwitchMailDomains } = BASE_CONFIG.settings
  return (
    BASE_CONFIG.features.tenantKeyRequired && tenantSwitchMailDomains.some((domain) => email?.endsWith(`@${domain}`))
  )
}

export const showTenantSwitch = () => void openDialog(ZvModalService.showSwitchTenantDialog())
