import { Hono } from 'hono'
import { html } from 'hono/html'
import type { Id } from '@/shell/records'
import { settingsFor } from '@/shell/settings'
import { refuse, type CallEnv } from '../frame/call'
import { ownRecords, type Tenant } from '../frame/tenant'
import { presentUsers, secretId } from '../user/users'

/** Access tokens that wait for their one use. */
const accessTokens = ownRecords(() => new Map<string, Id>())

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
  const answerFor = (userId: Id) => {
    const token = secretId()
    accessTokens(tenant).set(token, userId)
    return `${address.href}#${new URLSearchParams({ access_token: token, state: call.req.query('state') ?? '' })}`
  }
  call.header('Content-Security-Policy', "default-src 'none'; style-src 'unsafe-inline'; base-uri 'none'")
  call.header('Cache-Control', 'no-store')
  return call.html(html`
    <!doctype html>
    <html lang="en">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width, initial-scale=1" />
        <title>Company accounts</title>
        <style>
          body {
            margin: 0;
            min-height: 100vh;
            display: grid;
            place-items: center;
            background: #eef1f4;
            color: #1f2933;
            font:
              16px/24px system-ui,
              sans-serif;
          }
          main {
            width: min(360px, calc(100vw - 64px));
            padding: 32px;
            border-radius: 12px;
            background: #fff;
          }
          h1 {
            margin: 0 0 8px;
            font-size: 20px;
            line-height: 28px;
          }
          a {
            display: block;
            margin-top: 12px;
            padding: 12px 16px;
            border: 1px solid #aab4be;
            border-radius: 8px;
            color: inherit;
            text-decoration: none;
          }
          a:hover,
          a:focus-visible {
            border-color: #24527a;
            outline: 1px solid #24527a;
          }
          small {
            display: block;
            color: #52606d;
          }
        </style>
      </head>
      <body>
        <main>
          <h1>Company accounts</h1>
          Choose the account to sign in with.
          ${accounts.map(
            (user) => html`
              <a href="${answerFor(user.id)}">
                ${user.firstname} ${user.lastname}
                <small>${user.username}</small>
              </a>
            `,
          )}
        </main>
      </body>
    </html>
  `)
})

identityProvider.get('/logout', (call) =>
  call.redirect(ownAddress(call.req.query('post_logout_redirect_uri'), new URL(call.req.url).origin).href),
)
