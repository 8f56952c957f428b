import { vi } from 'vitest'
import { WebSocket } from 'ws'
import { PASSWORD } from '../../backend/testClient'
import { BaseUrl, Config, ENV } from '@/shell/config'
import { appEvents, rootEvents } from '@/shell/events'
import { additions } from '@/shell/http/additions'
import { http } from '@/shell/http/http'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { zvStorage } from '@/shell/storage/zvStorage'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import type { TenantProperties } from '@/tenant/TenantProperties'
import { useNodeTransport } from './nodeTransport'

/** What a test starts of the app; it can give services that the test needs. */
export type Start<Services> = () => Services | Promise<Services>

/** Starts this app's services in the order of the app itself, with what was stored before, against a back end. */
export async function startClient<Services>(origin: string, start?: Start<Services>, stored = {}) {
  Object.assign(globalThis, { WebSocket })
  useNodeTransport()
  ENV.baseurl = origin
  for (const name of Object.keys(BaseUrl) as (keyof typeof BaseUrl)[]) BaseUrl[name] = `${origin}/service/${name}/v1/`
  BaseUrl.messageWebsocket = `${origin.replace('http', 'ws')}/`
  Config.OS.platformName = 'WEB'
  const { data } = await http.get<TenantProperties>(`${BaseUrl.tenant}config/app/search?tenantKey=tellimora`)
  additions.areTaken = Boolean(data.takesAdditions)
  const logged = quieten()
  Object.assign(zvStorage.p, stored)
  await ZvLanguageService.start()
  if (!start) return { logged, services: undefined as Services }

  UserService.start()
  ZvUpdateService.start()
  const services = await start()
  rootEvents.send('zv-startup-completed')
  return { logged, services }
}

/** Keeps the client off screens that tests don't have, and its reports out of the output. */
export function quieten() {
  vi.spyOn(router, 'push').mockResolvedValue(undefined)
  const modules = {
    groupEnabled: true,
    rapidGroupEnabled: true,
    formEnabled: true,
    campaignEnabled: true,
    surveyEnabled: true,
    calendarEnabled: true,
    mapEnabled: true,
    documentDispatchEnabled: true,
  }
  vi.spyOn(TenantConfigurationService, 'getTenantProperties').mockReturnValue(modules)
  return vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
}

let lastName = ''
/** Somebody else leaves before: the app would wait for the start screen that empties the caches, which tests don't have. */
export async function signIn(name: string) {
  if (UserService.signedIn() && name !== lastName) await signOut()
  lastName = name
  return http.post(`${BaseUrl.authentication}login`, {
    username: `${name}@demo.example`,
    password: PASSWORD,
    rememberMe: true,
  })
}

/** Leaves as the start screen does, which empties the caches. */
export async function signOut() {
  await UserService.signOut()
  appEvents.send('user:signout')
}

/** What a reload finds. */
export const storedNow = () => JSON.parse(JSON.stringify(zvStorage.p)) as Record<string, unknown>
export const isSignedIn = UserService.signedIn
