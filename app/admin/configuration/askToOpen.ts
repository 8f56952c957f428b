import { t } from '@/shell/languages/texts'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import type { TenantProperties } from '@/tenant/TenantProperties'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'

/** Whether strangers can join, with any mail address. */
const isOpen = ({ registrationWithEmailAllowed, emailWhitelistRegex }: TenantProperties) =>
  Boolean(registrationWithEmailAllowed && !emailWhitelistRegex)

/** Asks whoever opens the organisation to strangers, which an empty pattern does without looking like it. */
export function askToOpen(settings: TenantProperties) {
  if (!isOpen(settings) || isOpen(TenantConfigurationService.getTenantProperties())) return undefined
  return ZvPopupService.confirm(
    t('appconfiguration.popup.title.open_to_strangers'),
    t('appconfiguration.popup.body.open_to_strangers'),
    t('common.button.yes_save_changes'),
  )
}
