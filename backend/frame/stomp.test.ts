// @vitest-environment node
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { startBroker } from './stomp'
import { parseFrame, writeFrame } from './stompFrame'

/**
 * Each test leaves here the steps that undo it. Real timers come back first, so that stopping the
 * broker doesn't run on faked ones, and splice(0) empties the list, so that no step runs again
 * after the next test.
 */
const cleanUp: (() => void)[] = []
afterEach(() => {
  vi.useRealTimers()
  cleanUp.splice(0).forEach((step) => step())
})

/**
 * Starts a broker on a real HTTP server; port 0 has the system choose a free one. The name in the
 * address is who listens, and a topic is open to a name that it ends with: "ann" may hear "to
 * ann", not "to bob".
 */
async function startOne() {
  const server = createServer()
  const broker = startBroker(server, {
    path: '/chat',
    whoIs: (query) => query.get('name') ?? undefined,
    mayListen: (name, topic) => topic.endsWith(name),
    tellsChanges: true,
  })
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  cleanUp.push(() => {
    broker.stop()
    server.close()
  })
  const { port } = server.address() as AddressInfo
  /** A connection that speaks no STOMP of its own, so that each frame can be chosen. */
  const open = (path: string) => {
    const socket = new WebSocket(`ws://127.0.0.1:${port}${path}`, ['v12.stomp'])
    const heard: string[] = []
    socket.on('message', (data) => heard.push((data as Buffer).toString()))
    // A refused connection may end in an error, which would be thrown if nobody listened for it,
    // so both events count as closed. `opened` stays pending for such a connection: wait for
    // `closed` there.
    const closed = new Promise<void>((done) => socket.on('close', () => done()).on('error', () => done()))
    const opened = new Promise<void>((done) => socket.on('open', () => done()))
    const say = (...frame: Parameters<typeof writeFrame>) => socket.send(writeFrame(...frame))
    return { socket, heard, closed, opened, say }
  }
  return { broker, open }
}

/**
 * This client can send a beat every 20 seconds and wants one every 4. The broker answers with the
 * two numbers from its own side, "4000,20000".
 */
const connect = { 'accept-version': '1.1,1.2', 'heart-beat': '20000,4000' }

test('beats come as often as wanted; a listener may be silent for less than a minute', async () => {
  const { broker, open } = await startOne()
  // Faked before the connection opens, so that timers set for it from then on move with
  // advanceTimersByTime.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'setTimeout', 'clearTimeout'] })
  const { socket, heard, opened, closed, say } = open('/chat?name=ann')
  await opened
  say('CONNECT', connect)
  await expect.poll(() => heard.length).toBe(1)
  expect(parseFrame(heard[0]!)).toMatchObject({ command: 'CONNECTED', headers: { 'heart-beat': '4000,20000' } })

  vi.advanceTimersByTime(4000)
  await expect.poll(() => heard.length).toBe(2)
  expect(heard[1]).toBe('\n')
  say('CONNECT', { ...connect, 'heart-beat': '0,0' }) // no more beats
  await expect.poll(() => heard.length).toBe(3)
  // Nothing may be heard in these 50 seconds, nor from the publishing, as nobody has subscribed
  // yet. That the fourth frame is the receipt proves both: a beat or the message would have taken
  // its place.
  vi.advanceTimersByTime(50_000)
  broker.publish('to ann', 'still here', () => true)
  say('SUBSCRIBE', { id: '1', destination: 'to ann', receipt: 'r' })
  await expect.poll(() => heard.length).toBe(4)
  expect(parseFrame(heard[3]!)).toMatchObject({ command: 'RECEIPT', headers: { 'receipt-id': 'r' } })

  // Now 60 seconds pass without a word from the client, and the line ends; the 50 before were
  // still allowed.
  vi.advanceTimersByTime(60_000)
  await closed
  expect(socket.readyState).toBe(WebSocket.CLOSED)
})

