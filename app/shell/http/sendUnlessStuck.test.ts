/*
 * Runs `sendUnlessStuck` on a fake clock against a fake `transport.send`, which leaves a request
 * open until a test answers it, it is aborted or its time is up. Questions for a line are answered
 * at once while `hasLine` is true and are not counted. Other requests land in `tries`, through
 * which a test answers or reports progress, and whose length tells how often something was sent.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Reply, Sending } from './transport'

const MB = 1024 * 1024

/** Each try, with the way to answer it. */
let tries: { sending: Sending; answer: (status: number) => void }[] = []
/** Whether connections that begin now bring anything. */
let hasLine = true
let sendUnlessStuck: typeof import('./sendUnlessStuck').sendUnlessStuck

// Each test has modules of its own: what still hangs at its end would reach into the next one.
beforeEach(async () => {
  vi.resetModules()
  ;({ sendUnlessStuck } = await import('./sendUnlessStuck'))
  // Imported after the reset, so that this is the instance the fresh `sendUnlessStuck` uses.
  // Replacing `send` on an older copy would not reach it.
  const { transport } = await import('./transport')
  const { lifecycle } = await import('../update/lifecycle')
  lifecycle.start({ resumed: () => {}, browserPausedOrResumed: () => {} })
  vi.useFakeTimers()
  // The fake `send` holds on to this array, not to the variable: a request left over from an
  // earlier test can't add to the next one's count.
  const own = (tries = [] as typeof tries)
  hasLine = true
  transport.send = (sending) =>
    new Promise<Reply>((resolve) => {
      const answer = (status: number) => resolve({ status, headers: {} })
      const looksForLine = sending.url.includes('/config/')
      if (looksForLine && hasLine) return answer(200)
      if (!looksForLine) own.push({ sending, answer })
      sending.signal?.addEventListener('abort', () => answer(-1))
      if (sending.timeout) setTimeout(answer, sending.timeout, -1)
    })
})
afterEach(() => void vi.useRealTimers())

const upload = { method: 'POST', url: '/image', headers: {}, body: new FormData(), timeout: 1_800_000 }
const download = { method: 'GET', url: '/file', headers: {}, responseType: 'blob', timeout: 300_000 } as const
const record = { method: 'GET', url: '/user', headers: {}, timeout: 30_000 }
const change = { ...record, method: 'PUT', body: '{"isOn":true}' }
/**
 * The async form lets promises settle between timers, which the steps after each `await` need to
 * start the next try.
 */
const passes = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)
const moves = (loaded: number, total = MB) => tries.at(-1)!.sending.onUploadProgress!({ loaded, total })

it.each<[string, Sending, boolean, (() => void) | undefined, number, number]>([
  // what has come of it, whether it may come twice, and how often it was sent after so many seconds
  ['an upload that never begins', upload, false, undefined, 19, 1],
  ['an upload that never begins', upload, false, undefined, 21, 2],
  ['an upload that stops half way', upload, false, () => moves(MB / 2), 21, 2],
  ['an upload without an answer', upload, true, () => moves(MB), 21, 1],
  ['an upload without an answer', upload, true, () => moves(MB), 30, 2],
  ['an upload without an answer that must not come twice', upload, false, () => moves(MB), 1000, 1],
  ['a large one that the server looks through', upload, true, () => moves(50 * MB, 50 * MB), 400, 1],
  ['a file that stops coming', download, true, () => tries[0]!.sending.onDownloadProgress!(), 21, 2],
  ['a record that takes the server long', record, true, undefined, 29, 1],
  ['a change that the server has soon', change, true, undefined, 7, 1],
  ['a change without an answer', change, true, undefined, 9, 2],
  ['a change that takes the server long', change, true, undefined, 37, 2],
  ['a change that must not come twice', change, false, undefined, 29, 1],
  ['a long record on a slow line', { ...change, body: 'a'.repeat(90_000) }, true, undefined, 29, 1],
])('%s goes anew when it has stood still for long', async (_what, sending, mayRepeat, happens, seconds, times) => {
  const goesAnew = vi.fn<() => void>()
  void sendUnlessStuck(sending, mayRepeat, goesAnew)
  happens?.()
  await passes(seconds)
  expect([tries.length, goesAnew.mock.calls.length]).toEqual([times, times - 1])
})

