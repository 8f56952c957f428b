// @vitest-environment node
import { afterAll, beforeAll, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { startTestServer } from '../testClient'
import { isMember } from './membership'
import { writeFrame } from './stompFrame'
import { issueToken } from './tokens'

/**
 * One server serves all the rows, so what one of them changes is still there for the next.
 */
let server: Awaited<ReturnType<typeof startTestServer>>
beforeAll(async () => void (server = await startTestServer({ testSwitches: true })))
afterAll(() => server.stop())

const GROUP = 'g1'

/** Somebody's open chat; tells how many changes it has heard of. */
async function listen(userId: string) {
  const tenant = server.tenant()
  const user = tenant.users.get(userId)!
  // Subscribing takes a group that the user belongs to, whichever it is; it needn't be the one
  // that the test acts on.
  const own = [...tenant.groups.values()].find((group) => isMember(tenant, group, user))!
  const query = new URLSearchParams({ 'X-TENANT-KEY': 'tellimora', 'X-AUTH-TOKEN': issueToken(tenant, user) })
  const socket = new WebSocket(`${server.origin.replace('http', 'ws')}/chat?${query}`, ['v12.stomp'])
  const heard: string[] = []
  socket.on('message', (data) => heard.push((data as Buffer).toString()))
  await new Promise((opened) => socket.on('open', opened))
  const destination = `/topic/service.message.v1.group.${own.id}.messages`
  socket.send(writeFrame('CONNECT', { 'accept-version': '1.2' }))
  socket.send(writeFrame('SUBSCRIBE', { id: '1', destination, changes: 'true', receipt: 'first' }))
  let last = 'first'
  async function changes() {
    // Frames arrive in the order in which they were sent, so once the receipt is there, whatever
    // the server sent before it has been heard. The line break keeps a longer receipt from
    // matching a shorter one.
    await expect.poll(() => heard.some((text) => text.includes(`receipt-id:${last}\n`))).toBe(true)
    return heard.filter((text) => text.includes('changes:true')).length
  }
  return {
    changes,
    // No subscription has the id "none": the frame is sent for its receipt alone. That shows
    // without a fixed delay that nothing more was on its way, which the expected zeros need.
    // Receipts grow from "first" to "first+", so an old one can't end the wait.
    changesNow() {
      last = `${last}+`
      socket.send(writeFrame('UNSUBSCRIBE', { id: 'none', receipt: last }))
      return changes()
    },
    close: () => socket.close(),
  }
}

// The rows follow `audienceOf`: a message in a group reaches its members, a badge or time zone
// only the caller, and a new group everybody. Reading announces nothing.
test.each([
  // what Tom does, and whether he, another member of the group, and somebody else hear of it
  ['GET', `group/v1/${GROUP}`, undefined, [0, 0, 0]],
  ['POST', `message/v1/group/${GROUP}`, { userId: 'u4', content: 'Hello', cmId: 1, systemMessage: false }, [1, 1, 0]],
  ['PUT', 'badge/v1/user/reset', { userId: 'u4' }, [1, 0, 0]],
  ['PUT', 'user/v1/u4/timezone', { timezone: 'Europe/Berlin' }, [1, 0, 0]],
  ['POST', 'group/v1', { name: 'New' }, [1, 1, 1]],
])('%s %s: open apps hear of what their people can see', async (method, path, body, expected) => {
  const tenant = server.tenant()
  // Both must belong to some group, even the one outside `GROUP`, or `listen` would find none to
  // subscribe to.
  const [inside, outside] = [true, false].map(
    (isInside) =>
      [...tenant.users.values()].find(
        (user) =>
          user.enabled &&
          user.id !== 'u4' &&
          isMember(tenant, tenant.groups.get(GROUP)!, user) === isInside &&
          [...tenant.groups.values()].some((group) => isMember(tenant, group, user)),
      )!.id,
  )
  const people = await Promise.all(['u4', inside!, outside!].map(listen))
  // Waits until all three are subscribed; an act before that could go unheard.
  const before = await Promise.all(people.map(({ changes }) => changes()))
  await server.cause('act', { action: 'call', userId: 'u4', method, path, body })
  const after = await Promise.all(people.map(({ changesNow }) => changesNow()))
  // Compares differences, as changes may have been heard before the act.
  expect(after.map((count, n) => count - before[n]!)).toEqual(expected)
  people.forEach(({ close }) => close())
})
