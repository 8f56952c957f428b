import { isBackendUrl } from '../config'
import { appEvents } from '../events'
import type { FailedResponse, RequestRecord } from '../http/FailedResponse'
import { UserService } from './UserService'

interface Answer {
  headers: Record<string, unknown>
  config: { url?: string }
}

/** Wrong passwords and codes say nothing about who is signed in. */
const SIGN_IN_ADDRESS = /\/(login|confirmation\/code)$/

async function takeToken({ headers, config }: Answer) {
  const token = headers['x-auth-token']
  if (typeof token !== 'string' || !token || !isBackendUrl(config.url ?? '')) return
  await UserService.accept(token)
}

/** Carries the sign-in token to the back end and back. Other hosts never see it and can't change who is signed in. */
export const tokenAuthInterceptor = {
  request<T extends RequestRecord & { zvRemoveAuthToken?: boolean }>(request: T): T {
    const token = UserService.getToken()
    if (!token || request.zvRemoveAuthToken || !isBackendUrl(request.url)) return request
    return { ...request, headers: { ...request.headers, 'X-AUTH-TOKEN': token } }
  },

  response: takeToken,

  async responseError(failure: FailedResponse) {
    const { status, config } = failure
    const { url } = config
    if (status !== 401 && status !== 403) {
      // The refusal of what a user may do no longer carries the token with the present rights.
      if (UserService.signedIn()) await takeToken(failure)
      return
    }
    if (!isBackendUrl(url) || SIGN_IN_ADDRESS.test(url)) return
    appEvents.send('close-all-modals', { automaticSignOut: true })
    if (UserService.signedIn()) void UserService.signOut('expired')
    else UserService.redirectToStartScreen()
  },
}
