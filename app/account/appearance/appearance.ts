import { Config } from '@/shell/config'
import { appEvents } from '@/shell/events'
import { ZvLocalSettings as Settings, type AppTheme } from '@/shell/storage/ZvLocalSettings'
import { shownPostCounts } from '@/tenant/shownPostCounts'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { tenantTheme } from './themes'

declare module '@/shell/events' {
  interface AppEvents {
    /** The user has chosen anew what the start page shows on this device. */
    'dashboard:settings_changed': undefined
  }
}

/** What the user has chosen for this device. */
export interface Appearance {
  /** Empty: as the organisation has it. */
  theme: AppTheme | ''
  showArticles: boolean
  onlyNewArticles: boolean
  /** Empty: as many as the organisation wants. */
  articleCount: string
  showChannels: boolean
  showUserGuidance: boolean
}

const isSmall = () => Boolean(Config.ScreenDimensions?.isPhone || Config.ScreenDimensions?.isTablet)

/** So many posts the start page can show, and how many it shows when nothing is chosen. */
export function articleCounts() {
  const { desktop, mobile } = shownPostCounts(TenantConfigurationService.getTenantProperties())
  return isSmall()
    ? { possible: ['1', '2', '3', '4', '5', '6'], byDefault: mobile }
    : { possible: ['2', '4', '6'], byDefault: desktop }
}

export async function readAppearance(): Promise<Appearance> {
  const [theme, hideArticles, onlyNewArticles, count, hideChannels, hideUserGuidance] = await Promise.all([
    Settings.getAppTheme(),
    Settings.getDashboardHideArticles(),
    Settings.getDashboardShowArticlesOnlyIfThereAreNewArticles(),
    Settings.getDashboardArticleCount(),
    Settings.getDashboardHideChannels(),
    Settings.getHideUserGuidance(),
  ])
  const { sliderDisabled } = TenantConfigurationService.getTenantProperties()
  return {
    theme: theme ?? tenantTheme(),
    showArticles: hideArticles ? hideArticles === 'false_as_string' : !sliderDisabled,
    onlyNewArticles: Boolean(onlyNewArticles),
    articleCount: count ? String(count) : '',
    showChannels: !hideChannels,
    showUserGuidance: !hideUserGuidance,
  }
}

/** The look changes at once. */
export function saveAppearance(wanted: Appearance, before: Appearance) {
  // Who has never chosen a theme, or whether posts show, goes on following the organisation.
  if (wanted.theme !== before.theme) Settings.setAppTheme(wanted.theme)
  if (wanted.showArticles !== before.showArticles)
    Settings.setDashboardHideArticles(wanted.showArticles ? 'false_as_string' : 'true_as_string')
  Settings.setDashboardShowArticlesOnlyIfThereAreNewArticles(wanted.showArticles && wanted.onlyNewArticles)
  Settings.setDashboardHideChannels(!wanted.showChannels)
  Settings.setHideUserGuidance(!wanted.showUserGuidance)
  Settings.setDashboardArticleCount(Number(wanted.articleCount) || undefined)
  TenantConfigurationService.updateTheme(TenantConfigurationService.getTenantProperties())
  appEvents.send('dashboard:settings_changed')
}
