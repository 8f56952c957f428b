/*
 * Plays the ways through a sign-in: a session ends or a link is opened, somebody signs in and
 * arrives at home, and `begin` leads on to the kept address or not. `start` runs once for the
 * whole file, and the hooks it registers are taken from the spies and called by hand. The kept
 * address lies in the session storage, which is emptied before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { rootEvents } from '@/shell/events'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { subjects, userServices } from '@/shell/subjects'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import * as afterSignIn from './afterSignIn'

const signedIn = vi.spyOn(UserService, 'signedIn').mockReturnValue(false)
const userId = vi.spyOn(UserService, 'getUserId')
const push = vi.spyOn(router, 'push').mockResolvedValue(undefined)
const resolve = vi.spyOn(router, 'resolve').mockReturnValue({ query: {} } as ReturnType<typeof router.resolve>)
const afterStartup = vi.spyOn(ZvUpdateService, 'afterStartup').mockReturnValue(undefined)
const afterEach = vi.spyOn(router, 'afterEach')
// True for one call only, which `start` uses up: just then does it register the callback for the
// end of the startup.
signedIn.mockReturnValueOnce(true)
afterSignIn.start()

beforeEach(() => {
  sessionStorage.clear()
  push.mockClear()
  signedIn.mockReturnValue(false)
})

const endSession = () => {
  // Has to come before the event, which stores the address wanted last.
  afterSignIn.wants('/my-events')
  rootEvents.send('user:session-ended', { userId: 'tom', isExpected: false })
}
const openLink = () => afterSignIn.keep('/content/c1')
const register = () => afterSignIn.joins()

/**
 * Sets the route without a navigation, so no hook runs, and returns the new route.
 */
const arriveHome = () => (router.currentRoute.value = { ...router.currentRoute.value, name: 'home.main.dashboard' })

// Has to stay the first test: once `begin` has run, the module remembers it, and the hook would
// lead on at once.
test('a session that ends while the app starts: nobody goes on before the history of the next one has begun', () => {
  endSession()
  // Nobody is signed in at this moment, so the callback must not begin.
  afterStartup.mock.calls[0]![1]()
  signedIn.mockReturnValue(true)
  userId.mockReturnValue('tom')
  const route = arriveHome()
  afterEach.mock.calls[0]![0](route, route)
  expect(push).not.toHaveBeenCalled()
  afterSignIn.begin()
  expect(push).toHaveBeenCalledWith('/my-events')
})

// Opening a link takes the user off the kept place, so anybody may go there. A place from an ended
// session keeps its user, and `joins` leaves it alone.
test.each([
  ['the same user goes on', [endSession], 'tom', ['/my-events']],
  ['another user begins at home', [endSession], 'lea', []],
  ['a newcomer too', [endSession, register], 'lea', []],
  ['a link is for whoever signs in next', [endSession, openLink], 'lea', ['/content/c1']],
  ['a link is for newcomers, too', [endSession, openLink, register], 'lea', ['/content/c1']],
])('after a session has ended: %s', async (_, before, next, places) => {
  for (const step of before) step()
  signedIn.mockReturnValue(true)
  userId.mockReturnValue(next)
  arriveHome()
  afterSignIn.begin()
  // Newcomers are led on only after this.
  await userServices.started
  expect(push.mock.calls.flat()).toEqual(places)
})

test.each([
  ['isn’t theirs', 404, true],
  ['doesn’t load', 500, false],
])('newcomers with a link to a group that %s', async (_, status, isTold) => {
  const tell = vi.spyOn(NotificationFactory, 'info').mockReset()
  subjects.group = { load: () => Promise.reject({ status }) } as unknown as typeof subjects.group
  resolve.mockReturnValueOnce({ query: { groupId: 'g1' } } as unknown as ReturnType<typeof router.resolve>)
  openLink()
  register()
  signedIn.mockReturnValue(true)
  arriveHome()
  afterSignIn.begin()
  // Either the message or the move must come, never both. With 404 the group is somebody else's;
  // with 500 it opens, and its own screen shows the failure.
  await vi.waitFor(() => expect(tell.mock.calls.length + push.mock.calls.length).toBe(1))
  expect(tell.mock.calls.length === 1).toBe(isTold)
})
