import { signInView } from '@/device/signInView'
import { BASE_CONFIG, Config } from '@/shell/config'
import { appEvents } from '@/shell/events'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { router } from '@/shell/router'
import { AuthDataService } from '@/shell/session/AuthDataService'
import { UserService } from '@/shell/session/UserService'
import { ZvBase64UrlService } from '@/shell/session/ZvBase64UrlService'
import { zvStorage } from '@/shell/storage/zvStorage'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { ZvUtilsService } from '@/ui/utilities/ZvUtilsService'
import { NavigationService } from '@/navigation/NavigationService'
import { withSpinner } from '@/ui/modal/withSpinner'
import { keepLanguage } from '../registration/keepLanguage'

const FLOW = 'activeDirectoryData'
/** Devices never load this address: the view over the app closes as soon as it tries. */
const DEVICE_REDIRECT = 'http://localhost/callback'

/** The sign-in that was started last; it can be answered once. */
interface Flow {
  lastUsedState: string
  lastUsedNonce: string
  tenantKey: string
}

const redirectAddress = () => (Config.IsBuildTargetBrowser ? ZvUtilsService.getWebBaseUrlDynamic() : DEVICE_REDIRECT)

/** 32 hexadecimal digits that nobody can guess. */
const secret = () =>
  Array.from(crypto.getRandomValues(new Uint8Array(16)), (byte) => byte.toString(16).padStart(2, '0')).join('')

function fill(address: string, values: Record<string, string>) {
  return Object.entries(values).reduce((text, [name, value]) => text.replace(`{${name}}`, () => value), address)
}

/** Leads to the organisation's own sign-in page. */
async function startActiveDirectoryOauthFlow() {
  const { outboundAuthenticationUrlAuthorize } = TenantConfigurationService.getTenantProperties()
  if (!outboundAuthenticationUrlAuthorize) return fail('The organisation has no address for it')
  const { serverTenantKey: tenantKey } = BASE_CONFIG.settings
  const flow: Flow = { lastUsedState: secret(), lastUsedNonce: secret(), tenantKey }
  zvStorage.set(FLOW, flow)
  const { lastUsedState: state, lastUsedNonce: nonce } = flow
  const url = fill(outboundAuthenticationUrlAuthorize, { redirect_uri: redirectAddress(), state, nonce })
  if (Config.IsBuildTargetBrowser) return location.assign(url)
  try {
    const answer = await openOverApp(url)
    if (answer) await handleOauth2Callback(answer)
  } catch (error) {
    await fail(error)
  }
}

/** Gives the address that the page answers with; nothing when the user has closed it. */
const openOverApp = (url: string) =>
  withSpinner(
    () =>
      new Promise<string | undefined>((resolve) => {
        const answeredBy = (address: string) => {
          if (!address.startsWith(DEVICE_REDIRECT)) return false
          resolve(address)
          view.close()
          return true
        }
        const view = signInView.open(url, {
          loadStart: answeredBy,
          loadStop: (address) => void (answeredBy(address) || view.show()),
          loadError(address) {
            if (answeredBy(address)) return
            zvRemoteLogger.error(`ActiveDirectoryService: loaderror event.url: ${address.replace(/[?#].*/, '')}`)
            view.close()
          },
          closed: () => resolve(undefined),
        })
      }),
  )

/** Takes the answer that the sign-in page has put into the address of this app. */
async function handleOauth2Callback(url: string) {
  const values = valuesOf(url)
  const flow = zvStorage.p[FLOW] as Flow | undefined
  // An answer works once: whoever finds it in the history later gets nowhere with it. Another tab may still wait for its own.
  if (flow?.lastUsedState === values.get('state')) zvStorage.set(FLOW, undefined)
  if (UserService.signedIn()) return NavigationService.navigateToHome()
  // Whoever has cancelled there is back where the sign-in began.
  if (values.get('error') === 'access_denied') return

  try {
    const { token, firstLogin } = await withSpinner(() => exchange(accessToken(values, flow), flow?.tenantKey))
    await UserService.accept(token)
    if (!UserService.signedIn()) return void (await router.replace('/'))
    UserService.markAsOutboundAuthenticationUser() // who leaves at once does so before the own record is here
    NavigationService.navigateToHome()
    if (firstLogin) await keepLanguage()
  } catch (error) {
    await fail(error)
  }
}

/** In another tab somebody can have looked at another organisation meanwhile, which the account isn't of. */
async function exchange(accessToken: string, tenantKey?: string) {
  if (tenantKey && tenantKey !== BASE_CONFIG.settings.serverTenantKey)
    await TenantConfigurationService.getTenantPropertiesFromServerViaTenantKey(tenantKey, true)
  return AuthDataService.signInWithOauthAccessToken(accessToken)
}

const valuesOf = (url: string) => new URL(url.replace('/#/', '?').replace('#', '?')).searchParams

/** Fails when the answer isn't one to the sign-in that was started last. */
function accessToken(values: URLSearchParams, flow?: Flow) {
  const error = values.get('error')
  if (error) throw new Error(`The sign-in page answered: ${error}`)
  const [token, state, idToken] = ['access_token', 'state', 'id_token'].map((name) => values.get(name))
  if (!token || !state) throw new Error('Access token or state missing in oauth url')
  if (!flow || flow.lastUsedState !== state) {
    zvRemoteLogger.error('ActiveDirectoryService: OAuth2 error, state does not match')
    throw new Error('session_state_invalid')
  }
  if (idToken && nonceOf(idToken) !== flow.lastUsedNonce) {
    zvRemoteLogger.error('ActiveDirectoryService: OAuth2 error, nonce does not match')
    throw new Error('session_state_invalid')
  }
  return token
}

function nonceOf(idToken: string): unknown {
  try {
    return JSON.parse(ZvBase64UrlService.decode(idToken.split('.')[1] ?? '')).nonce
  } catch {
    return undefined
  }
}

async function fail(reason: unknown) {
  zvRemoteLogger.error('ActiveDirectoryService: Error oauth2 active directory sign in, error ', reason)
  const hasNoView = (reason as { code?: string } | undefined)?.code === 'NO_VIEW'
  void NotificationFactory.error(
    t(`active-directory.notification.body.${hasNoView ? 'no-sign-in-view' : 'sign-in-error'}`),
    t('active-directory.notification.title.sign-in-error'),
  )
  await router.replace('/')
}

/** Ends the session at the organisation's own sign-in page too. */
async function signOutThere() {
  // The signed-out screen comes first: the caches are emptied there, and "back" leads to it.
  await router.replace('/')
  const { outboundAuthenticationUrlLogout } = TenantConfigurationService.getTenantProperties()
  if (!Config.IsBuildTargetBrowser || !outboundAuthenticationUrlLogout) return
  location.assign(fill(outboundAuthenticationUrlLogout, { post_logout_redirect_uri: redirectAddress() }))
}

/** A sign-in page that can't tell how to answer puts its error into the query, which isn't the router's business. */
function takeErrorInQuery() {
  const { origin, pathname, search, hash } = location
  if (!new URLSearchParams(search).has('error')) return
  history.replaceState(history.state, '', pathname + hash)
  void handleOauth2Callback(`${origin}/${search}`)
}

function start() {
  appEvents.on('outbound-authentication-user:sign-out', () => void signOutThere())
  ZvUpdateService.afterStartup('company-sign-in', takeErrorInQuery)
}

/** The sign-in with the account that people have at their organisation. */
export const ActiveDirectoryService = { start, startActiveDirectoryOauthFlow, handleOauth2Callback }
