import type { RouteLocationRaw } from 'vue-router'
import { CacheService } from '@/account/cache/CacheService'
import { Config, NECESSARY_BROWSER_CACHE_VERSION, NECESSARY_CACHE_VERSION, startState } from '@/shell/config'
import { UserService } from '@/shell/session/UserService'
import { zvStorage } from '@/shell/storage/zvStorage'

/** The first screen: the dashboard with a stored sign-in, else the way in that this build offers. */
export async function startRule(): Promise<RouteLocationRaw> {
  const signedIn = await UserService.signedInNonVolatile().catch(() => false)
  // Caches of another layout are emptied in the background; the dashboard opens at once.
  if (signedIn && cachesAreOutdated()) void CacheService.clearCache()
  rememberCacheVersions()
  return { name: signedIn ? 'home.main.dashboard' : startState(), replace: true }
}

/** Also for whoever signs in: an app that a link has opened never came through here, and its caches are new. */
export function rememberCacheVersions() {
  zvStorage.set('currentCacheVersion', NECESSARY_CACHE_VERSION)
  zvStorage.set('currentBrowserCacheVersion', NECESSARY_BROWSER_CACHE_VERSION)
}

/** For a page that comes back to its address, as after an update. Nobody has taken over yet what is stored. */
export function forgetOutdatedCaches() {
  if (cachesAreOutdated()) zvStorage.forgetCaches()
  rememberCacheVersions()
}

function cachesAreOutdated() {
  const { currentCacheVersion, currentBrowserCacheVersion } = zvStorage.p
  if (currentCacheVersion !== NECESSARY_CACHE_VERSION) return true
  return Config.IsBuildTargetBrowser && currentBrowserCacheVersion !== NECESSARY_BROWSER_CACHE_VERSION
}
