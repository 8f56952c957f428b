import { zvRemoteLogger } from '../remoteLogger'
import { succeeds } from '../succeeds'
import { ZvNonvolatileStorage } from './ZvNonvolatileStorage'

const set =
  <T>(key: string) =>
  (value: T | undefined) =>
    ZvNonvolatileStorage.setItem(key, value)

async function read<T>(key: string): Promise<T | undefined> {
  try {
    return await ZvNonvolatileStorage.getItemNonVolatile<T>(key)
  } catch (error) {
    zvRemoteLogger.error(`ZvLocalSettings: Error getting value with key ${key}, error: ${JSON.stringify(error)}`)
    return undefined
  }
}
const get =
  <T>(key: string) =>
  () =>
    read<T>(key)

/** The themes that a user can choose. An empty text in their place stands for the organisation's choice. */
export type AppTheme = 'personal_automatic' | 'LIGHT' | 'DARK'
/** As text, since the native store holds no false. */
type BooleanText = 'true_as_string' | 'false_as_string'

/** The user's settings on this device. A setting that was never made reads as nothing; the reader has the default. */
export const ZvLocalSettings = {
  // The tenant layer knows the type of its record.
  setLastUsedTenantProperties: set<object>('lastUsedTenantProperties'),
  getLastUsedTenantProperties: get<any>('lastUsedTenantProperties'),
  /** The key is also kept outside of the record, so that a damaged record signs nobody out. */
  setLastUsedTenantKey: set<string>('lastUsedTenantKey'),
  getLastUsedTenantKey: get<string>('lastUsedTenantKey'),
  /** E-mail address or phone number. Browsers keep removed entries of local storage in their files for weeks. */
  setLastUsedUseremail: (value: string) => ZvNonvolatileStorage.setItemOnlyNonVolatile('lastUsedUseremail', value),
  forgetLastUsedUseremail: () => void succeeds(ZvNonvolatileStorage.removeItem('lastUsedUseremail')),
  getLastUsedUseremail: get<string>('lastUsedUseremail'),
  setFeatureIntroWalkthroughAlreadySeen: set<boolean>('featureIntroWalkthroughAlreadySeen'),
  getFeatureIntroWalkthroughAlreadySeen: get<boolean>('featureIntroWalkthroughAlreadySeen'),
  setDashboardHideArticles: set<BooleanText>('dashboardHideArticles'),
  getDashboardHideArticles: get<BooleanText>('dashboardHideArticles'),
  setDashboardShowArticlesOnlyIfThereAreNewArticles: set<boolean>('dashboardShowArticlesOnlyIfThereAreNewArticles'),
  getDashboardShowArticlesOnlyIfThereAreNewArticles: get<boolean>('dashboardShowArticlesOnlyIfThereAreNewArticles'),
  setDashboardHideChannels: set<boolean>('dashboardHideChannels'),
  getDashboardHideChannels: get<boolean>('dashboardHideChannels'),
  setHideUserGuidance: set<boolean>('hideUserGuidance'),
  getHideUserGuidance: get<boolean>('hideUserGuidance'),
  setDashboardArticleCount: set<number>('dashboardArticleCount'),
  getDashboardArticleCount: get<number>('dashboardArticleCount'),
  setAppTheme: set<AppTheme | ''>('appTheme'),
  getAppTheme: get<AppTheme | ''>('appTheme'),
  setScreenLockEnabled: set<boolean>('screenLockEnabled'),
  getScreenLockEnabled: get<boolean>('screenLockEnabled'),
  /** Seconds. */
  setScreenLockDuration: set<number>('screenLockDuration'),
  getScreenLockDuration: get<number>('screenLockDuration'),
  /** Milliseconds since 1970. */
  setScreenLockLastCheckTimestamp: set<number>('screenLockLastCheckTimestamp'),
  getScreenLockLastCheckTimestamp: get<number>('screenLockLastCheckTimestamp'),
  setProperty: (key: string, value: unknown) => ZvNonvolatileStorage.setItem(key, value),
  getProperty: <T>(key: string) => read<T>(key),
}
