import { UserService } from '@/shell/session/UserService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { UserCacheService } from '../data/UserCacheService'

/** Of the user who is signed in; a failure isn't kept. */
let held: { session: unknown; language: Promise<string> } | undefined

/** The browser's language when the organisation translates into it. */
function getDeviceLanguageForTranslation() {
  const language = navigator.language.slice(0, 2)
  const offered = TenantConfigurationService.getTenantProperties().languageTranslations
  return offered?.includes(language) ? language : 'en'
}

/** The language into which this user wants to have texts translated. With `force` it is asked for again. */
function getUserTranslateToLanguage(force = false) {
  const session = UserService.getSession()
  if (!force && held?.session === session) return held.language
  const language = UserCacheService.getCurrentUser().then(
    ({ user }) => user.languageTranslation || getDeviceLanguageForTranslation(),
  )
  held = { session, language }
  language.catch(() => (held = undefined))
  return language
}

export const ZvTranslationService = { getDeviceLanguageForTranslation, getUserTranslateToLanguage }