it('goes on for as long as a slow line moves it', async () => {
  const sent = sendUnlessStuck(upload, true)
  for (let part = 1; part <= 20; part++) {
    await passes(15)
    moves((part * MB) / 20)
  }
  tries[0]!.answer(200)
  expect(await sent).toMatchObject({ status: 200 })
  expect(tries).toHaveLength(1)
})

// Patience is 20 s, then 60 s, so tries begin at 0, 20 and 80 s. The third would have 180 s, but
// its time-out is the 40 s that are left of 120.
it('has more patience at each try, and none beyond the limit', async () => {
  const sent = sendUnlessStuck({ ...upload, timeout: 120_000 }, true)
  for (const [seconds, times] of [
    [21, 2],
    [58, 2],
    [2, 3],
    [38, 3],
  ] as const) {
    await passes(seconds)
    expect(tries).toHaveLength(times)
  }
  await passes(2)
  expect(await sent).toMatchObject({ status: -1 })
})

// The return at 10 s leaves 5 s to move, so the upload and the GET are sent again by 16 s. The
// POST is out whole and must not come twice: it stays open.
it.each([
  [upload, 2],
  [record, 2],
  [{ ...record, method: 'POST' }, 1],
])('the line is back: what moves no more of %o has been sent %i times soon', async (sending, times) => {
  const sent = sendUnlessStuck(sending, sending.method === 'GET')
  await passes(10)
  window.dispatchEvent(new Event('online'))
  await passes(6)
  expect(tries).toHaveLength(times)
  await passes(10)
  tries.at(-1)!.answer(200)
  expect(await sent).toMatchObject({ status: 200 })
})

// Questions for a line fail at 18 and 28 s, and the next one finds it, just within the limit of 30
// s. The first change to /star is no longer the newest, so it doesn't give up at 8 s but runs into
// its time-out. /search changes nothing, so both go again.
it('sends a change again as soon as there is a line, and never after a newer one', async () => {
  hasLine = false
  const sent = ['/star', '/star', '/like', '/search', '/search'].map((url, index) =>
    sendUnlessStuck({ ...change, url, body: String(index) }, true),
  )
  await passes(25)
  expect(tries).toHaveLength(5)
  hasLine = true
  await passes(5)
  expect(tries.slice(5).map(({ sending }) => sending.body)).toEqual(['1', '2', '3', '4'])
  for (const { answer } of tries.slice(5)) answer(200)
  expect((await Promise.all(sent)).map(({ status }) => status)).toEqual([-1, 200, 200, 200, 200])
})

// A waiting GET gives way once nothing has come for 6 s. In the last case /other was answered at 1
// s, so at 6 s only 5 have passed. After giving way once, /old keeps its place.
it.each([
  ['gives way once to something new where nothing comes any more', 7, false, ['/old', '/new', '/old', '/newer']],
  ['keeps its place for a moment', 5, false, ['/old', '/new', '/newer']],
  ['keeps its place while others are answered', 6, true, ['/old', '/other', '/new', '/newer']],
])('what was asked for before %s', async (_what, seconds, isAlive, urls) => {
  const ask = (url: string) => void sendUnlessStuck({ ...record, url }, true)
  ask('/old')
  await passes(1)
  if (isAlive) ask('/other')
  tries[1]?.answer(200)
  await passes(seconds - 1)
  ask('/new')
  await passes(isAlive ? 1 : 0)
  tries.find(({ sending }) => sending.url === '/new')!.answer(200)
  await passes(1)
  ask('/newer')
  expect(tries.map(({ sending }) => sending.url)).toEqual(urls)
})

// The change gives up at 8 s and finds the line at 18 s. By then /asked has hung for 8 s, so the
// change's second try makes it give way, and it follows.
it('what was asked for at the end of a tunnel goes anew with the change that has found the line', async () => {
  hasLine = false
  void sendUnlessStuck(change, true)
  await passes(10)
  void sendUnlessStuck({ ...record, url: '/asked' }, true)
  hasLine = true
  await passes(9)
  expect(tries.map(({ sending }) => sending.url)).toEqual(['/user', '/asked', '/user', '/asked'])
})

it('ends with its caller, and stays ended', async () => {
  const caller = new AbortController()
  const sent = sendUnlessStuck({ ...upload, signal: caller.signal }, true)
  caller.abort()
  expect(await sent).toMatchObject({ status: -1 })
  await passes(100)
  expect(tries).toHaveLength(1)
})
