import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { UserService } from '@/shell/session/UserService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { reportFailure } from '@/ui/modal/reportFailure'
import { UserCacheService } from '@/user/data/UserCacheService'

const KEY = 'language of a new user'

/** Who has chosen another language meanwhile keeps that. */
export const endKeepingLanguage = () => ZvUpdateService.removeResumeOrOnline(KEY)

/** Who is new goes on in the language in which the app was opened, also when the line is lost just then. */
export async function keepLanguage(language = ZvLanguageService.getLanguage(), userId = UserService.getUserId()) {
  endKeepingLanguage()
  if (userId !== UserService.getUserId()) return
  await UserCacheService.getCurrentUser().catch(() => undefined)
  // At once: the switch to the language of the new record is still loading and gives way.
  void ZvLanguageService.setLanguageAndNotify(language)
  try {
    await UserCacheService.updateUserLanguage(language)
  } catch (error) {
    reportFailure(error, 'Error storing the language of a new user')
    if (ServerErrorService.unanswered(error))
      ZvUpdateService.onResumeOrOnline(KEY, () => keepLanguage(language, userId))
  }
}
