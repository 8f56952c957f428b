import './page'
import { afterAll, beforeAll, beforeEach, vi } from 'vitest'
import type { ServerOptions } from '../../backend/server'
import { startTestServer } from '../../backend/testClient'
import { presentUsers } from '../../backend/user/users'
import { quieten, signIn, signOut, startClient, type Start } from './client'

/**
 * A real stand-in back end for the tests of a file, called where the file begins, with this app's services as its client.
 * `start` starts those that the tests need running. The import of this module comes before all others.
 */
export function useBackend(start?: Start<unknown>, options?: ServerOptions) {
  const backend = {} as Awaited<ReturnType<typeof startBackend>>
  beforeAll(async () => {
    Object.assign(backend, await startBackend(options))
    await startClient(backend.origin, start)
  })
  beforeEach(() => void quieten()) // a test may have restored everything
  afterAll(() => backend.stop?.())
  return backend
}

async function startBackend(options?: ServerOptions) {
  const server = await startTestServer({ testSwitches: true, ...options })
  for (const user of presentUsers(server.tenant())) user.language = 'en'

  /** One more client, as in a browser of its own: its services are loaded anew, by imports inside of `start`. */
  async function openClient<Services>(name: string, start: Start<Services>, stored?: Record<string, unknown>) {
    vi.resetModules()
    const client = await import('./client')
    const { logged, services } = await client.startClient(server.origin, start, stored)
    if (!client.isSignedIn()) await client.signIn(name)
    return { ...services, logged, stored: client.storedNow }
  }

  return { ...server, signInHere: signIn, signOutHere: signOut, openClient }
}
