import { BASE_CONFIG } from '@/shell/config'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'

/** Where the app for phones can be had, in the user's language; nothing where this build has no address. */
export function storeAddresses() {
  const { settings } = BASE_CONFIG
  const language = ZvLanguageService.getLanguage() === 'de' ? 'German' : 'English'
  const { apkDownloadBaseUrl, serverAppKey } = settings
  return {
    appStore: settings.iosStoreBusinessManager ? '' : settings[`appleAppStoreUrl${language}`],
    playStore: settings[`googlePlayStoreUrl${language}`],
    package: apkDownloadBaseUrl ? `${apkDownloadBaseUrl}/downloads/${serverAppKey}_latest.apk` : '',
  }
}

export const storeBadges = {
  appStore: 'images/store/button_app_store_405x120.png',
  playStore: 'images/store/button_google_play_405x120.png',
}
