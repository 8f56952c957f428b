import { watch } from 'vue'
import type { RouteLocation, RouteLocationNormalized, RouteLocationRaw } from 'vue-router'
import * as ExternalLinkService from '@/entrance/ExternalLinkService'
import * as afterSignIn from '@/navigation/afterSignIn'
import { isWriting } from '@/navigation/isWriting'
import * as lostCode from '@/ui/modal/lostCode'
import { ModalPresenterService } from '@/ui/modal/ModalPresenterService'
import { tellImpossible } from '@/ui/modal/tellIfImpossible'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { BASE_CONFIG, Config } from '@/shell/config'
import { appEvents } from '@/shell/events'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { clearViewCache } from '@/shell/viewCache'
import { firstScreen, guard, isClosed, tellClosed } from './guard'
import { isLinkForUsers, linkRules } from './linkRules'
import { forgetOutdatedCaches, rememberCacheVersions, startRule } from './startRule'
import { isPublicState, isSignedOutState, states } from './states'
import { tenantKeyRule } from './tenantKeyRule'

/** Adds the states to the router, and the rules that every address passes first, in their order. */
export function startRoutes() {
  for (const record of states()) router.addRoute(record)
  ZvUpdateService.onSignInAndSignOut('cache-versions', rememberCacheVersions)
  if (router.options.history.location !== '/') forgetOutdatedCaches()

  router.beforeEach(async (to, from) => {
    // A link leads to the screen below it first.
    const wanted = [to.redirectedFrom, to].find((address) => address && isForUsers(address))
    if (wanted) afterSignIn.wants(wanted.fullPath)
    const sameTenant = await tenantKeyRule(to, from)
    if (sameTenant !== undefined) return sameTenant
    if (!BASE_CONFIG.settings.serverTenantKey) return leadToOrganisation(to)
    if (to.path === '/' || to.path === '') return startRule()
    return (
      (await linkRules(to, from)) ??
      (to.matched.length ? ((await guard(to)) ?? nameOrganisation(to)) : unknownAddress(to))
    )
  })
  // An old phone works on the next screen for some tenths of a second: what was pressed shows it before.
  router.beforeResolve(() => (Config.isMobileOrTablet ? nextFrame() : undefined))
  // Dialogs of the screens before must not cover a frame of the signed-in app, but what lies under them until it is there.
  // Between the console and the rest of the app somebody may still be writing: they ask then.
  router.beforeResolve((to, from) => {
    const [next, last] = [usersFrameOf(to), usersFrameOf(from)]
    if (next && next !== last) appEvents.send('close-all-modals', { asks: Boolean(last) })
  })
  // The kept screens of visitors would go on drawing, out of sight, what has become the user's.
  router.afterEach((to, from) => {
    if (isSignedOutState(String(from.name)) && !isPublicState(String(to.name))) void clearViewCache()
  })
  router.onError((error, to) => {
    zvRemoteLogger.error(`AppConfig, routes: Error entering ${to.path}`, error)
    if (!lostCode.offerReload(router.resolve(to).href)) NotificationFactory.unexpectedError()
  })
  // Who is no administrator any more leaves the console, and everybody what is switched off, also when that is known while it
  // opens, but not what is being written there: the words can still be copied. The end of a session leads elsewhere by itself.
  const isBusy = () => isWriting.value || ModalPresenterService.isModalDialogOpen()
  watch([() => isClosed(router.currentRoute.value), isBusy], ([isOver, stays]) => {
    if (!isOver || (!UserService.signedIn() && !isPublicState(String(router.currentRoute.value.name)))) return
    if (stays) return tellImpossible()
    tellClosed()
    void router.replace({ name: firstScreen() })
  })
}

/** The start page and all around it, or the console. */
const usersFrameOf = ({ name }: RouteLocation) => /^(home|app-admin)\./.exec(String(name))?.[1]

/** A page out of sight has no frames. */
const nextFrame = () =>
  new Promise<void>((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve))
    setTimeout(resolve, 50)
  })

const NAMES_ORGANISATION = /^(public|home|app-admin)\./

/** The address names the organisation, so that a copied one leads others to the same. */
function nameOrganisation({ name, path, query, hash }: RouteLocationNormalized): RouteLocationRaw | undefined {
  if (query.tenantKey || !NAMES_ORGANISATION.test(String(name))) return undefined
  return { path, query: { ...query, tenantKey: BASE_CONFIG.settings.serverTenantKey }, hash, replace: true }
}

const isForUsers = ({ name, path }: RouteLocation) => (name ? !isPublicState(String(name)) : isLinkForUsers(path))

/** Without an organisation there is nothing to show but the question for it. What the address names follows later. */
function leadToOrganisation(to: RouteLocationNormalized): RouteLocationRaw | undefined {
  if (to.name === 'start') return undefined
  if (isForUsers(to)) afterSignIn.keep(to.fullPath)
  return { name: 'start', replace: true }
}

function unknownAddress(to: RouteLocationNormalized): Promise<RouteLocationRaw> {
  zvRemoteLogger.error(`AppConfig, _handleOauth2CallbackOrShowViewNotFound: URL not found, url: ${to.path}`)
  ExternalLinkService.gotoUnknown()
  return startRule()
}
