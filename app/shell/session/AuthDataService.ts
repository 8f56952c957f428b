import { BASE_CONFIG, BaseUrl } from '../config'
import { rootEvents } from '../events'
import { http } from '../http/http'
import { succeeds } from '../succeeds'

/** The user is signed in when this resolves and the answer brought a token: ask `UserService.signedIn()`. */
function signIn(
  username: string | undefined,
  mobilePhoneNumber: string | undefined,
  password: string,
  rememberMe: boolean,
) {
  const request = { username, mobilePhoneNumber, password, rememberMe }
  return http.post(`${BaseUrl.authentication}login`, request, { zvMayRepeat: true })
}

/** Exchanges the token of the company's own sign-in for one of ours; `UserService.signIn` takes it. */
async function signInWithOauthAccessToken(token: string) {
  const { serverAppKey: appKey, serverTenantKey: tenantKey } = BASE_CONFIG.settings
  const url = `${BaseUrl.authentication}login/outbound/authentication`
  const response = await http.post<{ token: string; firstLogin: boolean }>(url, { token, appKey, tenantKey })
  return response.data
}

/** A copy of the token that somebody has found opens nothing any more. */
const signOut = () => succeeds(http.post(`${BaseUrl.authentication}logout`, undefined, { zvMayRepeat: true }))

export const AuthDataService = {
  start: () => void rootEvents.on('user:leaves', () => void signOut()),
  signIn,
  signInWithOauthAccessToken,
}
