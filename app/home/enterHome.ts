import type { RouteLocationNormalized } from 'vue-router'
import { BASE_CONFIG } from '@/shell/config'
import { appEvents } from '@/shell/events'

/**
 * Runs on the way into a frame of the signed-in app: dialogs of the screens before must not cover it, and its address names the
 * organisation, so that a copied one leads others to the same.
 */
export function enterHome({ path, query, hash }: RouteLocationNormalized, from: RouteLocationNormalized) {
  const tenantKey = BASE_CONFIG.settings.serverTenantKey
  if (!query.tenantKey && tenantKey) return { path, query: { ...query, tenantKey }, hash, replace: true }
  // On the way between the console and the rest of the app somebody may still be writing: dialogs ask first then.
  const asks = from.matched.some(({ beforeEnter }) => beforeEnter === enterHome)
  appEvents.send('close-all-modals', { asks })
  return true
}
