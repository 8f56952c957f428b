import { BaseUrl } from '../config'
import { lifecycle } from '../update/lifecycle'
import { transport, type Reply, type Sending } from './transport'

/** In milliseconds: a file that stands still for so long is on a line that brings nothing more, though it looks open. */
const STILL = 20_000
/** After its last byte, a millisecond more for so many: they can still lie in buffers, and servers look through large files. */
const BYTES = 128
/** Each further try has so many times more patience: the line, or the server, can be a slow one. */
const MORE = 3
/** In milliseconds: what still has a line when the device is back moves by then. */
const AFTER_RETURN = 5000

/**
 * In milliseconds: when nothing at all has come for so long, what was asked for before gives way to something new, and follows it.
 * Browsers keep few connections: those of a line that was gone would hold it up until they time out.
 */
const HOLDS_UP = 6000
let heardAt = -Infinity
/** Lets what hangs give way, each once. */
const hanging = new Set<() => void>()

/** In milliseconds: a change without an answer for so long may be on a connection that has died in a tunnel. */
const UNANSWERED = 8000
/** A slow line takes a millisecond for so many bytes: long records are on their way for longer. */
const SLOWLY = 4

const isFile = ({ body, responseType }: Sending) =>
  body instanceof FormData || responseType === 'blob' || responseType === 'arraybuffer'

function patienceWith(request: Sending) {
  if (isFile(request)) return STILL
  return request.method === 'GET' ? Infinity : UNANSWERED + String(request.body ?? '').length / SLOWLY
}

/** What takes a list of ids or words, and changes nothing. */
const ASKS = /\/(search|metadata|visibility)$/
/** How often each address was changed: an older change must not follow a newer one. */
const changes = new Map<string, number>()

/** The returned function tells whether nobody has changed the same since. */
function noteChange({ method, url }: Sending) {
  if (method === 'GET' || method === 'POST' || ASKS.test(url)) return () => true
  const own = (changes.get(url) ?? 0) + 1
  changes.set(url, own)
  return () => changes.get(url) === own
}

/**
 * Sends a request, and anew when it got stuck, within its limit: a line that was gone for a moment can stay open for half an hour and
 * carry nothing. What the server may have whole, and must not get twice, is left alone. `goesAnew` hears of each further try.
 */
export async function sendUnlessStuck(request: Sending, mayRepeat: boolean, goesAnew = () => {}): Promise<Reply> {
  const limit = request.timeout ?? 0
  let begun = Date.now()
  const isNewest = noteChange(request)
  let keepsPlace = request.method !== 'GET' || isFile(request)
  function gaveWay() {
    keepsPlace = true
    begun = Date.now()
  }
  for (let patience = patienceWith(request); ; patience *= MORE) {
    for (const giveWay of hanging) giveWay()
    const timeout = limit && Math.max(limit - (Date.now() - begun), 1)
    const reply = await attempt({ ...request, timeout }, () => mayRepeat && isNewest(), patience, {
      cameBack: () => (begun = Date.now()),
      gaveWay: keepsPlace ? undefined : gaveWay,
    })
    if (reply) return reply
    if (isFile(request)) await findLine()
    else {
      while (!(await findLine())) if (request.signal?.aborted || Date.now() - begun > limit) return ENDED
      if (!isNewest()) return ENDED
      begun = Date.now()
      patience = Infinity // what takes long now is the server
    }
    goesAnew()
  }
}
const ENDED: Reply = { status: -1, headers: {} }

/** So many connections browsers keep for the next requests. Those of a line that was gone can all be dead. */
const CONNECTIONS = 6
let finding: Promise<boolean> | undefined

/** Waits for a connection that brings any answer: the next request takes that one. Resolves to whether there is one. */
const findLine = () => (finding ??= knock().finally(() => (finding = undefined)))

async function knock() {
  const found = new AbortController()
  async function ask() {
    const question = { method: 'HEAD', url: `${BaseUrl.tenant}config/app/search`, headers: {} }
    const { status } = await transport.send({ ...question, timeout: 2 * AFTER_RETURN, signal: found.signal })
    if (status !== -1) found.abort()
  }
  await Promise.all(Array.from({ length: CONNECTIONS }, ask))
  return found.signal.aborted
}

interface Reactions {
  cameBack(): void
  /** Absent for what keeps its place. */
  gaveWay?(): void
}

/** Resolves with nothing when the request was stuck. */
async function attempt(request: Sending, mayRepeat: () => boolean, patience: number, { cameBack, gaveWay }: Reactions) {
  const sentAt = performance.now()
  const ending = new AbortController()
  const end = () => ending.abort()
  let isWhole = !(request.body instanceof FormData)
  let isStuck = false
  let timer: ReturnType<typeof setTimeout> | undefined
  let due = Infinity

  function wait(ms: number) {
    clearTimeout(timer)
    due = Date.now() + ms
    if (ms < Infinity) timer = setTimeout(giveUp, ms)
  }
  function giveUp() {
    if (isWhole && !mayRepeat()) return
    if (Date.now() - due > AFTER_RETURN) return wait(AFTER_RETURN) // the device has slept: what came meanwhile is told now
    isStuck = true
    end()
  }
  function wentOn(progress: { loaded: number; total: number }) {
    isWhole = progress.loaded >= progress.total
    wait(patience + (isWhole ? progress.total / BYTES : 0))
    request.onUploadProgress?.(progress)
  }
  function giveWay() {
    if (performance.now() - Math.max(sentAt, heardAt) < HOLDS_UP) return
    gaveWay?.()
    giveUp()
  }
  if (gaveWay) hanging.add(giveWay)
  const stopWatching = lifecycle.onReturn(() => {
    cameBack()
    if (due - Date.now() > AFTER_RETURN) wait(AFTER_RETURN)
  })

  if (request.signal?.aborted) end()
  request.signal?.addEventListener('abort', end)
  wait(patience)
  try {
    const reply = await transport.send({
      ...request,
      signal: ending.signal,
      // Other hosts would have to permit a request that anybody watches.
      onUploadProgress: isWhole ? undefined : wentOn,
      onDownloadProgress() {
        heardAt = performance.now()
        wait(patience)
      },
    })
    if (reply.status > 0) heardAt = performance.now()
    return isStuck ? undefined : reply
  } finally {
    clearTimeout(timer)
    hanging.delete(giveWay)
    stopWatching()
    request.signal?.removeEventListener('abort', end)
  }
}
