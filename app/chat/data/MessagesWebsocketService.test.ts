/*
 * Drives the live channel against a simulated broker on fake time. `Line` stands in for the global
 * WebSocket: it records each subscription and answers as `Line.broker` says, while `open` and
 * `send` play the reader and the broker. The service and `heard` are shared by all tests, so each
 * test takes out what it heard and the service is closed after each one. No broker here sends a
 * receipt, so a chat counts as connected only after the service's own wait of 1000 ms.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ChatMessage } from '@/group/Group'
import { additions } from '@/shell/http/additions'
import { lifecycle } from '@/shell/update/lifecycle'
import { parseFrame, writeFrame } from '../../../backend/frame/stompFrame'
import { MessagesWebsocketService } from './MessagesWebsocketService'

const topicOf = (groupId: string) => `/topic/service.message.v1.group.${groupId}.messages`
/**
 * A heart-beat of 0,0 turns the beats off in both directions, so long jumps in time end no line
 * for want of them.
 */
const connected = writeFrame('CONNECTED', { version: '1.2', 'heart-beat': '0,0' })
const refused = writeFrame('ERROR', { message: 'refused' })

/** A web socket with the broker at its other end. A closing one goes on bringing what is under way, as over a slow line. */
class Line {
  static all: Line[] = []
  /** What the broker answers at the opening and to each command, if anything; 'close' ends the line. */
  static broker: Partial<Record<'OPEN' | 'CONNECT' | 'SUBSCRIBE', string>> = {}
  static answersAfter = 0
  /**
   * Read from the fake clock, so the differences between lines are the pauses between attempts.
   */
  readonly openedAt = Date.now()
  /** The client's numbers of its subscriptions, the ended ones included. */
  readonly topics = new Map<string, string>()
  readyState = 0
  onopen = () => {}
  onclose = (_event: object) => {}
  onmessage = (_event: { data: string }) => {}
  constructor() {
    Line.all.push(this)
    // Put off until the constructor has returned: the client can set its handlers only then.
    queueMicrotask(() => {
      this.readyState = 1
      if (Line.broker.OPEN) this.end()
      else this.onopen()
    })
  }
  send(data: string) {
    const { command, headers } = parseFrame(data)!
    if (command === 'SUBSCRIBE') this.topics.set(headers.destination!, headers.id!)
    const answer = Line.broker[command as 'CONNECT']
    if (answer)
      setTimeout(() => (answer === 'close' ? this.end() : this.onmessage({ data: answer })), Line.answersAfter)
  }
  end() {
    this.readyState = 3
    this.onclose({})
  }
  /**
   * Leaves out `onclose` and keeps the handlers, so a test can still send over a line that the
   * client has given up.
   */
  close() {
    this.readyState = 2
  }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('WebSocket', Line)
  Line.all = []
  Line.broker = { CONNECT: connected }
  Line.answersAfter = 0
})
afterEach(() => {
  // Comes before the real timers return, so that what the service clears was set on the same fake
  // clock.
  MessagesWebsocketService.close()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const heard: string[] = []
// Once for the whole file: each further start would add its window and document listeners again.
MessagesWebsocketService.start()
MessagesWebsocketService.receive(({ id }: ChatMessage, groupId) => void heard.push(`${groupId}: ${id}`))

/** Opens a chat; gives its line when the broker knows that somebody listens. */
async function open(groupId: string, onConnected = () => {}) {
  MessagesWebsocketService.connectToGroup(groupId, onConnected)
  return vi.waitFor(() => {
    const line = Line.all.at(-1)
    expect(line?.topics.has(topicOf(groupId))).toBe(true)
    return line!
  })
}
function send({ topics, onmessage }: Line, groupId: string, from: number, to: number) {
  const headers = { subscription: topics.get(topicOf(groupId))!, destination: topicOf(groupId) }
  for (let n = from; n < to; n++)
    onmessage({ data: writeFrame('MESSAGE', { ...headers, 'message-id': `${n}` }, JSON.stringify({ id: `${n}` })) })
}
const numbered = (groupId: string, count: number) => Array.from({ length: count }, (_, n) => `${groupId}: ${n}`)

test('the first message of a burst comes at once, all others in order and together, and none of a chat that was left', async () => {
  const line = await open('g1')
  // Message 0 finds no timer running and is handed on at once; 1 to 299 wait for the timer of 50
  // ms that it started.
  send(line, 'g1', 0, 300)
  expect(heard).toEqual(['g1: 0'])
  vi.runOnlyPendingTimers()
  send(line, 'g1', 300, 500)
  vi.advanceTimersByTime(1000)
  expect(heard.splice(0)).toEqual(numbered('g1', 500))

  send(line, 'g1', 500, 600)
  // The change of target empties the queue, so 501 to 599 are dropped; 600 to 699 then come for a
  // subscription that has ended.
  await open('g2')
  send(line, 'g1', 600, 700)
  send(line, 'g2', 0, 100)
  vi.advanceTimersByTime(1000)
  expect(heard.splice(0)).toEqual(['g1: 500', ...numbered('g2', 100)])

  send(line, 'g2', 100, 200)
  MessagesWebsocketService.close()
  // Closing doesn't stop the 50 ms timer. It has to run out here, or the next test's first message
  // would wait.
  vi.advanceTimersByTime(1000)
  expect(heard.splice(0)).toEqual(['g2: 100'])
})

test("what a line still brings while it closes is in nobody's chat, and not in that of the next person", async () => {
  const before = await open('g1')
  MessagesWebsocketService.close()
  const next = await open('g2')
  send(before, 'g1', 0, 3)
  send(next, 'g2', 0, 1)
  vi.advanceTimersByTime(1000)
  expect(heard.splice(0)).toEqual(['g2: 0'])
})

const userReturns = () => window.dispatchEvent(new Event('focus'))
/**
 * Only ends the current pause, whereas a focus also sets the count of attempts back to 0.
 */
const lineReturns = () => [false, true].forEach(lifecycle.noteAnswer)

test.each([
  ['is away', { OPEN: 'close' }, lineReturns],
  ['refuses the user', { CONNECT: refused }, userReturns],
  ['refuses the chat', { CONNECT: connected, SUBSCRIBE: refused }, userReturns],
  ['refuses the chat without a word', { CONNECT: connected, SUBSCRIBE: 'close' }, userReturns],
])('a broker that %s is asked ever more rarely, at once when user or line return', async (_, broker, returns) => {
  Line.broker = broker
  MessagesWebsocketService.connectToGroup('g1', () => {})
  await vi.waitFor(() => expect(Line.all).toHaveLength(1))
  await vi.advanceTimersByTimeAsync(130_000)
  const pauses = Line.all.slice(1).map(({ openedAt }, index) => openedAt - Line.all[index]!.openedAt)
  // In seconds: the second attempt follows after 0.1, the third after 5, then the pause doubles to
  // 10 and 20, and 40 is cut to 30. They add up to 125.1, so the eighth line is the last within
  // 130.
  expect(pauses.map((ms) => Math.round(ms / 100) / 10)).toEqual([0.1, 5, 10, 20, 30, 30, 30])
  expect(MessagesWebsocketService.getConnectionStatus()).toBe('connecting')

  Line.broker = { CONNECT: connected }
  returns()
  await vi.advanceTimersByTimeAsync(1000)
  expect(MessagesWebsocketService.getConnectionStatus()).toBe('connected')
})

test.each([true, false])('whoever has no chat open hears of changes where the back end tells: %s', async (tells) => {
  additions.areTaken = tells
  MessagesWebsocketService.followNews('g1')
  await vi.advanceTimersByTimeAsync(1000)
  expect(Line.all.map(({ topics }) => [...topics.keys()])).toEqual(tells ? [[topicOf('g1')]] : [])
  const line = await open('g2')
  MessagesWebsocketService.followNews('g1')
  MessagesWebsocketService.leave('g1')
  // With a chat open, `followNews` changes nothing, and leaving g1 doesn't touch g2. If the back
  // end tells, g2 takes over the line of g1, whose ended topic still counts: two topics on one
  // line.
  expect([Line.all.length, line.readyState, line.topics.size]).toEqual([1, 1, tells ? 2 : 1])
  additions.areTaken = false
})

test('a chat gets live over a line on which each answer takes long', async () => {
  Line.answersAfter = 25_000
  MessagesWebsocketService.connectToGroup('g1', () => {})
  await vi.waitFor(() => expect(Line.all).toHaveLength(1))
  // Attempts may take 10, 20 and 30 seconds. The first two give up before the answer at 25; the
  // third starts at about 35.1 and is answered at about 60.1.
  await vi.advanceTimersByTimeAsync(100_000)
  expect(MessagesWebsocketService.getConnectionStatus()).toBe('connected')
})

test('a chat that opens when the line has just gone is offline, and live as soon as the line is back', async () => {
  window.dispatchEvent(new Event('offline'))
  const onConnected = vi.fn<() => void>()
  await open('g3', onConnected)
  // Past the wait of 1000 ms, which while offline only registers for the `online` event instead of
  // reporting a connection.
  vi.advanceTimersByTime(2000)
  expect([MessagesWebsocketService.getConnectionStatus(), onConnected.mock.calls.length]).toEqual(['offline', 0])
  window.dispatchEvent(new Event('online'))
  expect([MessagesWebsocketService.getConnectionStatus(), onConnected.mock.calls.length]).toEqual(['connected', 1])
})

test('behind other apps the line ends after a moment, and is there again at the return', async () => {
  await open('g1')
  document.dispatchEvent(new Event('pause'))
  // Half of the 10 seconds after which the line is ended; the return cancels that timer, so the 20
  // seconds that follow change nothing.
  vi.advanceTimersByTime(5000)
  document.dispatchEvent(new Event('resume'))
  vi.advanceTimersByTime(20_000)
  expect([Line.all.length, MessagesWebsocketService.isConnected()]).toEqual([1, true])
  document.dispatchEvent(new Event('pause'))
  vi.advanceTimersByTime(3_600_000)
  expect([Line.all.length, MessagesWebsocketService.isConnected()]).toEqual([1, false])
  // The target outlived the disconnection, so the return opens a new line without another
  // `connectToGroup`.
  document.dispatchEvent(new Event('resume'))
  await vi.waitFor(() => expect(Line.all).toHaveLength(2))
})
