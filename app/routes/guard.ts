import type { RouteLocation, RouteLocationNormalized, RouteLocationRaw } from 'vue-router'
import * as afterSignIn from '@/navigation/afterSignIn'
import { sayNotSignedIn } from '@/navigation/signedOut'
import { startState } from '@/shell/config'
import { appEvents } from '@/shell/events'
import { t } from '@/shell/languages/texts'
import { UserService } from '@/shell/session/UserService'
import { isInUse, isOffScreen } from '@/tenant/inUse'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { isAdminState, isPublicState, isSignedOutState } from './states'

/** Whether a screen isn't for its visitor: the console is for administrators, and what is switched off for nobody. */
export const isClosed = (to: RouteLocation) =>
  (isAdminState(String(to.name)) && !UserService.hasRoleAdmin()) || isOffScreen(to)
export const tellClosed = () =>
  NotificationFactory.info(t('navigation.notification.error.title.no_access_to_this_entry'))
export const firstScreen = () => (UserService.signedIn() ? 'home.main.dashboard' : startState())

/** Where users find what visitors see at an address of their own. */
const usersStates: Record<string, string> = {
  'public.main.form': 'home.main.instance-list',
  'public.main.overview': 'home.main.content',
  'public.main.calendar': 'home.main.calendar',
  'public.main.map': 'home.main.map',
}
/** The other way round. Where something isn't public, these screens offer to sign in. */
const publicStates: Record<string, string> = {
  'home.main.instance-list': 'public.main.form',
  'home.main.content': 'public.main.overview',
}

/** Whoever shares something that is for everybody copies the address that they have. Of a channel only posts are shared. */
function addressIn(name: string | undefined, { params, query }: RouteLocation) {
  const isShared = !('channelId' in params) || (params.channelId && query.articleId)
  return name && isShared ? { name, params, query } : undefined
}

/**
 * Addresses can be typed and links lead anywhere: nobody enters a state that isn't meant for them. What they get in its place
 * also takes its place in the browser's history, or "back" would lead there for ever.
 */
export async function guard(to: RouteLocationNormalized): Promise<RouteLocationRaw | undefined> {
  const name = String(to.name)
  const signedIn = await UserService.signedInNonVolatile().catch(() => false)

  if (!signedIn && !isPublicState(name)) {
    const open = isInUse('publicArea') && !afterSignIn.sessionHasEnded() ? addressIn(publicStates[name], to) : undefined
    if (!open) {
      appEvents.send('close-all-modals')
      sayNotSignedIn()
    }
    afterSignIn.keep(to.fullPath)
    return { ...(open ?? { name: startState() }), replace: true }
  }
  if (signedIn && isSignedOutState(name))
    return { ...(addressIn(usersStates[name], to) ?? { name: 'home.main.dashboard' }), replace: true }
  if (!isClosed(to)) return undefined
  tellClosed()
  return { name: firstScreen(), replace: true }
}
