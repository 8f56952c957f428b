/*
 * Checks the sign-in through an organisation's own page: which answers are accepted, that an
 * answer works once, and how the flow ends on a device. beforeEach stores a started flow with
 * state s1 and nonce n1, and the tests feed addresses to the callback as the sign-in page would.
 * The token exchange, the session and the error notice are spied on, so their calls show how an
 * answer was judged.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { router } from '@/shell/router'
import { BASE_CONFIG, Config } from '@/shell/config'
import { AuthDataService } from '@/shell/session/AuthDataService'
import { UserService } from '@/shell/session/UserService'
import { ZvBase64UrlService } from '@/shell/session/ZvBase64UrlService'
import { zvStorage } from '@/shell/storage/zvStorage'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { notice } from '@/ui/modal/notice'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { ActiveDirectoryService } from './ActiveDirectoryService'
import { NavigationService } from '@/navigation/NavigationService'

/**
 * Only the middle part is decoded for the nonce; the letters around it just fill the other two
 * places of the token.
 */
const idToken = (nonce: string) => `h.${ZvBase64UrlService.encode(JSON.stringify({ nonce }))}.s`
const exchange = vi.spyOn(AuthDataService, 'signInWithOauthAccessToken')
const signIn = vi.spyOn(UserService, 'accept').mockResolvedValue(undefined)
/**
 * Keeps failures out of notice, so that the device test sees only the spinner there.
 */
const error = vi.spyOn(NotificationFactory, 'error').mockResolvedValue(undefined)
vi.spyOn(router, 'replace').mockResolvedValue(undefined)
vi.spyOn(NavigationService, 'navigateToHome').mockReturnValue(undefined)

beforeEach(() => {
  vi.clearAllMocks()
  // Set anew for each test, because one below replaces it with an implementation of its own.
  exchange.mockResolvedValue({ token: 'ours', firstLogin: false })
  // Without a tenantKey the exchange doesn't switch the organisation first.
  zvStorage.set('activeDirectoryData', { lastUsedState: 's1', lastUsedNonce: 'n1' })
})

// The id token may be missing, but if there is one its nonce must be n1: n0 and an unreadable
// token are both refused. The state is compulsory.
test.each([
  ['#access_token=theirs&state=s1', true],
  ['#/access_token=theirs&state=s1', true],
  [`#access_token=theirs&state=s1&id_token=${idToken('n1')}`, true],
  [`#access_token=theirs&state=s1&id_token=${idToken('n0')}`, false],
  ['#access_token=theirs&state=s1&id_token=unreadable', false],
  ['#access_token=theirs&state=s0', false],
  ['#access_token=theirs', false],
])('%s: signed in %s, and never a second time', async (answer, isAccepted) => {
  const url = `https://app.example:443/${answer}`
  await ActiveDirectoryService.handleOauth2Callback(url)
  expect(signIn.mock.calls).toEqual(isAccepted ? [['ours']] : [])
  expect(error).toHaveBeenCalledTimes(isAccepted ? 0 : 1)

  // After a match the stored flow is gone, so the same address fails before the exchange and the
  // count stays at 1.
  await ActiveDirectoryService.handleOauth2Callback(url)
  expect(exchange).toHaveBeenCalledTimes(isAccepted ? 1 : 0)
})

test('an answer to another sign-in leaves alone what this browser has begun since', async () => {
  // s0 isn't the stored s1, so the flow is kept and the right answer still works afterwards.
  await ActiveDirectoryService.handleOauth2Callback('https://app.example/#access_token=theirs&state=s0')
  expect(signIn).not.toHaveBeenCalled()
  await ActiveDirectoryService.handleOauth2Callback('https://app.example/#access_token=theirs&state=s1')
  expect(signIn).toHaveBeenCalledExactlyOnceWith('ours')
})

