import { Hono } from 'hono'
import { html } from 'hono/html'
import type { Id } from '@/shell/records'
import { settingsFor } from '@/shell/settings'
import { refuse, type CallEnv } from '../frame/call'
import { ownRecords, secretId, type Tenant } from '../frame/tenant'
import { webPage } from '../frame/webPage'
import { presentUsers } from '../user/users'

/** Access tokens that wait for their one use. */
const accessTokens = ownRecords('accessTokens', () => new Map<string, Id>())

/** Whose company account an access token stands for. It works once. */
export function userOfAccessToken(tenant: Tenant, token: string) {
  const userId = accessTokens(tenant).get(token)
  accessTokens(tenant).delete(token)
  return tenant.users.get(userId ?? '')
}

/** Where the sign-in may lead back to: the app at its own address, in development, or inside the device. */
function isOwnAddress(address: URL, origin: string) {
  const { localDevelopmentServer } = settingsFor('tellimora', 'browser').page
  const insideDevice = ['localhost', '127.0.0.1'].includes(address.hostname) && address.pathname === '/callback'
  return address.origin === origin || address.origin === localDevelopmentServer || insideDevice
}

function ownAddress(text: string | undefined, origin: string) {
  const address = URL.canParse(text ?? '') ? new URL(text!) : undefined
  return address && isOwnAddress(address, origin) ? address : refuse(400, 'this address may not be returned to')
}

/** Plays the organisation's directory, so that the sign-in with a company account can be tried. */
export const identityProvider = new Hono<CallEnv>()

identityProvider.get('/authorize', (call) => {
  const tenant = call.get('tenants').get(call.req.query('tenant') ?? '') ?? refuse(404, 'unknown organisation')
  const address = ownAddress(call.req.query('redirect_uri'), new URL(call.req.url).origin)
  const accounts = presentUsers(tenant).filter((user) => user.outboundAuthenticationEnabled)
  const answer = (values: Record<string, string>) =>
    `${address.href}#${new URLSearchParams({ ...values, state: call.req.query('state') ?? '' })}`
  const answerFor = (userId: Id) => {
    const token = secretId()
    accessTokens(tenant).set(token, userId)
    return answer({ access_token: token })
  }
  return webPage(
    call,
    'Company accounts',
    html`
      <p>Choose the account to sign in with.</p>
      ${accounts.map(
        (user) => html`
          <a class="choice" href="${answerFor(user.id)}">
            ${user.firstname} ${user.lastname}
            <small>${user.username}</small>
          </a>
        `,
      )}
      <a class="choice" href="${answer({ error: 'access_denied' })}">Cancel</a>
    `,
  )
})

identityProvider.get('/logout', (call) =>
  call.redirect(ownAddress(call.req.query('post_logout_redirect_uri'), new URL(call.req.url).origin).href),
)
