import { onAppLink } from '@/device/appLinks'
import { browserView } from '@/device/browserView'
import { BASE_CONFIG } from '@/shell/config'
import { appEvents } from '@/shell/events'
import { router } from '@/shell/router'
import { zvPlatformReady } from '@/shell/update/zvPlatformReady'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import type { Id } from '@/shell/records'
import { subjects } from '@/shell/subjects'
import { NavigationService } from '@/navigation/NavigationService'
import * as navigationHistory from '@/navigation/navigationHistory'
import { linkPaths } from './linkPaths'

/** The address inside the app that a link from the device stands for; nothing when it isn't meant for a screen. */
export function addressInApp(rawLink: string): string | undefined {
  const link = rawLink.replaceAll('&amp;', '&') // copied out of a mail's markup
  if (!URL.canParse(link)) return undefined
  const { hostname, pathname, search, hash } = new URL(link)
  const known = linkPaths[pathname]
  if (known) return known + search
  if (hostname === 'authorize') return undefined
  if (hostname === BASE_CONFIG.settings.webappHostname) return hash.slice(1) || undefined
  // The link has the app's own scheme: "tellimora://group/messages?groupId=…"
  const address = link.replace(/^[^:]+:\//, '')
  return address === '/' ? undefined : address
}

/** A company's sign-in that has begun in a browser ends at the address of mails' links, which Android gives to the app. */
function belongsToBrowser(link: string) {
  if (!URL.canParse(link)) return false
  const { hostname, hash } = new URL(link)
  return hostname === BASE_CONFIG.settings.webappHostname && hash.length > 1 && !hash.startsWith('#/')
}

/** The router is on its way to what a link from the device names. */
let isOpening = false

async function openAppLink(link: string) {
  if (belongsToBrowser(link)) return browserView.show(link)
  const address = addressInApp(link)
  if (!address) return
  await router.isReady().catch(() => undefined) // the first screen would take the place of what the link opens
  const left = router.currentRoute.value
  appEvents.send('close-all-modals', { asks: true })
  isOpening = true
  navigationHistory.lead('there')
  await router.replace(address).finally(() => (isOpening = false))

  const { path } = router.currentRoute.value
  const leaves = (area: string) => left.path.startsWith(area) && !path.startsWith(area)
  if (leaves('/group/')) subjects.group?.setActive()
  else if (leaves('/content/')) subjects.channel?.setActive()
}

interface Target {
  code?: string
  groupId?: Id
  eventId?: Id
  userId?: Id
  reloadEvent?: string
  invitationAccept?: string
}

function openGroup({ groupId, eventId, reloadEvent }: Target) {
  if (!groupId) return
  if (!eventId) return NavigationService.navigateToGroup(groupId)
  if (reloadEvent) NavigationService.navigateToGroupEventTabWithReload(groupId, eventId)
  else NavigationService.navigateToGroupEventTab(groupId, eventId)
}

/** Opens what a link names: a group, an event, or an invitation into a group. */
function handleTarget(target: Target) {
  const { code, groupId, userId, invitationAccept } = target
  ZvUpdateService.afterStartup('deeplink-handle-target', () =>
    code && groupId && userId && invitationAccept
      ? import('@/account/registration/confirmCodeForRegisteredUser').then(({ confirmCodeForRegisteredUser }) =>
          confirmCodeForRegisteredUser(code, groupId, userId),
        )
      : openGroup(target),
  )
}

/** Lets links open the installed app; does nothing in a browser. */
async function init() {
  await zvPlatformReady()
  await onAppLink((link) => void openAppLink(link))
}

export const DeeplinkService = { init, handleTarget, isOpening: () => isOpening }
