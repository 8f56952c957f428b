/*
 * Starts a test server and points the app's HTTP client and service addresses at it, then hands
 * back the server with a way to sign in. The addresses are written into shared objects, so the
 * latest call decides for all their users.
 */
import { PASSWORD, startTestServer } from '../../backend/testClient'
import type { ServerOptions } from '../../backend/server'
import { BaseUrl, Config, ENV } from '@/shell/config'
import { http } from '@/shell/http/http'

/** A back end that the services under test talk to. */
export async function startBackend(options?: ServerOptions) {
  const backend = await startTestServer(options)
  http.defaults.adapter = 'http'
  ENV.baseurl = backend.origin
  for (const name of ['content', 'document', 'group', 'message', 'user'] as const)
    BaseUrl[name] = `${backend.origin}/service/${name}/v1/`
  Config.OS.platformName = 'WEB'

  const signInHere = (name: string) =>
    http.post(`${backend.origin}/service/authentication/v1/login`, {
      username: `${name}@demo.example`,
      password: PASSWORD,
      rememberMe: true,
    })
  return { ...backend, signInHere }
}
