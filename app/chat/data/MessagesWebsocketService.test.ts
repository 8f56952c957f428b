import { expect, test, vi } from 'vitest'
import type { ChatMessage } from '@/group/Group'
import { MessagesWebsocketService } from './MessagesWebsocketService'

/** What the broker sends to those who listen to a topic. */
const listeners = vi.hoisted(() => new Map<string, (frame: { body: string }) => void>())
vi.mock('@stomp/stompjs', () => ({
  Client: class {
    connected = true
    onConnect = () => {}
    activate = () => this.onConnect()
    deactivate = () => listeners.clear()
    watchForReceipt = () => {}
    subscribe(topic: string, listener: (frame: { body: string }) => void) {
      listeners.set(topic, listener)
      return { unsubscribe: () => listeners.delete(topic) }
    }
  },
}))

const send = (groupId: string, from: number, to: number) => {
  const listener = listeners.get(`/topic/service.message.v1.group.${groupId}.messages`)
  for (let n = from; n < to; n++) listener?.({ body: JSON.stringify({ id: `${groupId} ${n}` }) })
}
const numbered = (groupId: string, count: number) => Array.from({ length: count }, (_, n) => `${groupId} ${n}`)

test('the first message of a burst comes at once, all others in order and together, and none of a chat that was left', async (t) => {
  vi.useFakeTimers()
  t.onTestFinished(() => void vi.useRealTimers())
  const heard: string[] = []
  MessagesWebsocketService.receive(({ id }: ChatMessage) => void heard.push(id))
  MessagesWebsocketService.connectToGroup('g1', () => {})
  await vi.waitFor(() => expect(listeners.size).toBe(1))

  send('g1', 0, 300)
  expect(heard).toEqual(['g1 0'])
  vi.runOnlyPendingTimers()
  send('g1', 300, 500)
  vi.runAllTimers()
  expect(heard.splice(0)).toEqual(numbered('g1', 500))

  send('g1', 500, 600)
  MessagesWebsocketService.connectToGroup('g2', () => {})
  send('g1', 600, 700)
  send('g2', 0, 100)
  vi.runAllTimers()
  expect(heard.splice(0)).toEqual(['g1 500', ...numbered('g2', 100)])

  send('g2', 100, 200)
  MessagesWebsocketService.close()
  vi.runAllTimers()
  expect(heard).toEqual(['g2 100'])
})

test('a chat that opens when the line has just gone is offline, and live as soon as the line is back', async (t) => {
  vi.useFakeTimers()
  t.onTestFinished(() => void vi.useRealTimers())
  MessagesWebsocketService.start()
  window.dispatchEvent(new Event('offline'))
  const connected = vi.fn<() => void>()
  MessagesWebsocketService.connectToGroup('g3', connected)
  await vi.waitFor(() => expect(listeners.size).toBe(1))
  vi.runAllTimers()
  expect([MessagesWebsocketService.getConnectionStatus(), connected.mock.calls.length]).toEqual(['offline', 0])
  window.dispatchEvent(new Event('online'))
  expect([MessagesWebsocketService.getConnectionStatus(), connected.mock.calls.length]).toEqual(['connected', 1])
  MessagesWebsocketService.close()
})
