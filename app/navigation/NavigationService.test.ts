/*
 * Runs the navigation service against a mocked router and mocked groups, channels, links and
 * forms. A move shows in three places: `place` tells where it led, `active` what the caches hold
 * to be on screen, and the storage which entries the history has. The history is shared by all
 * tests, so it starts over before each one, with the dashboard as its first entry. Timers are
 * faked, so what a move delays runs only when a test advances the time.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { NavigationFailure } from 'vue-router'
import { Config } from '@/shell/config'
import { appEvents, type AppEvents, type PushMessage } from '@/shell/events'
import { subjects } from '@/shell/subjects'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { zvStorage } from '@/shell/storage/zvStorage'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { ModalPresenterService } from '@/ui/modal/ModalPresenterService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { NavigationService } from './NavigationService'
import * as navigationHistory from './navigationHistory'
import type { NavigationHistoryEntry } from './places'
import { noteTypedPlaces } from './typedPlaces'
import { openTappedPush } from './tappedPush'
import { later } from '@/testing/later'

/** Where the last move has led: a state with its values, or a move of the groups. */
let place: string
/** What the caches hold to be on screen. */
let active: Record<string, string | undefined>
/**
 * The states that the history has announced, oldest first; `told.at(-1)` is what the buttons for
 * back and forward would show now.
 */
let told: AppEvents['navigation:history-changed'][]

/**
 * Read from the storage at each call, since a test may put another array there.
 */
const entries = () => zvStorage.p.navigationHistory as NavigationHistoryEntry[]
const visited = () => entries().map(({ type, id }) => `${type} ${id}`)
const values = (record: object) => Object.values(record).filter(Boolean)

// Without this a move to a channel would end with the message for those who aren't signed in.
vi.spyOn(UserService, 'signedIn').mockReturnValue(true)
vi.spyOn(NotificationFactory, 'unexpectedError').mockReturnValue(undefined)
// Both ways of the router end in the mock below, so a test sees the place but not whether it was
// pushed or replaced.
vi.spyOn(router, 'push').mockImplementation((to) => router.replace(to))
// Joins the short name with the values of params and query, leaving out empty ones:
// `home.main.calendar` with `k1` and `e1` becomes `calendar k1 e1`. States of the admin console
// keep their full name, as only `home.main.` is cut.
vi.spyOn(router, 'replace').mockImplementation(async (to) => {
  const { name, params = {}, query = {} } = to as { name: string; params?: object; query?: object }
  place = [name.replace('home.main.', ''), ...values(params), ...values(query)].join(' ')
})
// Subscribed once for all tests. It looks up `told` at each event, so `beforeEach` can swap the
// array.
appEvents.on('navigation:history-changed', (state) => told.push(state))

/**
 * Sets the active group itself, as the service leaves this to the group's own move. A missing
 * target, such as no event, drops out of `place`.
 */
const groupMove =
  (name: string) =>
  async (...target: (string | undefined)[]) => {
    active.group = target[0]
    place = [name, ...target.filter(Boolean)].join(' ')
  }
const setActive = (kind: string) => (id?: string) => void (active[kind] = id)
subjects.group = {
  ...(Object.fromEntries(
    ['toDefaultTab', 'toMessages', 'toEvent', 'toEventWithReload', 'toDocuments', 'toMembers'].map((name) => [
      name,
      groupMove(name),
    ]),
  ) as unknown as NonNullable<typeof subjects.group>),
  setActive: setActive('group'),
  isUnread: (id) => id === 'g1',
  // Sets neither `place` nor the active group, which is why its row in the table expects an empty
  // place and `group old`.
  toEventWithoutGroupId: async (id) => (id === 'gone' ? Promise.reject(new Error(id)) : 'g1'),
  toRapidGroup: async (userId) => ({ group: { id: `chat with ${userId}` } }),
}
subjects.channel = {
  setActive: setActive('channel'),
  isUnread: () => undefined,
  showArticle: (...article: unknown[]) => void (place = ['article', ...article].join(' ')),
} as unknown as typeof subjects.channel
subjects.link = { setActive: setActive('external') }
subjects.form = {
  isUnread: () => undefined,
  // `gone` fails as a form that the server doesn't find, and `unlisted` loads but isn't shown in
  // the lists.
  loadForm: async (id: string) =>
    id === 'gone' ? Promise.reject({ status: 404 }) : { formTemplateId: id, isListed: id !== 'unlisted' },
  showAnswerInput: () => undefined,
} as unknown as typeof subjects.form

beforeEach(() => {
  vi.useFakeTimers()
  Config.startupCompleted = true
  // Each cache begins with something on screen, so that a test can tell a cache that was cleared
  // from one that was left alone.
  active = { group: 'old', channel: 'old', external: 'old' }
  told = []
  navigationHistory.startOver()
})
afterEach(() => void vi.useRealTimers())