// Each row has the address, the frames to send, the message of the last error, and whether the
// line outlives that error.
test.each([
  ['/chat', [['CONNECT', connect]], 'not signed in', 'open'],
  ['/chat?name=ann', [['CONNECT', { 'accept-version': '1.0' }]], 'unknown version', 'closed'],
  ['/chat?name=ann', [['SUBSCRIBE', { id: '1', destination: 'to ann' }]], 'not connected', 'closed'],
  [
    '/chat?name=ann',
    [
      ['CONNECT', connect],
      ['SUBSCRIBE', { id: '1', destination: 'to bob' }],
    ],
    'not a member',
    'open',
  ],
  [
    '/chat?name=ann',
    [
      ['CONNECT', connect],
      ['SEND', { destination: 'to ann' }],
    ],
    'this broker is for listening only',
    'closed',
  ],
] as const)('%s %j ends with "%s", and the line is %s', async (path, frames, message, state) => {
  const { open } = await startOne()
  const { heard, opened, closed, say } = open(path)
  await opened
  for (const [command, headers] of frames) say(command, headers)
  await expect.poll(() => heard.at(-1)).toContain('ERROR')
  expect(parseFrame(heard.at(-1)!)).toMatchObject({ command: 'ERROR', headers: { message } })
  // A CONNECT without "accept-version" is answered with "unknown version" and ends the line.
  // Hearing that answer shows that the line was still open; in the other rows the first error
  // stays the last thing heard.
  if (state === 'open') say('CONNECT', {}) // has an answer, which ends the line
  await closed
  expect(heard.at(-1)).toContain(state === 'open' ? 'unknown version' : message)
})

test('connections are refused until the refusal is taken back', async () => {
  const { broker, open } = await startOne()
  // Each call of refuse() turns the refusal over: the first starts it, the second ends it.
  broker.refuse()
  const refused = open('/chat?name=ann')
  await refused.closed
  broker.refuse()
  const accepted = open('/chat?name=ann')
  await accepted.opened
  expect([refused, accepted].map(({ socket }) => socket.readyState)).toEqual([WebSocket.CLOSED, WebSocket.OPEN])
  broker.drop()
  await accepted.closed
})

test('frames keep special characters, and empty lines in the body', () => {
  // The value holds a colon, a backslash and a line break. It is written as a\cb\\c\nd on one
  // line, so the empty line that ends the head is still the first one in the frame.
  const headers = { destination: 'a:b\\c\nd' }
  expect(parseFrame(writeFrame('MESSAGE', headers, 'one\n\ntwo'))).toEqual({
    command: 'MESSAGE',
    headers,
    body: 'one\n\ntwo',
  })
  expect(parseFrame('\n')).toBeUndefined()
})

test('an address that nobody could have meant ends its own connection, not the server', async () => {
  const { open } = await startOne()
  // The second connection is the proof: it can open only if the server has survived the first.
  await open('//').closed
  const { socket, opened } = open('/chat?name=%E0%A4%A')
  await opened
  expect(socket.readyState).toBe(WebSocket.OPEN)
})

test('who wants to hear of changes does so at once, then at most every five seconds', async () => {
  const { broker, open } = await startOne()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const wants: Record<string, string> = { changes: 'true' }
  const listeners = Object.entries({ ann: wants, bo: wants, cy: {} }).map(([name, headers]) => {
    return { name, headers, ...open(`/chat?name=${name}`) }
  })
  for (const { name, headers, opened, say } of listeners) {
    await opened
    say('CONNECT', { 'accept-version': '1.2' })
    say('SUBSCRIBE', { id: '1', destination: `to ${name}`, receipt: 'r', ...headers })
  }
  /** What each of them has heard, as it was told with a receipt. */
  const told = async () => {
    for (const { say, heard } of listeners) {
      const receipts = () => heard.filter((text) => text.startsWith('RECEIPT')).length
      const before = receipts()
      say('UNSUBSCRIBE', { id: 'none', receipt: 'r' })
      await expect.poll(receipts).toBeGreaterThan(before)
    }
    return listeners.map(({ heard }) => heard.filter((text) => text.includes('changes:true')).length)
  }
  expect(await told()).toEqual([1, 1, 0])
  // Of three changes in a row, ann hears the first at once, which makes two, and the others as a
  // single one after five seconds, which makes three. The filter leaves out bo, and cy never
  // asked.
  for (let change = 0; change < 3; change++) broker.announceChange((name) => name !== 'bo')
  expect(await told()).toEqual([2, 1, 0])
  vi.advanceTimersByTime(5000)
  expect(await told()).toEqual([3, 1, 0])
  // Nothing is owed any more, so more time brings no further message.
  vi.advanceTimersByTime(20_000)
  expect(await told()).toEqual([3, 1, 0])
})
