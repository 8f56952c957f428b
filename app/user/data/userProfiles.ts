import { appEvents } from '@/shell/events'
import { noticeKeys } from '@/shell/languages/popupTexts'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { reportFailure } from '@/ui/modal/reportFailure'
import { tellIfImpossible, tellImpossible } from '@/ui/modal/tellIfImpossible'
import type { Id } from '@/shell/records'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { valuesOf } from '../custom-fields/customFields'
import * as currentUser from './currentUser'
import { leadsOthers } from './leadsOthers'
import type { User, UserProfile } from './User'
import { UserDataService } from './UserDataService'
import * as userLoading from './userLoading'
import * as userStore from './userStore'

declare module '@/shell/events' {
  interface AppEvents {
    /** The user has saved the own profile: channels, forms and more can open or close by it. */
    'userprofile:changed-own-userprofile': undefined
  }
}

/** Chosen options can come back in another order. */
const plain = (value = '') => value.split(',').toSorted().join()

/** What the organisation can lock. */
const lockable = (record: UserProfile | User) => [record.firstname, record.lastname, ...Object.values(valuesOf(record))]

/** Fields that the organisation has locked meanwhile stay as they were, and the server says nothing of it. */
function isRefused(sent: UserProfile, before: User, now: User) {
  const [old, kept] = [lockable(before), lockable(now)]
  return lockable(sent).some(
    (value, index) =>
      value !== undefined && plain(value) !== plain(old[index]) && plain(kept[index]) === plain(old[index]),
  )
}

/** Saves a profile and tells the user how it ended. */
export async function updateUserProfile(userId: Id, profile: UserProfile) {
  const before = userStore.findAnywhere(userId)?.user
  const isOwn = userId === UserService.getUserId()
  try {
    await UserDataService.updateUserProfile(userId, profile)
  } catch (error) {
    if (!(await tellIfImpossible(error, () => isOwn || leadsOthers('editUserProfileSuperiorEnabled'))))
      reportFailure(error, 'UserCacheService: Error updating user profile', {
        tell: noticeKeys('editprofile.notification', 'update_profile_error'),
      })
    throw error
  }
  const reload = isOwn ? currentUser.loadCurrentUser() : userLoading.reloadUser(userId)
  const now = await reload.catch(() => undefined) // it is saved all the same
  if (isOwn) appEvents.send('userprofile:changed-own-userprofile')
  if (before && now && isRefused(profile, before, now.user)) {
    tellImpossible('editprofile.popup.body.fields_locked')
    void TenantConfigurationService.refreshTenantProperties().catch(() => undefined) // the form will show them locked
  } else NotificationFactory.success(t('common.notification.save_success'))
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

export const updateUserLanguage = (language: string) =>
  updateLanguage('language', language, UserDataService.updateUserLanguage(language))
/** An empty language ends the translation. */
export const updateUserTranslationLanguage = (language: string) =>
  updateLanguage(
    'languageTranslation',
    language,
    language
      ? UserDataService.updateUserTranslationLanguage(language)
      : UserDataService.removeUserTranslationLanguage(),
  )
