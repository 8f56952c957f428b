import type { Client, StompSubscription } from '@stomp/stompjs'
import { reactive } from 'vue'
import type { Id } from '@/shell/records'
import { BaseUrl } from '@/shell/config'
import { appHeaders } from '@/shell/http/appHeaders'
import { readRecord } from '@/shell/http/readRecord'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'
import type { ChatMessage } from '@/group/Group'

export type ConnectionStatus = 'connecting' | 'connected' | 'offline'

const RECONNECT = 5000
/** The pause before an attempt after the first loss, and when the app comes back. */
const QUICK_RECONNECT = 100
const QUICK_WINDOW = 500
const RECENTLY_CLOSED = 5000
const NO_ANSWER = 10_000
/** The wait for the broker's receipt: not every broker confirms a subscription. */
const UNCONFIRMED = 1000
/**
 * Messages that come within this time are handed on together: the chat is laid out anew each time, which takes longest
 * in a burst.
 */
const TOGETHER = 50

interface Target {
  groupId: Id
  onConnected: () => void
}

const state = reactive<{ status: ConnectionStatus; connected: boolean }>({ status: 'connecting', connected: false })
let client: Client | undefined
let isOpening = false
let subscription: StompSubscription | undefined
let subscriptions = 0
let target: Target | undefined
let listener: ((message: ChatMessage) => void) | undefined
let online = true

/** Messages of the target that are still to be handed on. */
const waiting: string[] = []
let together: ReturnType<typeof setTimeout> | undefined

let quickUntil = 0
/** Somebody waits for the next attempt, however long the code of the client took to load. */
let isWanted = false
let lastClose = -Infinity
let endPause = () => {}

function connectToGroup(groupId: Id, onConnected: () => void) {
  target = { groupId, onConnected }
  waiting.length = 0 // of the chat that was open: it loads them when it opens again
  if (client?.connected) subscribe()
  else if (client) reconnectSoon()
  else void open()
}

/** The client's code comes with the first chat. */
async function open() {
  reconnectSoon()
  if (isOpening) return
  isOpening = true
  try {
    const { Client } = await import('@stomp/stompjs')
    if (!target) return
    const opened = new Client({
      heartbeatOutgoing: 20_000,
      heartbeatIncoming: 4000,
      discardWebsocketOnCommFailure: true,
      connectionTimeout: NO_ANSWER,
      // The client reads its delay long before it connects, so the longer one is waited for in `prepare`.
      reconnectDelay: QUICK_RECONNECT,
      beforeConnect: prepare,
    })
    // What a client tells that was closed by us means nothing any more.
    const whileOpen = (handle: () => void) => () => {
      if (opened === client) handle()
    }
    opened.onConnect = () => {
      if (!client) zvRemoteLogger.error('MessagesWebsocketService, start listener: StompClient is null!')
      else if (opened === client) subscribe()
    }
    opened.onStompError = whileOpen(disconnected)
    opened.onWebSocketClose = whileOpen(closed)
    client = opened
    opened.activate()
  } catch (error) {
    client = undefined
    zvRemoteLogger.error('MessagesWebsocketService: Error initializing stomp', error)
  } finally {
    isOpening = false
  }
}

/** The line is back. A client that could not even be opened without one gets its next chance. */
function comeBack() {
  if (target && !client) void open()
  else reconnectSoon()
}

/** Gives a connection the token of its time. The address holds it, so it must never be logged. */
async function prepare(connecting: Client) {
  if (!isWanted && Date.now() > quickUntil) await pause(RECONNECT - QUICK_RECONNECT)
  isWanted = false
  const values = { ...appHeaders(), 'X-AUTH-TOKEN': UserService.getToken() ?? '' }
  connecting.brokerURL = `${BaseUrl.messageWebsocket}chat?${new URLSearchParams(values)}`
  connecting.connectHeaders = values
}

function pause(ms: number) {
  return new Promise<void>((resolve) => {
    const timer = setTimeout(resolve, ms)
    endPause = () => {
      clearTimeout(timer)
      resolve()
    }
  })
}

function reconnectSoon() {
  isWanted = true
  quickUntil = Date.now() + QUICK_WINDOW
  endPause()
}

/**
 * Listens to the target only. It counts as connected when the broker has confirmed that, since nothing is missed from then
 * on, or when it has had the time to.
 */
function subscribe() {
  const wanted = target
  if (!client || !wanted) return
  try {
    subscription?.unsubscribe()
  } catch {
    // it belonged to a connection that is gone
  }
  subscription = undefined
  const receipt = `listening-${++subscriptions}`
  try {
    const listening = () => {
      clearTimeout(timer)
      if (wanted !== target || subscription !== subscribed) return
      Object.assign(state, { status: 'connected', connected: true })
      wanted.onConnected()
    }
    client.watchForReceipt(receipt, listening)
    const topic = `/topic/service.message.v1.group.${wanted.groupId}.messages`
    const subscribed = client.subscribe(topic, ({ body }) => hear(body), { receipt })
    subscription = subscribed
    // Without a line the connection only looks open, for some seconds more.
    const timer = setTimeout(
      () => (online ? listening() : window.addEventListener('online', listening, { once: true })),
      UNCONFIRMED,
    )
  } catch (error) {
    const text = `Can not subscribe to group ${wanted.groupId}, Stomp error: ${String(error)}`
    zvRemoteLogger.error(`MessagesWebsocketService: ${text}`)
    disconnected()
  }
}

/** A single message is handed on at once, what follows it closely waits for more. */
function hear(body: string) {
  waiting.push(body)
  if (!together) handOn()
}

function handOn() {
  together = setTimeout(() => {
    together = undefined
    if (waiting.length) handOn()
  }, TOGETHER)
  while (waiting.length) tell(waiting.shift()!)
}

function tell(body: string) {
  try {
    listener?.(readRecord(body) as ChatMessage)
  } catch (error) {
    zvRemoteLogger.error('MessagesWebsocketService: Error handling a message', error)
  }
}

function disconnected() {
  subscription = undefined
  Object.assign(state, { status: online ? 'connecting' : 'offline', connected: false })
}

function closed() {
  disconnected()
  if (Date.now() - lastClose >= RECENTLY_CLOSED) reconnectSoon()
  lastClose = Date.now()
}

function close() {
  target = undefined
  waiting.length = 0
  if (!client) return
  void client.deactivate()
  client = undefined
  endPause()
  disconnected()
}

function start() {
  online = navigator.onLine // no event tells of a line that was lost before
  if (!online) state.status = 'offline'
  window.addEventListener('offline', () => {
    online = false
    state.status = 'offline'
  })
  window.addEventListener('online', () => {
    if (online) return
    online = true
    state.status = state.connected ? 'connected' : 'connecting'
    comeBack()
  })
  document.addEventListener('resume', comeBack)
}

/** The live channel to the chat broker. It listens to one group at a time and never sends. */
export const MessagesWebsocketService = {
  start,
  /** Templates follow. */
  getConnectionStatus: () => state.status,
  isConnected: () => state.connected,
  connectToGroup,
  /** Hands each message that comes to this listener, and to no earlier one. */
  receive: (newListener: (message: ChatMessage) => void) => void (listener = newListener),
  close,
}
