import { watchSession } from '@/shell/session/sameSession'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { UserCacheService } from '../data/UserCacheService'

/** Of the user who is signed in; a failure isn't kept. */
let held: { isOver(): boolean; language: Promise<string> } | undefined

/** The browser's language when the organisation translates into it. */
function getDeviceLanguageForTranslation() {
  const language = navigator.language.slice(0, 2)
  const offered = TenantConfigurationService.getTenantProperties().languageTranslations
  return offered?.includes(language) ? language : 'en'
}

/** The language into which this user wants to have texts translated. With `force` it is asked for again. */
function getUserTranslateToLanguage(force = false) {
  if (!force && held && !held.isOver()) return held.language
  const language = UserCacheService.getCurrentUser().then(
    ({ user }) => user.languageTranslation || getDeviceLanguageForTranslation(),
  )
  held = { isOver: watchSession(), language }
  language.catch(() => (held = undefined))
  return language
}

export const ZvTranslationService = { getDeviceLanguageForTranslation, getUserTranslateToLanguage }
