import type { HttpBindings } from '@hono/node-server'
import { Hono } from 'hono'
import { createMiddleware } from 'hono/factory'
import { HTTPException } from 'hono/http-exception'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import { channelActs } from './channel/testActs'
import { eventActs } from './event/testActs'
import { bodyOf, isRecord, refuse, textOf, textsOf, type Call, type CallEnv, type Sent } from './frame/call'
import { doDuties } from './frame/duties'
import { outboxOf } from './frame/outbox'
import type { Clock, Tenant } from './frame/tenant'
import { endTokens, issueToken, renewTokens } from './frame/tokens'
import { addMoreUsers } from './user/demo/users'

const socketActions = ['drop', 'refuse'] as const
type SocketAction = (typeof socketActions)[number]

/** What the switches reach into. */
export interface Switchable {
  tenants: Map<string, Tenant>
  clock: Clock
  reset(): void
  switchSocket(action: SocketAction): void
  /** Answers a call as if it had come from a client. */
  answer(request: Request, bindings: HttpBindings): Response | Promise<Response>
}

/** A disturbance of the next calls whose "METHOD path" contains a text. */
interface Disturbance {
  match: string
  times: number
  work?(call: Call): Promise<unknown> | undefined
  /** Keeps the finished answer back. */
  holdBack?(call: Call): Promise<void>
}

/** The line breaks when the work is done. Without the first bytes browsers would ask again by themselves. */
async function loseAnswer({ env: { incoming, outgoing } }: Call) {
  outgoing.writeHead(200).write('{', () => incoming.socket.destroy())
  await new Promise(() => {})
}

/** A promise of something that happens once, with the way to make it happen. */
function moment() {
  let happen = () => {}
  const happened = new Promise<void>((resolve) => (happen = resolve))
  return { happen, happened }
}

/** Writes that tests let another user make, as the calls that this user's own client would send. */
interface Act {
  method: string
  path: string
  body?: unknown
  /** A further call, which needs the first one's answer. */
  next?(answer: Sent): Act
}
const acts: Record<string, (details: Sent, tenant: Tenant) => Act> = {
  message: ({ userId, groupId, content }) => ({
    method: 'POST',
    path: `message/v1/group/${textOf(groupId)}`,
    body: { userId, content, cmId: Math.floor(Math.random() * 1e6), systemMessage: false },
  }),
  ...channelActs,
  ...eventActs,
  /** Any other call, written out. */
  call: ({ method, path, body }) => ({ method: textOf(method), path: textOf(path), body }),
}

/** Tells those calls from the ones of clients. */
export const ACT = 'X-ACT'

const wait = (ms: number) => new Promise((done) => setTimeout(done, ms))

