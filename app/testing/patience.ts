import { afterAll, vi } from 'vitest'

/** How long a test waits for what must come. Only a fault uses it up, so it is the same on a busy machine. */
const PATIENCE = { timeout: 30_000, interval: 10 }

// Vitest's own limit of a second can't be set in its configuration.
const { waitFor, waitUntil } = vi
vi.waitFor = (callback, options) => waitFor(callback, { ...PATIENCE, ...ownLimit(options) })
vi.waitUntil = (callback, options) => waitUntil(callback, { ...PATIENCE, ...ownLimit(options) })

const ownLimit = (options?: number | object) => (typeof options === 'number' ? { timeout: options } : options)

// The app goes on in the background when a file's tests are over, and its page is gone then.
if ('window' in globalThis) {
  const begin = globalThis.setTimeout
  const timers: ReturnType<typeof setTimeout>[] = []
  const beginNoted = (...args: Parameters<typeof begin>) => {
    const timer = begin(...args)
    timers.push(timer)
    return timer
  }
  globalThis.setTimeout = Object.assign(beginNoted, begin) as typeof begin
  afterAll(() => timers.forEach((timer) => clearTimeout(timer)))
}
