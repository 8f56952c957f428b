// @vitest-environment node
import { afterAll, beforeAll, expect, test } from 'vitest'
import { issueToken } from './frame/tokens'
import { subjects } from './subjects'
import { startTestServer } from './testClient'

let server: Awaited<ReturnType<typeof startTestServer>>
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.stop())

/** Every call that the back end answers, as "METHOD service/path". */
const calls = subjects.flatMap(({ services }) =>
  Object.entries(services).flatMap(([name, { routes }]) =>
    routes.filter(({ method }) => method !== 'ALL').map(({ method, path }) => `${method} ${name}${path}`),
  ),
)

/** Records that exist, so that only the right can be missing. */
const ids: Record<string, string> = {
  groupId: 'g1',
  channelId: 'c1',
  templateId: 't1',
  definitionId: 'dd1',
  appKey: 'tellimora',
  tenantKey: 'tellimora',
}

/** The answers to a user's calls, as "status call", where they differ from those expected. */
async function unexpected(who: { userId?: string; tenantKey?: string }, made: string[], expected: number[]) {
  const tenant = server.tenants.get(who.tenantKey ?? 'tellimora')!
  const token = who.userId && issueToken(tenant, tenant.users.get(who.userId)!)
  const wrong: string[] = []
  for (const call of made) {
    const [method, pattern] = call.split(' ') as [string, string]
    const [, name, path] = /^(\w+)(.*)$/.exec(pattern)!
    const address = path!.replace(/:(\w+)(?:\{(\w+)[^}]*\})?/g, (_, param, first) =>
      param === 'userId' ? (who.userId ?? 'u4') : (first ?? ids[param] ?? 'x'),
    )
    const body = method === 'GET' ? undefined : { userId: who.userId }
    const { status } = await server.ask(`/service/${name}/v1${address}`, { method, body, token })
    if (!expected.includes(status)) wrong.push(`${status} ${call}`)
  }
  return wrong
}

/** What visitors read, and how they come in. */
const open =
  /\/public\b|^GET tenant\/config\/app\/search$|^GET image\/app\/|^\w+ authentication\/|^\w+ registration\/(?!appinvitation|confirmation\/code\/user)|^\w+ user\/(new|change)password/
const closed = calls.filter((call) => !open.test(call))

test.each([
  ['a visitor', {}],
  ['somebody deactivated', { userId: 'u6' }],
  ['an administrator of another organisation', { userId: 'u1', tenantKey: 'hafenwerk' }],
])('%s gets no further than the public area', async (_, who) => {
  expect(closed.length).toBeGreaterThan(200)
  expect(await unexpected(who, closed, [401])).toEqual([])
})

test("a group's calls are for its members", async () => {
  const own = /^\w+ (badge|user)\//
  const made = closed.filter((call) => call.includes('/:groupId') && !own.test(call))
  expect(made.length).toBeGreaterThan(40)
  expect(await unexpected({ userId: 'u13' }, made, [400, 404])).toEqual([])
})

const forAdministrators = [
  /\/admin\b/,
  /^\w+ (tenant|report|user\/import|image\/app)\//,
  /^(POST|PUT|DELETE) user\/usergroup/,
  /^PUT [^:]+\/order$/,
  /^POST (content|flow)\/(channel|link|mapview|calendar|template|dispatch\/definition)\/?$/,
]

test('what concerns the whole organisation is for its administrators', async () => {
  const made = closed.filter((call) => forAdministrators.some((kind) => kind.test(call)))
  expect(made.length).toBeGreaterThan(40)
  expect(await unexpected({ userId: 'u4' }, made, [400])).toEqual([])
})

test.each([
  ['removed', [], 404, undefined],
  ['a plain member', ['u4'], 200, 'Old'],
])(
  'who has created a group and is %s now gets no right back by sending that again',
  async (_, userIds, status, name) => {
    const tenant = server.tenant()
    const as = (userId: string) => issueToken(tenant, tenant.users.get(userId)!)
    const create = (named: string) => {
      const body = { cmId: `again ${status}`, name: named, ownerRestriction: { userIds: ['u3'], userGroupIds: [] } }
      return server.ask('/service/group/v1', { method: 'POST', body, token: as('u4') })
    }
    await create('Odl')
    const { id } = (await create('Old')).data
    const owners = { userIds: ['u3'], userGroupIds: [] }
    const body = { readerRestriction: { userIds, userGroupIds: [] }, ownerRestriction: owners }
    await server.ask(`/service/group/v1/${id}/member/restriction`, { method: 'PUT', body, token: as('u3') })
    const again = await create('Mine')
    expect([again.status, again.data.name]).toEqual([status, name])
    expect(tenant.groups.get(id)).toMatchObject({ name: 'Old', ownerRestriction: owners })
  },
)