/** Lets tests cause what otherwise happens by chance. Only a server started for tests has them. */
export function createTestSwitches(server: Switchable) {
  let disturbances: Disturbance[] = []
  let oneIn = 0
  let answers = 0
  const holds: { answered: ReturnType<typeof moment>; released: ReturnType<typeof moment> }[] = []
  const routes = new Hono<CallEnv>()

  routes.use('*', async (call, next) => {
    const from = call.env.incoming.socket.remoteAddress ?? ''
    if (!/^(::1|(::ffff:)?127\.)/.test(from)) refuse(404)
    await next()
  })

  /** A switch that has nothing to answer. */
  const on = (path: string, work: (body: Sent, call: Call) => unknown) =>
    routes.post(path, async (call) => {
      await work(await bodyOf(call), call)
      return call.body(null, 204)
    })

  const add = (body: Sent, work: Disturbance['work'], times = Number(body.times) || 1) =>
    disturbances.push({ match: textOf(body.match), times, work })

  /** Status 200 is the sign-in page of a network in between, 0 a line that breaks. */
  on('/fail', (body) => {
    const status = Number(body.status)
    add(body, (disturbed) => {
      if (status === 200) throw new HTTPException(200, { res: disturbed.html('<!doctype html><form>Sign in</form>') })
      if (status)
        refuse(status as ContentfulStatusCode, textOf(body.message), isRecord(body.details) ? body.details : {})
      disturbed.env.incoming.socket.destroy()
      return new Promise(() => {})
    })
  })

  on('/delay', (body) => add(body, () => wait(Number(body.ms)), Number(body.times) || Infinity))

  /**
   * From now on one answer in so many gets lost, though the server has done what was asked; 0 ends it. With "match" only the next
   * ones to such calls.
   */
  on('/lose', (body) => {
    const [match, times] = [textOf(body.match), Number(body.times) || 1]
    if (match) disturbances.push({ match, times, holdBack: loseAnswer })
    else oneIn = Number(body.oneIn) || 0
  })

  /** Holds one answer back, as it was when it was asked for: "held" waits until it is there, "release" lets it go. */
  routes.post('/hold', async (call) => {
    const match = textOf((await bodyOf(call)).match)
    const [answered, released] = [moment(), moment()]
    const holdBack = () => {
      answered.happen()
      return released.happened
    }
    disturbances.push({ match, times: 1, holdBack })
    return call.json({ id: holds.push({ answered, released }) - 1 })
  })
  const holdOf = (call: Call) => holds[Number(call.req.param('id'))] ?? refuse(404, 'nothing is held')

  on('/held/:id', (_body, call) => holdOf(call).answered.happened)
  on('/release/:id', (_body, call) => holdOf(call).released.happen())

  on('/socket', ({ action }) =>
    server.switchSocket(socketActions.find((known) => known === action) ?? refuse(400, 'unknown action')),
  )

  /** The user whom a body names, in the organisation of the call, else in the first one. */
  const userIn = (call: Call, body: Sent) => {
    const tenant = server.tenants.get(call.req.header('X-TENANT-KEY') ?? '') ?? [...server.tenants.values()][0]!
    return { tenant, user: tenant.users.get(textOf(body.userId)) ?? refuse(404, 'no such user') }
  }

  on('/token', (body, call) => {
    const { tenant, user } = userIn(call, body)
    const { roles, permissions } = body
    if (body.action === 'expire') endTokens(tenant, user.id)
    else
      renewTokens(tenant, user.id, {
        ...(roles ? { roles: textsOf(roles) } : {}),
        ...(permissions ? { permissions: textsOf(permissions) } : {}),
      })
  })

  routes.post('/act', async (call) => {
    const body = await bodyOf(call)
    const { tenant, user } = userIn(call, body)
    const headers = {
      'X-TENANT-KEY': tenant.properties.tenantKey,
      'X-AUTH-TOKEN': issueToken(tenant, user),
      'Content-Type': 'application/json',
      [ACT]: 'true',
    }
    const send = async ({ method, path, body: sent, next }: Act): Promise<Response> => {
      const address = new URL(`/service/${path}`, call.req.url)
      const answer = await server.answer(
        new Request(address, { method, headers, body: JSON.stringify(sent) }),
        call.env,
      )
      return next && answer.ok ? send(next((await answer.json()) as Record<string, unknown>)) : answer
    }
    return send((acts[textOf(body.action)] ?? refuse(400, 'unknown action'))(body, tenant))
  })

  on('/clock', ({ minutes }) => {
    server.clock.shift += Number(minutes) * 60_000 || 0
    server.tenants.forEach(doDuties)
  })

  on('/users', ({ count }) => addMoreUsers([...server.tenants.values()][0]!, Number(count) || 0))

  routes.get('/outbox', (call) => call.json([...server.tenants.values()].flatMap(outboxOf)))

  routes.post('/reset', (call) => {
    disturbances = []
    oneIn = 0
    for (const { released } of holds) released.happen()
    server.reset()
    return call.body(null, 204)
  })

  const disturb = createMiddleware<CallEnv>(async (call, next) => {
    const name = `${call.req.method} ${call.req.path}`
    const hit = disturbances.filter((entry) => name.includes(entry.match))
    hit.forEach((entry) => entry.times--)
    disturbances = disturbances.filter((entry) => entry.times > 0)
    for (const entry of hit) await entry.work?.(call)
    await next()
    for (const entry of hit) await entry.holdBack?.(call)
    if (oneIn && ++answers % oneIn === 0) await loseAnswer(call)
  })
  return { routes, disturb }
}
