import { BASE_CONFIG, Config } from '../config'

/** What tells the back end which app, organisation and platform is asking. Read anew for each request. */
export const appHeaders = () => ({
  'X-APP-KEY': BASE_CONFIG.settings.serverAppKey,
  'X-TENANT-KEY': BASE_CONFIG.settings.serverTenantKey,
  'X-OS': Config.OS.platformName,
  'X-RELEASE': Config.AppVersion,
})