const service = NavigationService
// Each row has the move, the place it leads to, the entry it adds after the dashboard, and the one
// thing still on screen. An empty place means that the router wasn't asked, as for screens that
// report themselves. Without an entry the history holds only the dashboard; without the last value
// all caches must be empty.
it.each<[move: () => unknown, leadsTo: string, entry?: string, onScreen?: string]>([
  [() => service.navigateToUserdirectory(), 'userdirectory', 'userdirectory userdirectory_dummy_id'],
  [() => service.navigateToMyArticles(), 'my-articles', 'myArticles all_content_dummy_id'],
  [() => service.navigateToMyDocuments(), 'my-documents', 'myDocuments my_documents_dummy_id'],
  [() => service.navigateToMyEvents(), 'my-events', 'myEvents my_events_dummy_id'],
  [() => service.navigateToFormTemplate('f1'), 'instance-list f1', 'formTemplate f1'],
  [() => service.navigateToCalendar('k1', 'e1'), 'calendar k1 e1', 'calendar k1'],
  [() => service.navigateToMap('m1'), 'map m1', 'map m1'],
  [() => service.navigateToDocumentDispatchDefinition('d1'), 'dispatch-definition d1', 'documentDispatchDefinition d1'],
  [() => service.navigateToGroup('g1'), 'toDefaultTab g1', 'group g1', 'group g1'],
  [() => service.navigateToGroupEventTab('g1', 'e1'), 'toEvent g1 e1', 'group g1', 'group g1'],
  [() => service.navigateToChannel('c1'), 'content c1', 'channel c1', 'channel c1'],
  [() => service.navigateToExternalContent('l1'), 'externalcontent l1', 'external l1', 'external l1'],
  [() => service.navigateToExternalContentInternal(), '', undefined],
  [() => service.navigateToChannelInternal('c1'), '', 'channel c1', 'channel c1'],
  [() => service.navigateToGroupEventTabWithoutGroupId('e1'), '', 'group g1', 'group old'],
  [() => service.navigateToGroupEventTabWithoutGroupId('gone'), 'dashboard', undefined],
  [() => service.navigateToAppAdminRealm(), 'app-admin.main.dashboard', 'app-admin-realm app-admin.main.dashboard'],
])('%s', async (move, leadsTo, entry, onScreen) => {
  place = ''
  move()
  // Advancing by nothing still lets pending promises settle, which the moves that load or wait
  // first need.
  await vi.advanceTimersByTimeAsync(0)
  expect(place).toBe(leadsTo)
  expect(visited()).toEqual(['dashboard dashboard_dummy_id', ...(entry ? [entry] : [])])
  // A cleared cache gives an empty list, which `flatMap` drops, so only what is still on screen
  // remains.
  expect(Object.entries(active).flatMap(([kind, id]) => (id ? `${kind} ${id}` : []))).toEqual(
    onScreen ? [onScreen] : [],
  )
})

it('keeps a group open until its screen is left', async () => {
  const [first, second] = [later<NavigationFailure | void>(), later<NavigationFailure | void>()]
  // The two moves get promises that the test settles by hand, and the mock that writes `place` is
  // passed over for both.
  vi.mocked(router.replace).mockReturnValueOnce(first.promise).mockReturnValueOnce(second.promise)
  service.navigateToMyDocuments()
  await vi.advanceTimersByTimeAsync(0)
  expect(active.group).toBe('old')
  // The router resolves with a failure instead of rejecting, so a cancelled move must be told by
  // its value. The old group is then still on screen.
  first.resolve(new Error('cancelled') as NavigationFailure)
  await vi.advanceTimersByTimeAsync(0)
  expect(active.group).toBe('old')

  service.navigateToMyDocuments()
  // Resolving with nothing means that the move has arrived, and only now may the group be let go.
  second.resolve()
  await vi.advanceTimersByTimeAsync(0)
  expect(active.group).toBeUndefined()
})

// With `comeBack` the same group makes two entries. Going back from the second one runs `second`
// and stays at `g1`; going back from the first runs `first` and reaches the dashboard.
it('opens again what has led to a place over the one before, or over the same', () => {
  const opened: string[] = []
  service.navigateToGroupMessagesTab('g1', () => opened.push('first'))
  service.navigateToGroupMessagesTab('g1', () => opened.push('second'))
  service.goBackInHistory()
  expect([place, opened]).toEqual(['toDefaultTab g1', ['second']])
  service.goBackInHistory()
  expect([place, opened]).toEqual(['dashboard', ['second', 'first']])

  // Two steps forward put both entries of `g1` behind the user again. After the restart one step
  // back is enough to reach the dashboard.
  service.goForwardInHistory()
  service.goForwardInHistory()
  navigationHistory.start() // what leads back goes with the last run, and nobody goes back from a place to the same
  service.goBackInHistory()
  expect(place).toBe('dashboard')
})

