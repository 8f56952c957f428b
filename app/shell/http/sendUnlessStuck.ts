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

const isFile = ({ body, responseType }: Sending) =>
  body instanceof FormData || responseType === 'blob' || responseType === 'arraybuffer'

/**
 * Sends a request, and anew when it got stuck, within its limit: a line that was gone for a moment can stay open for half an hour and
 * carry nothing. What the server may have whole, and must not get twice, is left alone.
 */
export async function sendUnlessStuck(request: Sending, mayRepeat: boolean): Promise<Reply> {
  const limit = request.timeout ?? 0
  let begun = Date.now()
  for (const giveWay of hanging) giveWay()
  let keepsPlace = request.method !== 'GET' || isFile(request) // an older change must not follow a newer one
  function gaveWay() {
    keepsPlace = true
    begun = Date.now()
  }
  for (let patience = isFile(request) ? STILL : Infinity; ; patience *= MORE) {
    const timeout = limit && Math.max(limit - (Date.now() - begun), 1)
    const reply = await attempt({ ...request, timeout }, mayRepeat, patience, {
      cameBack: () => (begun = Date.now()),
      gaveWay: keepsPlace ? undefined : gaveWay,
    })
    if (reply) return reply
    await (findingLine ??= findLine().finally(() => (findingLine = undefined)))
  }
}

/** So many connections browsers keep for the next requests. Those of a line that was gone can all be dead. */
const CONNECTIONS = 6
let findingLine: Promise<void> | undefined

/** Waits for a connection that brings any answer: the next request takes that one. */
async function findLine() {
  const found = new AbortController()
  async function knock() {
    const question = { method: 'HEAD', url: `${BaseUrl.tenant}config/app/search`, headers: {} }
    const { status } = await transport.send({ ...question, timeout: 2 * AFTER_RETURN, signal: found.signal })
    if (status !== -1) found.abort()
  }
  await Promise.all(Array.from({ length: CONNECTIONS }, knock))
}

interface Reactions {
  cameBack(): void
  /** Absent for what keeps its place. */
  gaveWay?(): void
}

/** Resolves with nothing when the request was stuck. */
async function attempt(request: Sending, mayRepeat: boolean, patience: number, { cameBack, gaveWay }: Reactions) {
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
    if (isWhole && !mayRepeat) return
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
