import type { Client, StompSubscription } from '@stomp/stompjs'
import { reactive } from 'vue'
import type { Id } from '@/shell/records'
import { BaseUrl } from '@/shell/config'
import { additions } from '@/shell/http/additions'
import { appHeaders } from '@/shell/http/appHeaders'
import { readRecord } from '@/shell/http/readRecord'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'
import { lifecycle } from '@/shell/update/lifecycle'
import { serverNews } from '@/shell/update/serverNews'
import type { ChatMessage } from '@/group/Group'

export type ConnectionStatus = 'connecting' | 'connected' | 'offline'

/** The pause before the second attempt. */
const QUICK_RECONNECT = 100
/** The pause before the third one, in milliseconds. Each further one is twice as long. */
const RECONNECT = 5000
/** A line that was live for so long was a good one: its loss is no failed attempt. */
const HAS_HELD = 5000
/** So long the first attempt may take. Each further one has as much time more: the line can be a slow one. */
const NO_ANSWER = 10_000
/** Neither a pause nor an attempt takes longer. */
const LONGEST = 30_000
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
let listener: ((message: ChatMessage, groupId: Id) => void) | undefined
let online = true

/** Messages of the target that are still to be handed on. */
const waiting: string[] = []
let together: ReturnType<typeof setTimeout> | undefined

/** Attempts to connect since somebody has waited for it, or since the last good line. */
let attempts = 0
let liveSince = Infinity
let endPause = () => {}

function connectToGroup(groupId: Id, onConnected: () => void) {
  target = { groupId, onConnected }
  waiting.length = 0 // of the chat that was open: it loads them when it opens again
  if (client?.connected) subscribe()
  else connectSoon()
}

/** Where the back end tells of changes, it does so in any chat: whoever has none open needn't ask for news either. */
function followNews(groupId: Id) {
  if (additions.areTaken && !target) connectToGroup(groupId, () => {})
}

/** Somebody waits for the chat: the next attempt begins at once. */
function connectSoon() {
  attempts = 0
  if (client) endPause()
  else if (target) void open()
}

/** The client's code comes with the first chat. */
async function open() {
  if (isOpening) return
  isOpening = true
  try {
    const { Client, TickerStrategy } = await import('@stomp/stompjs')
    if (!target) return
    const opened = new Client({
      heartbeatOutgoing: 20_000,
      heartbeatIncoming: 4000,
      // Browsers slow the timers of hidden tabs: to the broker they would look dead.
      heartbeatStrategy: TickerStrategy.Worker,
      discardWebsocketOnCommFailure: true,
      // The client reads its delay long before it connects, so longer ones are waited for in `prepare`.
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
    opened.onStompError = () => opened.forceDisconnect() // many brokers leave the line open, and say nothing more on it
    opened.onWebSocketClose = whileOpen(closed)
    client = opened
    opened.activate()
  } catch (error) {
    client = undefined
    zvRemoteLogger.error('MessagesWebsocketService: Error initializing stomp', error)
    void pause(LONGEST).then(connectSoon) // its code can get lost, or be gone since an update
  } finally {
    isOpening = false
  }
}

/** Gives a connection the token of its time. The address holds it, so it must never be logged. */
async function prepare(connecting: Client) {
  if (attempts > 1) await pause(Math.min(RECONNECT * 2 ** (attempts - 2), LONGEST) - QUICK_RECONNECT)
  connecting.connectionTimeout = Math.min(NO_ANSWER * ++attempts, LONGEST)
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
  serverNews.ended()
  const receipt = `listening-${++subscriptions}`
  try {
    const listening = () => {
      clearTimeout(timer)
      if (wanted !== target || subscription !== subscribed) return
      liveSince = Math.min(liveSince, Date.now())
      Object.assign(state, { status: 'connected', connected: true })
      wanted.onConnected()
    }
    client.watchForReceipt(receipt, listening)
    const topic = `/topic/service.message.v1.group.${wanted.groupId}.messages`
    const subscribed = client.subscribe(
      topic,
      ({ body, headers }) => {
        if (subscription !== subscribed) return
        if (headers.changes) serverNews.heard()
        else hear(body)
      },
      { receipt, ...(additions.areTaken && { changes: 'true' }) },
    )
    subscription = subscribed
    // Without a line the connection only looks open, for some seconds more.
    const timer = setTimeout(
      () => (online ? listening() : window.addEventListener('online', listening, { once: true })),
      UNCONFIRMED,
    )
  } catch (error) {
    const text = `Can not subscribe to group ${wanted.groupId}, Stomp error: ${String(error)}`
    zvRemoteLogger.error(`MessagesWebsocketService: ${text}`)
    client.forceDisconnect()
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
  while (target && waiting.length) tell(waiting.shift()!, target.groupId)
}

function tell(body: string, groupId: Id) {
  try {
    listener?.(readRecord(body) as ChatMessage, groupId)
  } catch (error) {
    zvRemoteLogger.error('MessagesWebsocketService: Error handling a message', error)
  }
}

function disconnected() {
  subscription = undefined
  serverNews.ended()
  liveSince = Infinity
  Object.assign(state, { status: online ? 'connecting' : 'offline', connected: false })
}

function closed() {
  if (Date.now() - liveSince >= HAS_HELD) attempts = 0
  disconnected()
}

function close() {
  target = undefined
  waiting.length = 0
  disconnect()
}

/** The user has left the group, or was taken out of it: many brokers would go on telling what is written. */
function leave(groupId: Id) {
  if (target?.groupId === groupId) close()
}

function disconnect() {
  if (!client) return
  const closing = client
  client = undefined
  void closing.deactivate({ force: true }) // over a slow line the broker's leave would take long
  endPause()
  disconnected()
}

/** In milliseconds: whoever only looks at something else finds the chat as it was. */
const SLEEPS_AFTER = 10_000
let sleep: ReturnType<typeof setTimeout> | undefined

/** Behind other apps a line that stands would keep the phone awake. */
function followApp() {
  document.addEventListener('pause', () => {
    clearTimeout(sleep)
    sleep = setTimeout(disconnect, SLEEPS_AFTER)
  })
  document.addEventListener('resume', () => {
    clearTimeout(sleep)
    connectSoon()
  })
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
    if (!lifecycle.isAway()) connectSoon()
  })
  // On a train's own network the device is never offline: other answers tell that the line is back.
  lifecycle.onReturn(() => endPause())
  followApp()
  window.addEventListener('focus', connectSoon)
}

/** The live channel to the chat broker. It listens to one group at a time and never sends. */
export const MessagesWebsocketService = {
  start,
  /** Templates follow. */
  getConnectionStatus: () => state.status,
  isConnected: () => state.connected,
  connectToGroup,
  followNews,
  leave,
  /** Hands each message to this listener, and to no earlier one, with the group in which it was written. */
  receive: (newListener: typeof listener) => void (listener = newListener),
  close,
}