it('walks back and forward, and forgets what is ahead after a turn', () => {
  expect(service.goBackInHistory()).toBe(false)
  service.navigateToGroup('g1')
  service.navigateToMap('m1')
  service.navigateToGroup('g1')
  service.navigateToGroup('g1')
  // The dashboard, `g1`, `m1` and `g1` make four: the last move goes to the place already shown
  // and adds nothing.
  expect(visited()).toHaveLength(4)

  expect(service.goBackInHistory()).toBe(true)
  expect(place).toBe('map m1')
  service.goBackInHistory()
  expect(place).toBe('toDefaultTab g1')
  expect(told.at(-1)).toMatchObject({ backAvailable: true, forwardAvailable: true, isUnread: true })
  // The report must not count as a new move, or it would cut off `m1`, which the next step forward
  // needs.
  service.pushGroupToHistory('g1') // the screen that has opened
  service.goForwardInHistory()
  expect(place).toBe('map m1')

  service.goBackInHistory()
  service.navigateToGroup('g1')
  // Back at the first `g1`, going to `g1` adds no entry but still counts as a turn: the map and
  // the second `g1` ahead are gone.
  expect(visited()).toEqual(['dashboard dashboard_dummy_id', 'group g1'])
  expect(told.at(-1)).toMatchObject({ backAvailable: true, forwardAvailable: false })
})

it('a place that was not left after all is where the next step begins', () => {
  service.navigateToMap('m1')
  service.navigateToMap('m2')
  // Kept to be handed back later: `stayAt` sets the position to this very entry, wherever the
  // history stands by then.
  const entry = navigationHistory.current()!
  service.goBackInHistory()
  // The step to `m1` is taken back, so the next one starts at `m2` and reaches `m1` once more, not
  // the dashboard.
  navigationHistory.stayAt(entry)
  service.goBackInHistory()
  expect(place).toBe('map m1')
  service.goForwardInHistory()
  service.navigateToMap('m3')
  // `m3` now lies ahead of the position, so going back leads from `m2` to `m1`.
  navigationHistory.stayAt(entry)
  service.goBackInHistory()
  expect(place).toBe('map m1')
  service.goBackInHistory()
  navigationHistory.lead('back') // by the browser's way forward, past the other places
  service.pushGroupToHistory('g1')
  // True means that a place lies behind the group, unlike at the first entry, where a step back
  // gives false.
  expect(service.goBackInHistory()).toBe(true)
})

it('leads back from a batch of documents to its kind', () => {
  service.navigateToDocumentDispatchDefinition('d1')
  const batch = { name: 'home.main.deliver-dispatch-mapping', params: { dispatchDefinitionId: 'd1' }, query: {} }
  // The mocked router never changes its route, so the batch has to be put there by hand.
  const route = vi.spyOn(router.currentRoute, 'value', 'get').mockReturnValue(batch as never)
  service.goBackInHistory()
  expect(place).toBe('dispatch-definition d1')
  // The first step back only left the batch and kept the position at `d1`. With the route restored
  // the next one is an ordinary step.
  route.mockRestore()
  service.goBackInHistory()
  expect(place).toBe('dashboard')
})

it('keeps 30 places over a restart, not on Android', () => {
  for (let id = 1; id <= 31; id++) service.navigateToGroup(`g${id}`)
  // The dashboard and 31 groups would be 32 entries. The limit of 30 drops the oldest two, the
  // dashboard and `g1`.
  expect([visited().length, visited()[0], visited().at(-1)]).toEqual([30, 'group g2', 'group g31'])
  // Going through JSON leaves only what a storage can keep, with new objects and no functions, as
  // after a restart.
  zvStorage.p.navigationHistory = JSON.parse(JSON.stringify(entries()))
  navigationHistory.start()
  service.goBackInHistory()
  expect(place).toBe('toDefaultTab g30')

  // Set only around `start`, so that the tests below run as on other platforms.
  Config.OS.isAndroid = true
  navigationHistory.start()
  Config.OS.isAndroid = false
  expect(visited()).toEqual(['dashboard dashboard_dummy_id'])
})

