import { createMiddleware } from 'hono/factory'
import { nameOf, refuse, type Call, type CallEnv } from './call'
import { limitsOf, LONGEST_ADDRESS } from './limits'
import { closedBy } from './switches'
import { findTenant } from './tenantKeys'
import { sessionReader } from './tokens'
import { roomFor } from './underWay'
import { countSent } from './unsent'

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

/** Waits for all that a call sends. Of what is too large nothing is kept, but the sender must be through to hear that. */
export const takeBody = createMiddleware<CallEnv>(async (c, next) => {
  const { incoming } = c.env
  if (incoming.readableEnded) return next() // a test has read it
  const room = roomFor(c)
  try {
    const arrayBuffer = await readBody(incoming, limitsOf(nameOf(c)).bytes, room, c.req.header('Content-Length'))
    Object.assign(c.req.bodyCache, { arrayBuffer: Promise.resolve(arrayBuffer) })
    await next()
  } finally {
    room.free()
  }
})

/** Room goes to what has come: anybody can announce more. */
async function readBody(sent: AsyncIterable<Buffer>, most: number, room: ReturnType<typeof roomFor>, length?: string) {
  const expected = Math.min(most, Number(length ?? most))
  let hasRoom = true
  let body = new Uint8Array()
  let size = 0
  try {
    for await (const part of sent) {
      const start = size
      size += part.length
      if (size > most || !hasRoom) continue
      if (size > body.length) {
        const larger = Math.max(size, Math.min(expected, 2 * start))
        hasRoom = room.take(larger)
        const before = body
        body = new Uint8Array(hasRoom ? larger : 0)
        if (!hasRoom) continue
        body.set(before)
      }
      body.set(part, start)
    }
  } catch {
    refuse(400, 'the end is missing')
  }
  if (size > most) refuse(413, 'too large')
  if (!hasRoom) refuse(429, 'no room')
  return size < body.length ? body.buffer.slice(0, size) : body.buffer
}

/** Finds the tenant and the signed-in user of a call. `admit` refuses those who may not make it, as things are then. */
function admissionOf(c: Call) {
  const name = nameOf(c)
  // Pictures and files bring the token in theirs, which can be long.
  if (c.req.url.length > LONGEST_ADDRESS && !queryAllowed.test(name)) refuse(414, 'too long')
  const value = (key: string) => c.req.header(key) ?? (queryAllowed.test(name) ? c.req.query(key) : undefined)
  // Calendar programs send no headers: the address names the organisation.
  const key = value('X-TENANT-KEY') ?? /\/tenantkey\/([^/]+)\//.exec(c.req.path)?.[1]
  const tenant = findTenant(c.get('tenants'), key)
  const readSession = tenant ? sessionReader(tenant, value('X-AUTH-TOKEN')) : () => undefined
  const open = openCalls.some((call) => call.test(name))

  function admit() {
    const session = readSession()
    if (!session && !open) refuse(401)
    if (tenant) c.set('tenant', tenant)
    else if (!name.startsWith('GET tenant/config/app/search')) refuse(400, 'unknown organisation')
    const closing = tenant && closedBy(tenant, name)
    if (closing) refuse(400, `${closing} is off`)
    c.set('me', session?.user)
  }
  return { open, readSession, admit }
}

/**
 * Lets those in who may make a call, and renews their token. It asks again when the whole request is there: rights can have
 * ended since it began.
 */
export const access = createMiddleware<CallEnv>(async (c, next) => {
  const { open, readSession, admit } = admissionOf(c)
  admit()
  await takeBody(c, async () => {
    admit()
    const { byteLength } = await c.req.arrayBuffer()
    const isFile = limitsOf(nameOf(c)).records === 0 // its bytes are counted apart
    if (byteLength) countSent(c, 'record', isFile ? 0 : byteLength)
    await next()
    // Browsers keep pictures: two organisations can have the same ids, and most are for nobody who has signed out.
    const { headers } = c.res
    headers.append('Vary', open ? 'X-TENANT-KEY' : 'X-TENANT-KEY, X-AUTH-TOKEN')
    const token = readSession()?.renewed() // the session may have ended during the call
    if (token && !headers.has('X-AUTH-TOKEN')) headers.set('X-AUTH-TOKEN', token)
  })
})
