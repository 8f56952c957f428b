import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import * as userStore from '../data/userStore'

/** The browser's language when the organisation translates into it. */
function getDeviceLanguageForTranslation() {
  const language = navigator.language.slice(0, 2)
  const offered = TenantConfigurationService.getTenantProperties().languageTranslations
  return offered?.includes(language) ? language : 'en'
}

/**
 * The language into which this user wants to have texts translated; nothing until the user is there. Templates and computed
 * values follow when the user chooses another one.
 */
function getUserTranslateToLanguage() {
  const user = userStore.current()?.user
  return user && (user.languageTranslation || getDeviceLanguageForTranslation())
}

export const ZvTranslationService = { getDeviceLanguageForTranslation, getUserTranslateToLanguage }