it('tells when the history crosses the border of the admin console', () => {
  const crossed: boolean[] = []
  const stop = appEvents.on('app-admin-console-opened-or-closed', ({ opened }) => crossed.push(opened))
  service.navigateInAppAdminRealm('app-admin.main.form-templates', { type: 'FORM' })
  service.navigateInAppAdminRealm('app-admin.main.form-templates', { type: 'SURVEY' })
  // From `SURVEY` back to `FORM` stays inside the console and tells nothing. The step to the
  // dashboard tells false, and the one forward to `FORM` tells true.
  const steps = [service.goBackInHistory, service.goBackInHistory, service.goForwardInHistory]
  for (const step of steps) {
    step()
    // Lets what a step has delayed run before the next step begins.
    vi.advanceTimersByTime(100)
  }
  stop()
  expect(crossed).toEqual([false, true])
  expect(place).toBe('app-admin.main.form-templates FORM')
})

it('drops what has gone and the places of the last user', () => {
  // Only `start` listens for cleared groups and for requests to go home, so the events below need
  // it.
  service.start()
  ModalPresenterService.start()
  for (const id of ['g1', 'g2', 'g1', 'g2', 'g3']) service.navigateToGroup(id)
  service.goBackInHistory()
  appEvents.send('group:clearcache', { groupId: 'g1' })
  // The user stands at the second `g2` of `g1 g2 g1 g2 g3`. Without `g1` the two `g2` would be
  // neighbours, so they become one, with the dashboard behind and `g3` ahead.
  expect(visited()).toEqual(['dashboard dashboard_dummy_id', 'group g2', 'group g3'])
  expect(told.at(-1)).toEqual({ backAvailable: true, forwardAvailable: true })
  service.goBackInHistory()
  expect(place).toBe('dashboard')
  service.navigateToCalendar('c1')
  service.leaveLostPlace('c1')
  // The lost calendar was dropped before the move home, so no step back can lead to it again.
  expect(told.at(-1)).toMatchObject({ backAvailable: false })
  void ModalPresenterService.showFromBottom(async () => ({ default: {} }), {})
  // Closes the open dialog as well, since it may be about what has gone.
  appEvents.send('navigate-request:home', { lostId: 'd1' })
  expect([ModalPresenterService.isModalDialogOpen(), place]).toEqual([false, 'dashboard'])
  navigationHistory.clear()
  expect(entries()).toEqual([])
  expect(service.goBackInHistory()).toBe(false)
  expect(told.at(-1)).toEqual({ backAvailable: false, forwardAvailable: false })
})

// Notifications about something deleted or removed lead to the group's default tab, as there is
// nothing left to show. `here` means that no move was made: the form wasn't found, or the message
// names no target.
it.each<[Partial<PushMessage>, string]>([
  [{ groupId: 'g', eventId: 'e', type: 'EVENT_NEW' }, 'toEvent g e'],
  [{ groupId: 'g', eventId: 'e', type: 'EVENT_DELETED' }, 'toDefaultTab g'],
  [{ groupId: 'g', memberId: 'm' }, 'toMembers g'],
  [{ groupId: 'g', memberId: 'm', type: 'GROUP_MEMBER_REMOVED' }, 'toDefaultTab g'],
  [{ groupId: 'g', galleryId: 'd', type: 'MESSAGE_DOCUMENT' }, 'toDocuments g'],
  [{ channelId: 'c', articleId: 'a', type: 'CHANNEL_ARTICLE_COMMENT' }, 'article c a true'],
  [{ formId: 'f' }, 'instance-list f'],
  [{ formId: 'unlisted' }, 'dashboard'],
  [{ formId: 'gone' }, 'here'],
  [{ formTemplateId: 't' }, 'instance-list t'],
  [{ dispatchMappingId: 'd' }, 'my-documents'],
  [{}, 'here'],
])('a tapped notification about %j leads to %s', async (push, leadsTo) => {
  place = 'here'
  // Set beforehand, so that the last check proves the mark is cleared in each row, even where
  // nothing opens.
  ZvUpdateService.setSwitchingVerySoonToAnotherEntity('x')
  await openTappedPush(push)
  expect(place).toBe(leadsTo)
  expect(ZvUpdateService.getSwitchingVerySoonToAnotherEntity()).toBeUndefined()
})

it.each([
  ['home.main.my-documents', 'myDocuments my_documents_dummy_id'],
  ['home.main.deliver-dispatch-mapping', 'documentDispatchDefinition d1'],
  ['app-admin.main.channels', 'app-admin-realm app-admin.main.channels'],
])('%s, opened by its address, ends what the last run had on screen', (name, entry) => {
  const arrived = vi.spyOn(router, 'afterEach')
  noteTypedPlaces()
  // Takes the hook that was just registered, to call it by hand as the router would after an
  // arrival without failure.
  const [tell] = arrived.mock.lastCall!
  void tell({ name, params: { dispatchDefinitionId: 'd1' } } as never, {} as never, undefined)
  // `toEqual` ignores undefined values, so caches that were set to nothing count as empty.
  expect(active).toEqual({})
  expect(visited().at(-1)).toBe(entry)
})
