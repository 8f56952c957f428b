import { createMiddleware } from 'hono/factory'
import { refuse, type CallEnv } from './call'
import { closedBy } from './switches'
import { readToken } from './tokens'

/** Calls that work without a signed-in user, as "METHOD service/path". An invalid token is ignored there. */
const openCalls = [
  /^\w+ authentication\//,
  /^GET tenant\/config\/app\/search$/,
  /^\w+ registration(?!\/appinvitation|\/confirmation\/code\/user)/,
  /^(POST|PUT) user\/(newpassword|changepassword)/,
  /^GET .*\/public(\/|$)/,
  /^(POST|PUT) flow\/form.*\/public$/,
  /^POST document\/.*\/public$/,
  /^PUT .*\/priority\/metadata\/public$/,
  /^GET image\/app\//, // the tenant's own pictures
]

/** Pictures and files are also loaded by elements that cannot send headers. */
const queryAllowed = /^GET (image|document)\//

/** Finds the tenant and the signed-in user of a call, refuses those who may not make it, and renews their token. */
export const access = createMiddleware<CallEnv>(async (c, next) => {
  const name = `${c.req.method} ${c.req.path.replace(/^\/service\/(\w+)\/v1/, '$1').replace(/\/$/, '')}`
  const value = (key: string) => c.req.header(key) ?? (queryAllowed.test(name) ? c.req.query(key) : undefined)
  // Calendar programs send no headers: the address names the organisation.
  const key = value('X-TENANT-KEY') ?? /\/tenantkey\/([^/]+)\//.exec(c.req.path)?.[1]
  const tenant = c.get('tenants').get(key ?? '')
  const readSession = () => tenant && readToken(tenant, value('X-AUTH-TOKEN'))
  const session = readSession()
  const open = openCalls.some((call) => call.test(name))
  if (!session && !open) refuse(401)
  if (tenant) c.set('tenant', tenant)
  else if (!name.startsWith('GET tenant/config/app/search')) refuse(400, 'unknown organisation')
  const closing = tenant && closedBy(tenant, name)
  if (closing) refuse(400, `${closing} is off`)
  c.set('me', session?.user)
  await next()
  // Browsers keep pictures: two organisations can have the same ids, and most are for nobody who has signed out.
  c.header('Vary', open ? 'X-TENANT-KEY' : 'X-TENANT-KEY, X-AUTH-TOKEN', { append: true })
  const token = readSession()?.renewed() // the session may have ended during the call
  if (token && !c.res.headers.has('X-AUTH-TOKEN')) c.header('X-AUTH-TOKEN', token)
})
