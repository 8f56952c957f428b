import { BASE_CONFIG, BaseUrl } from '../config'
import { rootEvents } from '../events'
import { http } from '../http/http'
import { ServerErrorService } from '../http/ServerErrorService'
import { succeeds } from '../succeeds'

/**
 * The user is signed in when this resolves and the answer brought a token: ask `UserService.signedIn()`. Blanks around a
 * password mostly come from copying it.
 */
function signIn(
  username: string | undefined,
  mobilePhoneNumber: string | undefined,
  password: string,
  rememberMe: boolean,
) {
  const send = (typed: string) => {
    const request = { username, mobilePhoneNumber, password: typed, rememberMe }
    return http.post(`${BaseUrl.authentication}login`, request, { zvMayRepeat: true })
  }
  const plain = password.trim()
  return send(password).catch((error: unknown) => {
    if (plain === password || !ServerErrorService.unauthorized(error)) throw error
    return send(plain)
  })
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
