/*
 * Plays one browser with its own user inside the test process. It loads the app's modules afresh,
 * points them at the given back end, replaces what would navigate, report or notify, signs the
 * user in and starts the services. The result gives tests those very instances, so two browsers in
 * one test can differ in state.
 */
import { vi } from 'vitest'
import { WebSocket } from 'ws'
import { PASSWORD, type startTestServer } from '../../backend/testClient'

type Backend = Awaited<ReturnType<typeof startTestServer>>

/** A browser of its own with a signed-in user: each call loads the app's services anew. */
export async function openBrowser(backend: Backend, name: string, stored: Record<string, unknown> = {}) {
  // Without this the imports below would give the instances of the previous call. For the same
  // reason these modules are not imported at the top of the file.
  vi.resetModules()
  Object.assign(globalThis, { WebSocket })
  const { BaseUrl, Config, ENV } = await import('@/shell/config')
  const { http } = await import('@/shell/http/http')
  const { router } = await import('@/shell/router')
  const { appEvents, rootEvents } = await import('@/shell/events')
  const { zvRemoteLogger } = await import('@/shell/remoteLogger')
  const { zvStorage } = await import('@/shell/storage/zvStorage')
  const { UserService } = await import('@/shell/session/UserService')
  const { ZvLanguageService } = await import('@/shell/languages/ZvLanguageService')
  const { ZvUpdateService } = await import('@/shell/update/ZvUpdateService')
  const { TenantConfigurationService } = await import('@/tenant/TenantConfigurationService')
  const { NotificationFactory } = await import('@/ui/modal/NotificationFactory')
  const { GroupCacheService } = await import('@/group/data/GroupCacheService')
  const { MessagesCacheService } = await import('@/chat/data/MessagesCacheService')
  const { MessagesWebsocketService } = await import('@/chat/data/MessagesWebsocketService')

  http.defaults.adapter = 'http'
  ENV.baseurl = backend.origin
  for (const service of ['badge', 'document', 'group', 'image', 'message', 'user'] as const)
    BaseUrl[service] = `${backend.origin}/service/${service}/v1/`
  BaseUrl.messageWebsocket = `${backend.origin.replace('http', 'ws')}/`
  Config.OS.platformName = 'WEB'
  vi.spyOn(router, 'push').mockResolvedValue(undefined)
  const modules = { groupEnabled: true, rapidGroupEnabled: true }
  vi.spyOn(TenantConfigurationService, 'getTenantProperties').mockReturnValue(modules)
  const logged = vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
  const told = vi.spyOn(NotificationFactory, 'error').mockResolvedValue()
  await ZvLanguageService.start()

  // Stored values go in before the token is asked for and before the services start, so that they
  // begin as after a reload.
  Object.assign(zvStorage.p, stored)
  const credentials = { username: `${name}@demo.example`, password: PASSWORD, rememberMe: true }
  // With a token the session is resumed without a login request; without one the user logs in with
  // the test password.
  if (UserService.getToken()) UserService.start()
  else await http.post(`${backend.origin}/service/authentication/v1/login`, credentials)
  ZvUpdateService.start()
  GroupCacheService.start()
  MessagesCacheService.start()
  rootEvents.send('zv-startup-completed')
  // Throwing makes waitFor try again. A user without any group therefore lets this call fail when
  // the time is up.
  await vi.waitFor(() => {
    if (!GroupCacheService.getGroupWrappers().length) throw new Error('No groups yet')
  })

  // A group that has no cache entry yet gives an empty list.
  const list = (groupId: string) =>
    MessagesCacheService.getCachedMessagesMap()[groupId]?.cachedSubmittedOrReceivedMessages ?? []
  return {
    messages: MessagesCacheService,
    socket: MessagesWebsocketService,
    groups: GroupCacheService,
    events: appEvents,
    storage: zvStorage,
    user: UserService,
    logged,
    told,
    list,
    texts: (groupId: string) => list(groupId).map(({ content }) => content),
    /** Opens a chat; resolves when it is live. */
    async open(groupId: string) {
      // Listens before the group is set, as the event may come while that call still runs. The
      // listener removes itself after the first event, so opening another chat starts with a new
      // one.
      const announced = new Promise<void>((resolve) => {
        const stop = appEvents.on('groups:change-group', () => {
          stop()
          resolve()
        })
      })
      await GroupCacheService.setActiveGroup(groupId)
      await announced
      // The event alone is not enough: the messages must be loaded and the socket connected as
      // well.
      await vi.waitFor(() => {
        const isLoaded = MessagesCacheService.getMessagesLoadingStatus() === 'messages_loaded'
        if (!isLoaded || !MessagesWebsocketService.isConnected()) throw new Error('Not open yet')
      })
    },
    /** What a reload finds. */
    stored: () => JSON.parse(JSON.stringify(zvStorage.p)) as Record<string, unknown>,
    close: () => MessagesCacheService.closeGroupConnection(),
  }
}
export type Browser = Awaited<ReturnType<typeof openBrowser>>
