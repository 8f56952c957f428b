import { TenantConfigurationService } from '../tenant/TenantConfigurationService'
import { UserCacheService } from '../user/UserCacheService'

let userLanguage: Promise<string> | undefined

/** The browser's language when the organisation translates into it. */
function getDeviceLanguageForTranslation() {
  const language = navigator.language.slice(0, 2)
  const offered = TenantConfigurationService.getTenantProperties().languageTranslations
  return offered?.includes(language) ? language : 'en'
}

/** The language into which this user wants to have texts translated. With `force` it is asked for again. */
function getUserTranslateToLanguage(force = false) {
  if (!userLanguage || force)
    userLanguage = UserCacheService.getCurrentUser().then(
      ({ user }) => user.languageTranslation || getDeviceLanguageForTranslation(),
    )
  return userLanguage
}

export const ZvTranslationService = { getDeviceLanguageForTranslation, getUserTranslateToLanguage }
