import { Config } from '@/shell/config'
import { t } from '@/shell/languages/texts'
import { UserService } from '@/shell/session/UserService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { clearViewCache } from '@/shell/viewCache'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { NavigationService } from '@/navigation/NavigationService'
import { caches, type GroupReference } from '@/shell/caches'
import { userServices } from '@/shell/subjects'
import { ImageInMemoryCacheService } from '@/ui/image/ImageInMemoryCacheService'
import { reportFailure } from '@/ui/modal/reportFailure'

/** The clean-up that waits for the end of start-up. */
let waiting: Promise<'success'> | undefined

/** Empties everything that is stored on this device and loads it anew. Tells the user how it ends, also when it fails. */
function clearCache(): Promise<'success'> {
  NotificationFactory.showWithSpinner(t('cacheservice.notification.clear_cache_progress'))
  const cleanUp = new Promise<'success'>((resolve) => {
    ZvUpdateService.afterStartup('cache', () => resolve(clearAll()))
  })
  // The user has been told: who doesn't wait for the end need not handle a failure.
  cleanUp.catch(() => undefined)
  // During start-up the hub keeps the first request only; later ones end with it.
  return Config.startupCompleted ? cleanUp : (waiting ??= cleanUp)
}

async function clearAll(): Promise<'success'> {
  let failure = 'CacheService: Unexpected error clearing cache'
  try {
    await userServices.started // what starts late has its part of the last run too
    ImageInMemoryCacheService.clear()
    await Promise.allSettled([
      caches.MessagesCacheService?.closeGroupConnection(),
      caches.ZvFileCacheService?.clearCompleteCache(),
    ])

    const usersCleared = caches.UserCacheService?.clearCache()
    caches.EventCacheService?.clearCacheForAllGroups()
    caches.GalleryCacheService?.clearCacheForAllGroups()
    caches.ChannelCacheService?.clearCache()
    const groupId = leaveGroup()

    failure = 'CacheService: Error clearing cache'
    await usersCleared
    caches.MessagesCacheService?.clearCacheForAllGroups()
    caches.BadgeCacheService?.reset()
    const groupsLoaded = caches.GroupCacheService?.refreshGroupWrappers(groupId)
    caches.CalendarCacheService?.clearCache()
    caches.MapCacheService?.clearCache()
    caches.LinkCacheService?.clearCache()
    caches.DocumentDispatchCacheService?.clearCache()
    caches.FormCacheService?.clearCache()

    failure = 'CacheService: Error refreshing groups'
    await groupsLoaded?.catch((error) => {
      NavigationService.navigateToHome()
      throw error
    })

    failure = 'CacheService: Unexpected error clearing cache'
    await new Promise((resolve) => setTimeout(resolve))
    await clearViewCache()
    caches.ZvDocumentCacheService?.clearCacheForAllGroups()
    NotificationFactory.success(t('cacheservice.notification.clear_cache_success'))
    return 'success'
  } catch (error) {
    NotificationFactory.hide()
    reportFailure(error, failure, {
      tell: ['cacheservice.notification.body.clear_cache_error', 'cacheservice.notification.title.clear_cache_error'],
    })
    throw error
  }
}

/** Makes no group active, so that its screen doesn't ask for what is being cleared; returns the group to come back to. */
function leaveGroup() {
  const groups = caches.GroupCacheService
  const groupId = UserService.signedIn() ? groups?.getGroupsMetaData().activeGroupWrapper?.group.id : undefined
  if (UserService.signedIn() && !groupId) NavigationService.navigateToHome()
  groups?.setActiveGroup()
  return groupId
}

/** Empties what is stored of one group and loads it anew. */
async function clearGroup(groupWrapper: GroupReference) {
  const { id } = groupWrapper.group
  const files = caches.ZvFileCacheService
  await Promise.allSettled([files?.clearGroupCacheForImages(id)])
  void files?.clearGroupCacheForDocuments(id)
  caches.MessagesCacheService?.clearCacheForGroup(groupWrapper)
  caches.EventCacheService?.clearCacheForGroup(groupWrapper)
  caches.GalleryCacheService?.clearCacheForGroup(groupWrapper)
  caches.BadgeCacheService?.reset()

  const groupsLoaded = caches.GroupCacheService?.refreshGroupWrappers()
  // The group waits for the list, also for a later one when this one fails, unless the user goes elsewhere.
  caches.GroupCacheService?.setActiveGroup(id)
  await groupsLoaded
  caches.ZvDocumentCacheService?.clearCacheForGroup(groupWrapper)
}

function clearCacheForGroup(groupWrapper: GroupReference) {
  NotificationFactory.success(t('groupsettings.notification.clear_cache_progress'))
  clearGroup(groupWrapper).then(
    () => NotificationFactory.success(t('groupsettings.notification.body.clear_cache_success')),
    (error) => {
      reportFailure(error, 'CacheService: Error clearing cache for group', {
        tell: ['groupsettings.notification.body.clear_cache_error', 'common.notification.title.unexpected_error'],
      })
    },
  )
}

export const CacheService = { clearCache, clearCacheForGroup }
