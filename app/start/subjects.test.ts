/*
 * Checks when startSubjects loads and starts the services of the subjects, and that screens and
 * routes fit together. Most tests pass a small list of their own with mocked loaders and hold code
 * back with later(), so that the order of events is in their hands. Router, storage and
 * BASE_CONFIG are shared by the tests, which is why the routes have different names and the last
 * test puts the configuration back.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { RouteRecordRaw } from 'vue-router'
import { BASE_CONFIG } from '@/shell/config'
import { rootEvents } from '@/shell/events'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { storedState } from '@/shell/storage/storedState'
import { zvStorage } from '@/shell/storage/zvStorage'
import { installed } from '@/shell/Subject'
import { userServices } from '@/shell/subjects'
import { states } from '@/routes/states'
import { isOffScreen } from '@/tenant/inUse'
import { later } from '@/testing/later'
import { startSubjects, subjects } from './subjects'

// A non-empty list of services starts only after loadLate has resolved. The void matters: a mock
// is a function, and Vitest would call a function returned from beforeEach as a cleanup.
beforeEach(() => void vi.spyOn(zvStorage, 'loadLate').mockResolvedValue())

test('what only users need starts with the first sign-in, at a later one if it could not be loaded', async () => {
  const logged = vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
  const start = vi.fn<() => void>()
  const load = vi
    .fn<() => Promise<{ start: () => void }[]>>(async () => [{ start }])
    .mockRejectedValueOnce(new Error('offline'))
  ZvUpdateService.start()
  startSubjects([{ servicesWhenSignedIn: load }])
  expect(load).not.toHaveBeenCalled()

  rootEvents.send('user:signin')
  // The failure is caught and logged inside load, which also removes the entry from its map.
  // Without that removal the next sign-in would get the settled promise and load nothing.
  await vi.waitFor(() => expect(logged).toHaveBeenCalledOnce())
  expect(start).not.toHaveBeenCalled()
  rootEvents.send('user:signin')
  // Directly after the event this is the promise that the sign-in listener has put there; it
  // resolves with the services once startNow has begun.
  await userServices.started
  expect(start).toHaveBeenCalledOnce()
  rootEvents.send('user:signin')
  // One failed and one successful call. A start that succeeded stays in the map, so a further
  // sign-in reuses it.
  expect(load).toHaveBeenCalledTimes(2)
})

test('a service that cannot take over what is stored starts without it, and keeps that of others', () => {
  vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
  Object.assign(zvStorage.p, { linkMetaData: [null], calendarMetaData: {} })
  const { restore } = storedState({ keys: { links: 'linkMetaData' }, owner: () => 'u1' })
  const before = storedState({ keys: { calendars: 'calendarMetaData' }, owner: () => 'u1' })
  // Throws before it has taken anything from storage, so forgetting what it took must not touch
  // the calendars restored by the service before it.
  const failsOnce = vi.fn<() => void>().mockImplementationOnce(() => {
    throw new TypeError('It has restored nothing')
  })
  // The first run finds linkMetaData still stored and throws. startService then drops what this
  // service took and calls it again, which makes two calls.
  const start = vi.fn<() => void>(() => {
    restore()
    if (zvStorage.p.linkMetaData) throw new TypeError('null has no id')
  })
  startSubjects([{ services: [{ start: () => void before.restore() }, { start: failsOnce }, { start }] }])
  expect(start).toHaveBeenCalledTimes(2)
  expect(zvStorage.p).toEqual({ calendarMetaData: {} })
})

test('a screen whose code is quicker than the services that it relies on waits for them', async () => {
  vi.spyOn(UserService, 'signedIn').mockReturnValue(true)
  const start = vi.fn<() => void>()
  const code = later<{ start: () => void }[]>()
  startSubjects([{ screens: { quick: async () => ({}) }, servicesWhenSignedIn: () => code.promise }])
  router.addRoute({ name: 'quick', path: '/quick', component: {} })
  // The expectation sits in then() so that it is checked the moment the navigation ends, not after
  // the services have had more time.
  const shown = router.push('/quick').then(() => expect(start).toHaveBeenCalledOnce())
  // One timer turn in which the navigation would finish if the guard didn't wait for the services.
  await new Promise((resolve) => setTimeout(resolve))
  code.resolve([{ start }])
  await shown
})

test('what others rely on starts before them, also when it takes longer', async () => {
  vi.spyOn(UserService, 'signedIn').mockReturnValue(true)
  const order: string[] = []
  const service = (name: string) => [{ start: () => void order.push(name) }]
  const code = later<{ start: () => void }[]>()
  // The subject with startsFirst stands second and loads more slowly, so neither the list nor the
  // speed of loading can produce the expected order.
  startSubjects([
    { servicesWhenSignedIn: async () => service('relies') },
    { servicesWhenSignedIn: () => code.promise, startsFirst: true },
  ])
  router.addRoute({ name: 'any', path: '/any', component: {} })
  // The first navigation ends the wait in theirTurn and so sets off startAll. No subject has a
  // screen named 'any', so the navigation itself waits for no services.
  await router.push('/any')
  await new Promise((resolve) => setTimeout(resolve))
  code.resolve(service('first'))
  await vi.waitFor(() => expect(order).toEqual(['first', 'relies']))
})

test('the dashboard is there before the services that it does not need are asked for', async () => {
  vi.spyOn(UserService, 'signedIn').mockReturnValue(true)
  const load = vi.fn<() => Promise<never[]>>(async () => [])
  startSubjects([{ servicesWhenSignedIn: load }])
  const screen = later<object>()
  router.addRoute({ name: 'home.main.dashboard', path: '/dashboard', component: () => screen.promise as never })
  const shown = router.push('/dashboard')
  await new Promise((resolve) => setTimeout(resolve))
  expect(load).not.toHaveBeenCalled()
  screen.resolve({})
  await shown
  // FIRST_FRAME, 50 ms, can still have to pass before the services are asked for, hence the
  // polling.
  await vi.waitFor(() => expect(load).toHaveBeenCalledOnce())
})

test('every screen has an address that leads to it', () => {
  const names = subjects.flatMap(({ screens = {} }) => Object.keys(screens))
  const reached = new Set<string>()
  // Gives each screen name a loader that only notes the name, so calling a route's component shows
  // which screen it leads to.
  installed.push({ screens: Object.fromEntries(names.map((name) => [name, async () => reached.add(name)])) })
  const show = ({ component, children = [] }: RouteRecordRaw) => {
    if (typeof component === 'function') (component as () => unknown)()
    children.forEach(show)
  }
  states().forEach(show)
  // Compares the names left over instead of a count, so a failure tells which screens have no
  // route.
  expect(names.filter((name) => !reached.has(name))).toEqual([])
})

test.each([
  [
    'news',
    { ...BASE_CONFIG.features, contentModule: false },
    BASE_CONFIG.switches,
    ['/public/all-articles', '/app-admin/channels', '/content/c1', '/my-articles', '/content-clean/c1'],
  ],
  [
    'a public area',
    BASE_CONFIG.features,
    { ...BASE_CONFIG.switches, enablePublicArea: false },
    ['/public/start', '/public/all-articles', '/public/calendar/k1', '/public/quiz'],
  ],
  [
    'a quiz',
    BASE_CONFIG.features,
    { ...BASE_CONFIG.switches, quiz: undefined },
    ['/quiz', '/quiz_question', '/public/quiz', '/public/quiz_result/won'],
  ],
])('a build without %s has none of its screens', (_, features, switches, closed) => {
  for (const record of states()) router.addRoute(record)
  // A shallow copy is enough, because features and switches are replaced as whole objects below
  // and not changed inside.
  const before = { ...BASE_CONFIG }
  const isClosed = (path: string) => isOffScreen(router.resolve(path))
  // With the unchanged configuration all these paths are open, so what closes them later is the
  // row's setting.
  expect(closed.filter(isClosed)).toEqual([])
  Object.assign(BASE_CONFIG, { features, switches })
  // The three added paths have to stay open in each of these builds; if one closed, the result
  // would no longer equal the row's list.
  const found = [...closed, '/dashboard', '/calendar/k1', '/switch'].filter(isClosed)
  // Comes before the expectation, so that a failure doesn't leave the changed configuration to the
  // next row.
  Object.assign(BASE_CONFIG, before)
  expect(found).toEqual(closed)
})
