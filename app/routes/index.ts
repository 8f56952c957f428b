import type { RouteLocationNormalized, RouteLocationRaw } from 'vue-router'
import { ExternalLinkService } from '@/entrance/ExternalLinkService'
import { lostCode } from '@/ui/modal/lostCode'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { router } from '@/shell/router'
import { guard } from './guard'
import { linkRules } from './linkRules'
import { startRule } from './startRule'
import { states } from './states'
import { tenantKeyRule } from './tenantKeyRule'

/** Adds the states to the router, and the rules that every address passes first, in their order. */
export function startRoutes() {
  for (const record of states()) router.addRoute(record)

  router.beforeEach(async (to, from) => {
    const sameTenant = tenantKeyRule(to, from)
    if (sameTenant !== undefined) return sameTenant
    if (to.path === '/' || to.path === '') return startRule()
    return (await linkRules(to, from)) ?? (to.matched.length ? guard(to) : unknownAddress(to))
  })
  router.onError((error, to) => {
    zvRemoteLogger.error(`AppConfig, routes: Error entering ${to.path}`, error)
    if (!lostCode.offerReload(router.resolve(to).href)) NotificationFactory.unexpectedError()
  })
}

function unknownAddress(to: RouteLocationNormalized): Promise<RouteLocationRaw> {
  zvRemoteLogger.error(`AppConfig, _handleOauth2CallbackOrShowViewNotFound: URL not found, url: ${to.path}`)
  ExternalLinkService.gotoUnknown()
  return startRule()
}
