import { Hono } from 'hono'
import { html } from 'hono/html'
import { HTTPException } from 'hono/http-exception'
import type { Id, Ms } from '@/shell/records'
import { settingsFor } from '@/shell/settings'
import { takesPasswords } from '@/tenant/takesPasswords'
import { refuse, textOf, type Call, type CallEnv } from '../frame/call'
import { originOf } from '../frame/ownAddress'
import { now, ownRecords, secretId, type Tenant } from '../frame/tenant'
import { webPage } from '../frame/webPage'
import { presentUsers } from '../user/users'
import { checkPassword } from './passwords'

const LIFETIME = 10 * 60_000

interface AccessToken {
  userId: Id
  madeAt: Ms
}

/** Access tokens that wait for their one use. */
const accessTokens = ownRecords('accessTokens', () => new Map<string, AccessToken>())

function issueAccessToken(tenant: Tenant, userId: Id) {
  const tokens = accessTokens(tenant)
  for (const [token, entry] of tokens) if (!isFresh(entry)) tokens.delete(token)
  const token = secretId()
  tokens.set(token, { userId, madeAt: now() })
  return token
}

const isFresh = ({ madeAt }: AccessToken) => now() < madeAt + LIFETIME

/** Whose company account an access token stands for. It works once, and not for long. */
export function userOfAccessToken(tenant: Tenant, token: string) {
  const entry = accessTokens(tenant).get(token)
  accessTokens(tenant).delete(token)
  return entry && isFresh(entry) ? tenant.users.get(entry.userId) : undefined
}

/** Where the sign-in may lead back to: the app at its own address, in development, or inside the device. */
function isOwnAddress(address: URL, origin: string) {
  if (!/^https?:$/.test(address.protocol)) return false // a script can name the same host
  const { settings, page } = settingsFor('tellimora', 'browser')
  const insideDevice = ['localhost', '127.0.0.1'].includes(address.hostname) && address.pathname === '/callback'
  return (
    [origin, `https://${settings.webappHostname}`, page.localDevelopmentServer].includes(address.origin) || insideDevice
  )
}

function ownAddress(text: string | undefined, origin: string) {
  const address = URL.canParse(text ?? '') ? new URL(text!) : undefined
  return address && isOwnAddress(address, origin) ? address : refuse(400, 'this address may not be returned to')
}

/** Plays the organisation's directory, so that the sign-in with a company account can be tried. */
export const identityProvider = new Hono<CallEnv>()

/** Who can sign in at the page, and how it answers. */
function readCall(call: Call) {
  const tenant = call.get('tenants').get(call.req.query('tenant') ?? '') ?? refuse(404, 'unknown organisation')
  const address = ownAddress(call.req.query('redirect_uri'), originOf(call))
  return {
    tenant,
    // Where there is no other way in everybody has one, also who has only been invited.
    accounts: presentUsers(tenant).filter(
      ({ enabled, outboundAuthenticationEnabled }) =>
        enabled && (outboundAuthenticationEnabled || !takesPasswords(tenant.properties)),
    ),
    answer: (values: Record<string, string>) =>
      `${address.href}#${new URLSearchParams({ ...values, state: call.req.query('state') ?? '' })}`,
  }
}

function signInPage(call: Call, isRefused = false) {
  const { accounts, answer } = readCall(call)
  return webPage(
    call,
    'Company accounts',
    html`
      <form method="post">
        <label>
          Password
          <input name="password" type="password" autocomplete="current-password" required autofocus />
        </label>
        ${
          isRefused &&
          html`
            <p role="alert">This password is wrong, or there were too many wrong ones.</p>
          `
        }
        ${accounts.map(
          (user) => html`
            <button class="choice" name="userId" value="${user.id}">
              ${user.firstname} ${user.lastname}
              <small>${user.username}</small>
            </button>
          `,
        )}
        <a class="choice" href="${answer({ error: 'access_denied' })}">Cancel</a>
      </form>
    `,
  )
}

identityProvider.get('/authorize', (call) => signInPage(call))

identityProvider.post('/authorize', async (call) => {
  const { tenant, accounts, answer } = readCall(call)
  const sent = new URLSearchParams(await call.req.text())
  const [userId, password] = [sent.get('userId'), sent.get('password')]
  const { id } = accounts.find((user) => user.id === userId) ?? refuse(400, 'no company account')
  call.set('tenant', tenant)
  try {
    await checkPassword(call, id, textOf(password))
  } catch (error) {
    if (error instanceof HTTPException) return signInPage(call, true)
    throw error
  }
  return call.redirect(answer({ access_token: issueAccessToken(tenant, id) }))
})

identityProvider.get('/logout', (call) =>
  call.redirect(ownAddress(call.req.query('post_logout_redirect_uri'), originOf(call)).href),
)
