// @vitest-environment node
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { servePage } from '@/testing/servePage'
import type { Sending, transport as Transport } from './transport'

/**
 * Exists for the types alone. Functions given to `page.evaluate` run in the page, where the script
 * in `beforeAll` sets `window.transport`.
 */
declare const transport: typeof Transport

let site: Awaited<ReturnType<typeof servePage>>
let page: Page
let host: Server
let origin: string
/**
 * Filled once a body has come in whole. Preflights return earlier and are not listed.
 */
const received: string[] = []

/** Answers with what it was sent, and the status that the address begins with. */
function startHost() {
  const headers = { 'Access-Control-Allow-Origin': '*', 'Access-Control-Allow-Headers': '*' }
  host = createServer((request, response) => {
    const [, what] = request.url!.split('/')
    // The page has another origin, so the browser may ask for permission first. That is granted
    // for each address, or /silent and /dropped would fail before the real request.
    if (request.method === 'OPTIONS') return void response.writeHead(204, headers).end()
    const chunks: Buffer[] = []
    request.on('data', (chunk: Buffer) => chunks.push(chunk))
    request.on('end', () => {
      received.push(`${request.method} ${request.url}`)
      if (what === 'silent') return
      if (what === 'dropped') return void request.socket.destroy()
      const type = { 'Content-Type': 'text/x-echo', 'Access-Control-Expose-Headers': 'X-Sent' }
      // The second colon in the value shows that a header line is split at its first one only.
      const sent = { 'X-Sent': `${String(request.headers['x-own'])}: a` }
      response.writeHead(Number(what), { ...headers, ...type, ...sent }).end(Buffer.concat(chunks))
    })
  })
  return new Promise<void>((resolve) => void host.listen(0, '127.0.0.1', resolve))
}

beforeAll(async () => {
  await startHost()
  origin = `http://127.0.0.1:${(host.address() as AddressInfo).port}`
  const script = `import { transport } from '/app/shell/http/transport'; window.transport = transport`
  site = await servePage(script, { backend: {} }) // a page from nowhere may not ask this machine
  ;({ page } = await site.open())
  await page.waitForFunction('"transport" in window')
})
afterAll(async () => {
  await site?.stop()
  // /silent leaves its responses open, and `close` alone would wait for those connections.
  host.close().closeAllConnections()
})

/**
 * The options are copied into the page, which functions and signals don't survive. Tests that need
 * those build their request inside the page.
 */
const send = (path: string, options: Partial<Sending> = {}) =>
  page.evaluate((sending) => transport.send(sending), { method: 'POST', url: origin + path, headers: {}, ...options })

// A dropped connection raises an error event, which makes the status 0. A time-out raises neither
// error nor load, so -1 stays.
test.each([
  ['/200', {}, 200, 'Grüße'],
  ['/404', {}, 404, 'Grüße'],
  ['/dropped', {}, 0, undefined],
  ['/silent', { timeout: 50 }, -1, undefined],
] as const)('%s with %o ends with %i and %s', async (path, options, status, data) => {
  expect(await send(path, { body: 'Grüße', ...options })).toMatchObject({ status, ...(data && { data }) })
})

test('headers go out and come back whole, by small names; what none can hold stays out', async () => {
  // Both halves of the emoji and the line break are removed, which leaves "b"; the host adds ":
  // a". Without that the browser would refuse the value.
  const { headers } = await send('/200', { headers: { 'X-Own': 'b😀\n', 'X-None': undefined } })
  expect(headers).toMatchObject({ 'content-type': 'text/x-echo', 'x-sent': 'b: a' })
})

test('files come whole, and while one goes out it tells how far it is', async () => {
  const result = await page.evaluate(async (url) => {
    const body = new FormData()
    body.append('file', new Blob([new Uint8Array(300_000)]), 'a.bin')
    const progress: { loaded: number; total: number }[] = []
    const onUploadProgress = ({ loaded, total }: (typeof progress)[number]) => void progress.push({ loaded, total })
    const sending = { method: 'POST', url, headers: {}, body, onUploadProgress }
    const [blob, buffer] = await Promise.all([
      transport.send({ ...sending, responseType: 'blob' }),
      transport.send({ ...sending, responseType: 'arraybuffer' }),
    ])
    const { loaded, total } = progress.at(-1)!
    return [(blob.data as Blob).size, (buffer.data as ArrayBuffer).byteLength, loaded, total]
  }, `${origin}/200`)
  // The host echoes the whole form, so the answer is larger than the file by the form's own lines.
  // The same number must come back as blob, as buffer and as both figures of the last progress.
  expect(result[0]).toBeGreaterThan(300_000)
  expect(new Set(result)).toEqual(new Set([result[0]]))
})

test.each([
  ['that holds something has come, as recordings do on iOS', 'Film', 200],
  ['that holds nothing was lost, as a PUT in Firefox', '', 0],
])('an answer without a status %s', async (_title, content, status) => {
  const reply = await page.evaluate(async (text) => {
    const { status: own } = Object.getOwnPropertyDescriptors(XMLHttpRequest.prototype)
    // Replaced on the prototype, so each request in this page reports 0 until the old getter is
    // put back. The number of loaded bytes then decides: 4 for "Film" give 200, none give 0.
    Object.defineProperty(XMLHttpRequest.prototype, 'status', { configurable: true, get: () => 0 })
    const url = URL.createObjectURL(new Blob([text]))
    const answer = await transport.send({ method: 'GET', url, headers: {} })
    Object.defineProperty(XMLHttpRequest.prototype, 'status', own)
    return answer
  }, content)
  expect(reply).toMatchObject({ status, ...(status && { data: content }) })
})

test('who asks can end a request, and one that was ended before is never sent', async () => {
  received.length = 0
  const ended = page.evaluate(async (url) => {
    const over = new AbortController()
    // Kept on `window` so that a later call into the page can abort it.
    Object.assign(window, { over })
    const sending = { method: 'GET', url, headers: {}, signal: over.signal }
    // The second request starts after the first has ended, with a signal that is already aborted.
    return [(await transport.send(sending)).status, (await transport.send(sending)).status]
  }, `${origin}/silent`)
  // Aborting before the host has the request would leave nothing to count, so the test waits for
  // it. `ended` can't be awaited yet: it settles only after the abort.
  await expect.poll(() => received).toEqual(['GET /silent'])
  await page.evaluate('over.abort()')
  expect(await ended).toEqual([-1, -1])
  expect(received).toHaveLength(1)
})
