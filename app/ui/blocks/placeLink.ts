import type { RouteLocationNamedRaw, RouteLocationPathRaw } from 'vue-router'
import { BASE_CONFIG, Config } from '@/shell/config'
import { router } from '@/shell/router'

export type LinkedPlace = RouteLocationNamedRaw | RouteLocationPathRaw

export const isForBrowser = ({ button, ctrlKey, metaKey, shiftKey }: MouseEvent) =>
  button > 0 || ctrlKey || metaKey || shiftKey

/** Browsers open links in other tabs and windows; any other press does what the element does, or a link in it. */
function pressed(event: MouseEvent) {
  if (isForBrowser(event)) event.stopPropagation()
  else if ((event.target as Element).closest('a') === event.currentTarget) event.preventDefault()
}

/**
 * What makes an element a link for a PC's mouse; to keys and screen readers it stays the button that it is on phones, where a
 * resting finger would get the browser's menu.
 */
export function placeLink(place?: LinkedPlace) {
  if (!place || Config.isMobileOrTablet) return undefined
  const query = { tenantKey: BASE_CONFIG.settings.serverTenantKey, ...place.query }
  return {
    href: router.resolve({ ...place, query }).href,
    role: 'button',
    tabindex: 0, // else Tab passes over links in Safari
    draggable: false,
    onClickCapture: pressed,
  }
}
