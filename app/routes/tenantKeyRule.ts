import { START_LOCATION, type RouteLocationNormalized, type RouteLocationRaw } from 'vue-router'
import { CacheService } from '@/account/cache/CacheService'
import { askToSignOut } from '@/account/registration/askToSignOut'
import { explainFailure } from '@/account/registration/explainFailure'
import { DeeplinkService } from '@/entrance/DeeplinkService'
import * as ExternalLinkService from '@/entrance/ExternalLinkService'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { router } from '@/shell/router'
import { TenantDataService } from '@/tenant/TenantDataService'
import { reportFailure } from '@/ui/modal/reportFailure'
import { withSpinner } from '@/ui/modal/withSpinner'
import { afterNavigation, screenBelow } from './linkRules'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { BASE_CONFIG } from '@/shell/config'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'

const CLEAR_CACHES_DELAY = 100

/** Text messages have short forms: their codes are of the organisation that they name, too. */
const FROM_OUTSIDE = /^\/(external\/|[cp]\/?$)/

/**
 * A link can name an organisation ("tenantKey", or "t"). It switches to that one only for somebody signed out, on a
 * link from outside or in a build without an organisation in use; any other link is brought back to the one in use.
 * In an app for many organisations, every address with which it starts, or which the device opens in it, is a link from
 * outside. Whoever is signed in is asked.
 */
export function tenantKeyRule(
  to: RouteLocationNormalized,
  from: RouteLocationNormalized,
): RouteLocationRaw | Promise<RouteLocationRaw | undefined> | undefined {
  const linked = to.query.tenantKey ?? to.query.t
  const inUse = BASE_CONFIG.settings.serverTenantKey
  if (typeof linked !== 'string' || !linked || linked === inUse) return undefined

  if (UserService.signedIn()) {
    afterNavigation(() => offerSwitch(to, linked))
    return screenBelow(from)
  }
  const isOpened = from === START_LOCATION || DeeplinkService.isOpening()
  const isFromOutside = FROM_OUTSIDE.test(to.path) || (BASE_CONFIG.features.tenantKeyRequired && isOpened)
  if (!inUse || isFromOutside) return switchTo(linked, inUse, from)
  void load(inUse)
  setTimeout(() => void CacheService.clearCache(), CLEAR_CACHES_DELAY)
  return { path: to.path, query: { ...to.query, tenantKey: inUse }, hash: to.hash, replace: true }
}

/** Leaves the user's own organisation for the one of a link, if there is one and the user agrees. */
async function offerSwitch({ fullPath }: RouteLocationNormalized, tenantKey: string) {
  try {
    const { title } = await withSpinner(() => TenantDataService.getTenantPropertiesFromServerViaTenantKey(tenantKey))
    if (!(await askToSignOut(t('signin.question.body.sign_out_for_tenant', { title })))) return
    await TenantConfigurationService.getTenantPropertiesFromServerViaTenantKey(tenantKey, true)
    await router.push(fullPath)
  } catch (error) {
    if (ServerErrorService.notFound(error)) ExternalLinkService.gotoUnknown()
    else reportFailure(error, `AppConfig, tenantKeyRule: Error loading tenant ${tenantKey}`, { tell: true })
  }
}

/** A link whose organisation isn't there isn't followed: its code would be tried at the wrong one. The user is told why. */
async function switchTo(tenantKey: string, inUse: string, from: RouteLocationNormalized) {
  const error = await load(tenantKey)
  if (!error) return undefined
  if (inUse) void load(inUse) // its own request may have been overtaken
  if (ServerErrorService.notFound(error)) ExternalLinkService.gotoUnknown()
  else explainFailure(error, 'AppConfig, tenantKeyRule')
  return screenBelow(from)
}

/** Gives the error, if there is one. */
const load = (tenantKey: string) =>
  TenantConfigurationService.getTenantPropertiesFromServerViaTenantKey(tenantKey, true).then(
    () => undefined,
    (error: unknown) => {
      zvRemoteLogger.error(`AppConfig, tenantKeyRule: Error loading tenant ${tenantKey}`, error)
      return error
    },
  )
