import { Config } from '@/shell/config'
import { t, type KeyUnder } from '@/shell/languages/texts'
import type { AppTheme } from '@/shell/storage/ZvLocalSettings'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'

const names: Record<AppTheme, KeyUnder<'common.label.theme'>> = {
  personal_automatic: 'automatic',
  LIGHT: 'light',
  DARK: 'dark',
}
export const themes = Object.keys(names) as AppTheme[]

/** What the organisation has laid down for this kind of device. */
export function tenantTheme(): AppTheme {
  const { themeMobile, themeDesktop } = TenantConfigurationService.getTenantProperties()
  return (Config.isMobileOrTablet ? themeMobile : themeDesktop) ?? 'personal_automatic'
}

/** Without a theme of their own people see the organisation's. */
export function themeName(theme?: AppTheme | ''): string {
  if (theme) return t(`common.label.theme.${names[theme]}`)
  return t('appearance.label.themeTenant', { themeTenant: themeName(tenantTheme()) })
}
