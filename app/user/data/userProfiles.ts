import { appEvents } from '@/shell/events'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { Id } from '@/shell/records'
import { currentUser } from './currentUser'
import type { UserProfile } from './User'
import { UserDataService } from './UserDataService'
import { userLoading } from './userLoading'
import { userStore } from './userStore'

declare module '@/shell/events' {
  interface AppEvents {
    /** The user has saved the own profile: channels, forms and more can open or close by it. */
    'userprofile:changed-own-userprofile': undefined
  }
}

/** Saves a profile and tells the user how it ended. */
async function updateUserProfile(userId: Id, profile: UserProfile) {
  try {
    await UserDataService.updateUserProfile(userId, profile)
  } catch (error) {
    reportFailure(error, 'UserCacheService: Error updating user profile', {
      tell: [
        'editprofile.notification.body.update_profile_error',
        'editprofile.notification.title.update_profile_error',
      ],
    })
    throw error
  }
  const isOwn = userId === UserService.getUserId()
  const reload = isOwn ? currentUser.loadCurrentUser() : userLoading.reloadUser(userId)
  await reload.catch(() => undefined) // it is saved all the same
  if (isOwn) appEvents.send('userprofile:changed-own-userprofile')
  NotificationFactory.success(t('common.notification.save_success'))
}

async function updateLanguage(field: 'language' | 'languageTranslation', value: string, request: Promise<unknown>) {
  try {
    const response = await request
    const wrapper = userStore.current()
    if (wrapper) {
      wrapper.user[field] = value
      userStore.changed(wrapper)
    }
    return response
  } catch (error) {
    const name = field === 'language' ? 'language' : 'translation language'
    zvRemoteLogger.error(`UserCacheService: Error updating user ${name} on server`, error)
    throw error
  }
}

export const userProfiles = {
  updateUserProfile,
  updateUserLanguage: (language: string) =>
    updateLanguage('language', language, UserDataService.updateUserLanguage(language)),
  /** An empty language ends the translation. */
  updateUserTranslationLanguage: (language: string) =>
    updateLanguage(
      'languageTranslation',
      language,
      language
        ? UserDataService.updateUserTranslationLanguage(language)
        : UserDataService.removeUserTranslationLanguage(),
    ),
}
