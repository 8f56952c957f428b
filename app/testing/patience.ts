import { vi } from 'vitest'

/** How long a test waits for what must come. Only a fault uses it up, so it is the same on a busy machine. */
const PATIENCE = { timeout: 30_000, interval: 10 }

// Vitest's own limit of a second can't be set in its configuration.
const { waitFor, waitUntil } = vi
vi.waitFor = (callback, options) => waitFor(callback, { ...PATIENCE, ...ownLimit(options) })
vi.waitUntil = (callback, options) => waitUntil(callback, { ...PATIENCE, ...ownLimit(options) })

const ownLimit = (options?: number | object) => (typeof options === 'number' ? { timeout: options } : options)
