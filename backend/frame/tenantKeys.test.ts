/*
 * Checks that a tenant key from the settings leads to the first organisation, while another key
 * still finds its own. The settings are replaced before any import runs, since `tenantKeys.ts`
 * reads them once, as it loads. The calls build on each other: saving needs the token from the
 * sign-in and the data from the search.
 */
import { expect, test, vi } from 'vitest'
import { settingsFor } from '@/shell/settings'
import { startTestServer } from '../testClient'

vi.mock('@/shell/settings', async (load) => {
  const { settingsFor: real } = await load<{ settingsFor: typeof settingsFor }>()
  const own = { serverAppKey: 'acme-app', serverTenantKey: 'acme' }
  return {
    settingsFor: (...build: Parameters<typeof real>) => {
      const all = real(...build)
      return { ...all, settings: { ...all.settings, ...own } }
    },
  }
})

test('an app whose settings have keys of their own is tried with the demo', async () => {
  const server = await startTestServer()
  const headers = { 'X-TENANT-KEY': 'acme' }
  const body = { username: 'mara@demo.example', password: 'Sunny-Harbour-7' }
  const { token } = await server.ask('/service/authentication/v1/login', { method: 'POST', body, headers })
  const { data } = await server.ask('/service/tenant/v1/config/app/search?tenantKey=acme', { headers })
  expect(data).toMatchObject({ tenantKey: 'acme', appKey: 'acme-app', title: 'Tellimora Demo' })
  const saved = { method: 'PUT', body: { ...data, title: 'Acme' }, token: token!, headers }
  expect((await server.ask('/service/tenant/v1/config/app', saved)).data.title).toBe('Acme')
  // This key isn't the one in the settings, so `findTenant` looks it up unchanged.
  const others = '/service/tenant/v1/config/app/search?tenantKey=hafenwerk'
  expect((await server.ask(others, { headers })).data.tenantKey).toBe('hafenwerk')
  await server.stop()
})