test('the answer goes to the organisation where the sign-in began, whichever another tab has looked at since', async () => {
  const choose = vi.spyOn(TenantConfigurationService, 'getTenantPropertiesFromServerViaTenantKey')
  choose.mockImplementation((key) => Promise.resolve(void (BASE_CONFIG.settings.serverTenantKey = key)))
  // The token names the organisation in force at the moment of the exchange, so "of company"
  // proves that the switch from choir came first.
  exchange.mockImplementation(() =>
    Promise.resolve({ token: `of ${BASE_CONFIG.settings.serverTenantKey}`, firstLogin: false }),
  )
  zvStorage.set('activeDirectoryData', { lastUsedState: 's1', lastUsedNonce: 'n1', tenantKey: 'company' })
  BASE_CONFIG.settings.serverTenantKey = 'choir'
  await ActiveDirectoryService.handleOauth2Callback('https://app.example/#access_token=theirs&state=s1')
  expect(signIn).toHaveBeenCalledExactlyOnceWith('of company')
})

test('an error in the query is told once', async () => {
  // The error stands before the hash, where the router doesn't look.
  history.replaceState(null, '', '/?error=invalid_request&state=s1#/switch')
  // Runs the work at once instead of waiting for the end of start-up.
  vi.spyOn(ZvUpdateService, 'afterStartup').mockImplementation((_key, work) => void work())
  ActiveDirectoryService.start()
  // start doesn't hand out the promise of the callback, so the notice has to be waited for.
  await vi.waitFor(() => expect(error).toHaveBeenCalledOnce())
  // The query is gone, so a reload can't tell the error again, while the route stays.
  expect(location.href.replace(location.origin, '')).toBe('/#/switch')
})

test('whoever cancels on the sign-in page is not told of an error', async () => {
  await ActiveDirectoryService.handleOauth2Callback('https://app.example/#/error=access_denied&state=s1')
  expect([error, exchange].map(({ mock }) => mock.calls)).toEqual([[], []])
  // The first answer has used up the flow, but the error value is looked at before the state, so
  // this one is still told.
  await ActiveDirectoryService.handleOauth2Callback('https://app.example/#/error=server_error&state=s1')
  expect(error).toHaveBeenCalledOnce()
})

test('the spinner on a device ends with an answer, without one and in an app that can not show the page', async () => {
  Config.IsBuildTargetBrowser = false
  vi.spyOn(TenantConfigurationService, 'getTenantProperties').mockReturnValue({
    outboundAuthenticationUrlAuthorize: 'https://company.example/?state={state}',
  })
  const page = window as { cordova?: object }
  const handlers = new Map<string, (event: { url: string }) => void>()
  // Does nothing when the event has no listener, as after its removal.
  const tell = (name: string, url = 'https://company.example/') => handlers.get(name)?.({ url })
  let state: string | null
  let isShown = false
  /** As on iOS, where nobody hears of the end of a view that was never shown. */
  const view = {
    show: () => void (isShown = true),
    close: () => isShown && tell('exit'),
    addEventListener: (name: string, handler: (event: { url: string }) => void) => handlers.set(name, handler),
    removeEventListener: (name: string) => handlers.delete(name),
  }
  const open = (url: string) => {
    isShown = false
    // The state is random for each flow, so it is picked from the address to build a matching
    // answer.
    state = new URL(url).searchParams.get('state')
    return view
  }
  page.cordova = { InAppBrowser: { open } }
  const start = async (react: () => void) => {
    const flow = ActiveDirectoryService.startActiveDirectoryOauthFlow()
    // Checked before anything is awaited: the flow shows the spinner in its synchronous part.
    expect(notice.value?.kind).toBe('spinner')
    react()
    await flow
    expect(notice.value).toBeUndefined()
  }

  // The view is still hidden here, so closing it sends no exit; the answer itself has to end the
  // wait.
  await start(() => tell('loadstart', `http://localhost/callback#access_token=theirs&state=${state}`))
  expect(signIn).toHaveBeenCalledExactlyOnceWith('ours')
  // Hidden again and without an answer: the spinner must end although no exit arrives.
  await start(() => tell('loaderror'))
  // A page that has loaded without answering is shown; the user then closes it, which counts as no
  // answer and not as an error.
  await start(() => {
    tell('loadstop')
    expect(isShown).toBe(true)
    tell('exit')
  })
  expect(error).not.toHaveBeenCalled()
  delete page.cordova
  // Without the plugin no view can open, so the flow ends by itself and this time the user is
  // told.
  await start(() => undefined)
  expect(error).toHaveBeenCalledOnce()
})
