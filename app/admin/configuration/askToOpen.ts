import { t } from '@/shell/languages/texts'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import type { TenantProperties } from '@/tenant/TenantProperties'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'

/** With what strangers can join. The pattern holds for mail addresses only. */
const openWays = (settings: TenantProperties) => ({
  open_to_strangers: settings.registrationWithEmailAllowed && !settings.emailWhitelistRegex,
  open_to_phones: settings.registrationWithEmailAllowed && settings.smsSelfRegistrationEnabled,
})

/** Asks whoever opens the organisation to strangers, which neither an empty pattern nor one for mail addresses looks like. */
export function askToOpen(settings: TenantProperties) {
  const [now, before] = [openWays(settings), openWays(TenantConfigurationService.getTenantProperties())]
  const way = (['open_to_strangers', 'open_to_phones'] as const).find((each) => now[each] && !before[each])
  if (!way || before.open_to_strangers) return undefined
  return ZvPopupService.confirm(
    t('appconfiguration.popup.title.open_to_strangers'),
    t(`appconfiguration.popup.body.${way}`),
    t('common.button.yes_save_changes'),
  )
}
