import type { RouteLocationNamedRaw } from 'vue-router'
import { BASE_CONFIG, Config } from '@/shell/config'
import { router } from '@/shell/router'

const isForBrowser = ({ ctrlKey, metaKey, shiftKey }: MouseEvent) => ctrlKey || metaKey || shiftKey

/** Browsers open links in other tabs and windows; any other press does what the button does. */
function pressed(event: MouseEvent) {
  if (isForBrowser(event)) event.stopPropagation()
  else event.preventDefault()
}

function keyPressed(event: KeyboardEvent) {
  if (event.key !== ' ') return
  event.preventDefault()
  ;(event.currentTarget as HTMLElement).click()
}

/**
 * The attributes with which a button that leads to a place is a link for the mouse. To keys and screen readers it stays the
 * button that it is on phones, where a resting finger would get the browser's menu.
 */
export function placeLink(place?: RouteLocationNamedRaw) {
  if (!place || Config.isMobileOrTablet) return undefined
  const query = { tenantKey: BASE_CONFIG.settings.serverTenantKey, ...place.query }
  return {
    href: router.resolve({ ...place, query }).href,
    role: 'button',
    tabindex: 0, // else Tab passes over links in Safari
    draggable: false,
    class: 'non-selectable', // as the words of buttons are: a double click would mark one
    onClickCapture: pressed,
    onKeydown: keyPressed,
  }
}
