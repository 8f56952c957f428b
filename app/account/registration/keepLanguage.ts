import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { reportFailure } from '@/ui/modal/reportFailure'
import { UserCacheService } from '@/user/data/UserCacheService'

/** Who is new goes on in the language in which the app was opened. */
export async function keepLanguage() {
  const language = ZvLanguageService.getLanguage()
  await UserCacheService.getCurrentUser().catch(() => undefined)
  // At once: the switch to the language of the new record is still loading and gives way.
  void ZvLanguageService.setLanguageAndNotify(language)
  try {
    await UserCacheService.updateUserLanguage(language)
  } catch (error) {
    reportFailure(error, 'Error storing the language of a new user')
  }
}
