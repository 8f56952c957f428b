/*
 * Tests the hub end to end: fake timers move the clock, DOM events and the two event buses act as
 * the device, and callbacks leave their names in a list whose order is then compared. Session,
 * storage, unsent words and line state are mocked, while lifecycle, intervals and server news run
 * for real. Before each test the modules are loaded afresh and a hub for the device target is
 * started; tests about the browser or a special start call startHub again. What a test imports
 * itself has to be imported after that start, or it gets another instance than the hub uses.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { later } from '@/testing/later'

/**
 * Mock factories are moved above the imports, so what they refer to has to be hoisted as well. The
 * mock reads this object at each call, which lets a test sign the user out halfway through.
 */
const user = vi.hoisted(() => ({ signedIn: true, signOutCompleted: () => {} }))
vi.mock('../session/UserService', () => ({
  UserService: { signedIn: () => user.signedIn, userSignOutCompleted: () => user.signOutCompleted() },
}))
const forgetCaches = vi.hoisted(() => vi.fn<() => void>())
vi.mock('../storage/zvStorage', () => ({ zvStorage: { forgetCaches } }))
const unsent = vi.hoisted<string[]>(() => [])
vi.mock('../session/writtenWords', () => ({ writtenWords: { losses: () => unsent } }))
vi.mock('./lineState', () => ({ lineState: { note: () => {} } }))

let hub: (typeof import('./ZvUpdateService'))['ZvUpdateService']
let events: typeof import('../events')
let logged: string[]
let calls: unknown[]

/** Writes into the list of its own test: the hubs of earlier tests still hear the page's events. */
function record(name: string) {
  // Without data the bare name is stored, with data a pair, so an expected list also shows what a
  // callback was given.
  const own = calls
  return (data?: unknown) => void own.push(data === undefined ? name : [name, data])
}
/**
 * The async variant also lets promise callbacks run between timers. That is why passes(0) is
 * enough to settle pending promises without moving the clock.
 */
const passes = (ms: number) => vi.advanceTimersByTimeAsync(ms)
const onDocument = (name: string) => document.dispatchEvent(new Event(name))
const onWindow = (name: string) => window.dispatchEvent(new Event(name))

async function startHub(target: 'browser' | 'device') {
  // The registries, the intervals and the started flag live in module scope. Without the reset a
  // key registered by one test would be refused in the next. Config, logger and events are
  // imported after it to get the instances the new hub works with, and the build target is set
  // before the hub starts.
  vi.resetModules()
  const { Config } = await import('../config')
  Config.IsBuildTargetBrowser = target === 'browser'
  const { zvRemoteLogger } = await import('../remoteLogger')
  vi.spyOn(zvRemoteLogger, 'error').mockImplementation((message) => void logged.push(message))
  events = await import('../events')
  hub = (await import('./ZvUpdateService')).ZvUpdateService
  hub.start()
}

beforeEach(async () => {
  vi.useFakeTimers()
  user.signedIn = true
  logged = []
  calls = []
  await startHub('device')
})
afterEach(() => vi.useRealTimers())

describe('start-up', () => {
  it('calls in three steps, each key once', async () => {
    hub.onStartup('a', record('startup'))
    hub.onStartup('a', record('refused'))
    hub.afterStartup('a', record('after'))
    events.appEvents.on('update-service:after-startup', record('event'))
    // Start-up callbacks run within this call. Config.startupCompleted follows after 100 ms, the
    // event and the afterStartup callbacks after 200 ms, so 'after 2' can still be queued below.
    events.rootEvents.send('zv-startup-completed')
    hub.onStartup('a', record('late startup'))
    hub.afterStartup('b', record('after 2'))
    expect(calls).toEqual(['startup', 'late startup'])
    expect(logged).toEqual(["ZvUpdateService: 'a' already in startupCallbackMap"])

    await passes(150)
    // At 150 ms the completed flag is set but the queue has not run yet, so this callback is
    // called at once and comes before 'after', which was registered long before it.
    hub.afterStartup('a', record('late after'))
    await passes(50)
    expect(calls.slice(2)).toEqual(['late after', 'event', 'after', 'after 2'])
  })

  it('runs a used key again once start-up is over', async () => {
    hub.afterStartup('cache', record('clear'))
    events.rootEvents.send('zv-startup-completed')
    await passes(200)
    // After start-up the call bypasses the registry, so a key that is still in it is neither
    // refused nor logged.
    hub.afterStartup('cache', record('clear'))
    expect(calls).toEqual(['clear', 'clear'])
    expect(logged).toEqual([])
  })
})

describe('coming back', () => {
  beforeEach(() => hub.onResumeOrOnline('a', record('resume')))

  it('counts "resume" and "active" of one return once, whichever comes first', async () => {
    onDocument('pause')
    onDocument('resume')
    await passes(1999)
    // At 1999 ms this still belongs to the return that 'resume' reported. The next return comes
    // 3999 ms after the first and is reported by 'active', so there the 'resume' is the one left
    // out.
    onDocument('active')
    await passes(2000)
    onDocument('pause')
    expect(hub.isPaused()).toBe(true)
    onDocument('active')
    onDocument('resume')
    expect(hub.isPaused()).toBe(false)
    expect(calls).toEqual([
      ['resume', 'Resume'],
      ['resume', 'Active'],
    ])
  })

  it('is for a tab that has begun behind others the first look at it', async () => {
    const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
    await startHub('browser')
    hidden.mockRestore()
    // The new hub has empty registries, so the callback is registered again. The device hub from
    // beforeEach still listens and writes into the same list; the single entry shows that it
    // doesn't react to these browser events.
    hub.onResumeOrOnline('a', record('resume'))
    expect(hub.isPaused()).toBe(true)
    onDocument('visibilitychange')
    onWindow('focus')
    expect(hub.isPaused()).toBe(false)
    expect(calls).toEqual([['resume', 'Resume_Browser']])
  })

  it('waits for the network, and notices the first click while it seems paused', () => {
    onWindow('offline')
    onDocument('pause')
    // The app is in front again but offline, so the resume callbacks are held back until 'online'
    // gives the reason 'Online'.
    onDocument('resume')
    expect(calls).toEqual([])
    onWindow('online')
    onDocument('pause')
    onDocument('click')
    onDocument('pause')
    onDocument('click')
    expect(calls).toEqual([
      ['resume', 'Online'],
      ['resume', 'Click'],
    ])
  })
})

it('a server that was away for a moment is back with its next answer, but not again and again', async () => {
  const { lifecycle } = await import('./lifecycle')
  hub.onResumeOrOnline('a', record('resume'))
  const fails = () => [true, false, false, true, true].forEach(lifecycle.noteAnswer)
  fails()
  expect(calls).toEqual([['resume', 'Online']])
  fails()
  expect(calls).toHaveLength(1)
  // The return held back in the second round isn't lost: once time has passed, the next good
  // answer reports it.
  await passes(10_000)
  lifecycle.noteAnswer(true)
  expect(calls).toHaveLength(2)
})

it('waits for the network also when the app has started without one', async () => {
  const isOnline = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  await startHub('device')
  // From here navigator.onLine no longer says offline, yet the hub stays offline until the
  // 'online' event comes.
  isOnline.mockRestore()
  hub.onResumeOrOnline('a', record('resume'))
  onDocument('resume')
  expect([hub.isOnline(), calls]).toEqual([false, []])
  onWindow('online')
  expect(calls).toEqual([['resume', 'Online']])
})

it('follows the focus of the browser window', async () => {
  await startHub('browser')
  hub.onResumeOrOnline('a', record('resume'))
  hub.onBrowserPauseOrResume('a', record('paused'))
  for (const name of ['blur', 'blur', 'focus', 'focus']) onWindow(name)
  // In the browser target this device event adds nothing; the one resume entry comes from the
  // first focus, after the paused callback got false.
  onDocument('resume')
  expect(calls).toEqual([
    ['paused', true],
    ['paused', false],
    ['resume', 'Resume_Browser'],
  ])
})

it('ends a sign-out after all caches were told, also when one of them fails', async () => {
  const fail = () => {
    throw new Error('fault')
  }
  hub.onSignInAndSignOut('a', record('in'), fail)
  hub.onSignInAndSignOut('b', undefined, async () => fail())
  hub.onSignInAndSignOut('c', undefined, record('out'))
  // The key is taken only for sign-out, but the whole registration is refused, so 'refused'
  // doesn't run at sign-in either.
  hub.onSignInAndSignOut('c', record('refused'))
  user.signOutCompleted = record('completed')
  forgetCaches.mockImplementationOnce(record('forgotten')) // before the owners store their empty ones
  events.appEvents.send('user:signout')
  events.rootEvents.send('user:signin')
  await passes(49)
  expect(calls).toEqual(['forgotten', 'out', 'completed'])
  await passes(1)
  expect(calls).toEqual(['forgotten', 'out', 'completed', 'in'])
  // For an Error the log text ends with its stack; only the first line is the same on each
  // machine.
  expect(logged.map((text) => text.split('\n')[0])).toEqual([
    "ZvUpdateService: 'c' already in onSignOutCallbackMap",
    "ZvUpdateService: Error calling user signed out callback 'a', error: Error: fault",
    "ZvUpdateService: Error calling user signed out callback 'b', error: Error: fault",
  ])
})

it('calls low-priority callbacks of a group change last', () => {
  hub.onChangeGroup('low', record('low'), true)
  hub.onChangeGroup('k', record('first'))
  // With low priority a key is set without a check, so 'k' stands in both registries and both
  // callbacks run. The low ones keep the order of registration: 'low', then 'second'.
  hub.onChangeGroup('k', record('second'), true)
  hub.onChangeGroup('low', record('refused'))
  events.appEvents.send('groups:change-group')
  expect(calls).toEqual(['first', 'low', 'second'])
  user.signedIn = false
  events.appEvents.send('groups:change-group')
  expect(calls).toHaveLength(3)
})

it('tells a service that starts late which group was opened, unless its user has left', () => {
  events.appEvents.send('groups:change-group', 'a')
  events.appEvents.send('groups:change-group', 'b')
  hub.onChangeGroup('late', record('late'))
  // Only the last change is kept, so 'a' is not replayed. The sign-out below clears it.
  expect(calls).toEqual([['late', 'b']])
  events.appEvents.send('user:signout')
  hub.onChangeGroup('later', record('later'))
  expect(calls).toHaveLength(1)
})

it('tells a service that starts late that the language has changed', () => {
  hub.onChangedLanguage('early', record('early'))
  events.appEvents.send('language:changed', 'de')
  hub.onChangedLanguage('late', record('late'))
  expect(calls).toEqual([
    ['early', 'de'],
    ['late', 'de'],
  ])
})

it('lets the device sleep when the work for a push message is done', async () => {
  const work = later()
  hub.onPushNotification('a', () => work.promise)
  // A callback that returns no promise is logged but counts as done, so only 'a' holds back the
  // finished event.
  hub.onPushNotification('b', (() => undefined) as never)
  hub.onPushNotification('c', undefined, () => Promise.reject(new Error('fault')))
  events.appEvents.on('push-notification:tasks-finished', record('finished'))

  events.appEvents.send('push-notification:new', { notId: '1' })
  await passes(0)
  expect(calls).toEqual([])
  expect(logged).toEqual(['onPushNotification new callback is no promise, key: b'])
  work.resolve()
  await passes(0)
  events.appEvents.send('push-notification:clicked', { notId: '2' })
  await passes(0)
  user.signedIn = false
  // Signed out, no callback runs, but the finished event is still sent so that the device needn't
  // stay awake.
  events.appEvents.send('push-notification:new', { notId: '3' })
  expect(calls).toEqual(['1', '2', '3'].map((id) => ['finished', id]))
})

it('runs repeating work only for a signed-in user, at the first period that was given', async () => {
  hub.onInterval('a', record('tick'), 1000)
  // A second registration is ignored without a log entry. At 10 ms it would have run 200 times in
  // the first two seconds.
  hub.onInterval('a', record('refused'), 10)
  await passes(2000)
  user.signedIn = false
  await passes(1000)
  user.signedIn = true
  hub.removeInterval('a')
  await passes(5000)
  expect(calls).toEqual(['tick', 'tick'])
})

describe('what is asked for again and again', () => {
  beforeEach(() => {
    hub.onInterval('news', record('asked'), 60_000)
    hub.onInterval('clock', record('looked'), 60_000, true)
  })
  const counted = () => ['asked', 'looked'].map((name) => calls.filter((call) => call === name).length)

  it('rests behind other apps, and follows at the return', async () => {
    hub.onResumeOrOnline('a', record('resumed'))
    onDocument('pause')
    await passes(3_600_000)
    onWindow('online')
    expect(calls).toEqual([])
    unsent.push('messages')
    // With something unsent the resume callbacks run even behind other apps. The intervals still
    // can't ask there and stay behind until the real return.
    onWindow('online')
    unsent.pop()
    expect(calls).toEqual([['resumed', 'Online']])
    onDocument('resume')
    // Sixty turns were missed in the hour, but being behind is a flag and not a count, so each
    // interval catches up once.
    expect(counted()).toEqual([1, 1])
  })

  it('comes ever more rarely without a line, and at once when there is one', async () => {
    const { lifecycle } = await import('./lifecycle')
    hub.onInterval('line', () => lifecycle.noteAnswer(false), 1000)
    hub.onInterval('tries', record('tried'), 1000)
    const tried = () => calls.filter((call) => call === 'tried').length
    await passes(3_600_000)
    // At one turn a second, 3600 would have been due.
    expect(tried()).toBeLessThan(70)
    // 'line' is registered before 'tries' and could report a new failure during the catch-up,
    // before 'tries' has its turn.
    hub.removeInterval('line')
    const before = tried()
    lifecycle.noteAnswer(true)
    expect(tried()).toBe(before + 1)
  })

  it('waits while the server tells of news and has none', async () => {
    const { serverNews } = await import('./serverNews')
    await passes(60_000)
    serverNews.heard()
    await passes(60_000)
    expect(counted()).toEqual([2, 2]) // what came before it
    await passes(1_200_000)
    // Twenty periods pass: 'clock' runs in each because of `always`, 'news' in none because
    // nothing was heard since its last turn.
    expect(counted()).toEqual([2, 22])
    serverNews.heard()
    await passes(60_000)
    expect(counted()).toEqual([3, 23])
    serverNews.ended()
    await passes(120_000)
    expect(counted()).toEqual([5, 25])
  })

  it('brings what has changed just after a screen opened, long after the start of the app', async () => {
    const { serverNews } = await import('./serverNews')
    await passes(1_200_000)
    // Without a period it runs every 600_000 ms, and its asking counts from the fixed mark of
    // 120_000 ms instead of from now. News heard since then therefore brings the first turn.
    hub.onInterval('people', record('people'))
    serverNews.heard()
    await passes(600_000)
    expect(calls).toContain('people')
  })

  it('comes although the clock of the device is set back', async () => {
    const { lifecycle } = await import('./lifecycle')
    const { serverNews } = await import('./serverNews')
    // Moves Date three hours back while timers run on. The intervals note their beginnings with
    // performance.now(), which doesn't follow the date.
    const setBack = () => vi.setSystemTime(Date.now() - 3 * 3_600_000)
    serverNews.heard()
    await passes(60_000)
    setBack()
    serverNews.heard()
    await passes(60_000)
    expect(counted()).toEqual([2, 2])
    lifecycle.noteAnswer(false)
    setBack()
    await passes(60_000)
    expect(counted()).toEqual([2, 3])
    hub.onResumeOrOnline('a', record('resumed'))
    lifecycle.noteAnswer(true)
    expect(calls.at(-1)).toEqual(['resumed', 'Online'])
  })

  it('goes on after one piece of news until everything was asked for, and where an answer is missing', async () => {
    const { serverNews } = await import('./serverNews')
    // UNFINISHED is a symbol made anew at each module load and compared by identity, so it must
    // come from the instance this hub uses.
    const { createTurns, UNFINISHED } = await import('./intervals')
    const inTurn = createTurns<string>(String)
    let isHidden = true
    hub.onInterval(
      'chats',
      async () => {
        // The ten hidden turns must not use up the news. If they returned undefined, the first
        // would count as having asked for everything and 'abc' would never follow.
        if (isHidden) return UNFINISHED
        const { item, rest } = inTurn(['a', 'b', 'c'])
        calls.push(item)
        return rest
      },
      60_000,
    )
    const chats = () => calls.filter((call) => /^[abc]$/.test(String(call))).join('')
    serverNews.heard()
    await passes(600_000)
    expect(chats()).toBe('')
    isHidden = false
    await passes(600_000)
    expect(chats()).toBe('abc')
    serverNews.heard()
    await passes(60_000)
    serverNews.heard() // what was asked for already can have changed
    await passes(600_000)
    // The second round began before the second piece of news, and its later turns don't move that
    // beginning. So after its 'c' a third round follows, and then it rests.
    expect(chats()).toBe('abcabcabc')
    const before = counted()[0]!
    serverNews.missed()
    await passes(600_000)
    expect(counted()[0]).toBe(before + 1)
  })
})

it('gives delayed tasks to the pool only while they make sense', async () => {
  const load = (name: string) => async () => record(name)()
  hub.setActiveGroupId('A')
  // Not awaited here: the delays end only when the fake clock is moved below.
  const outcomes = Promise.all([
    hub.callWithDelayAndLowPrioGroupSpecific('k', 'A', 3000, load('group A')),
    hub.callWithDelayAndLowPrioGroupSpecific('k', 'B', 3000, load('group B')),
    hub.callWithDelayAndLowPrio('k', 0, () => Promise.reject('offline')),
    hub.callWithDelayAndLowPrio('k', 5000, load('signed out')),
  ])
  hub.callWithDelayGroupSpecific('k', 'A', 3000, load('plain A'))
  await passes(1000)
  // The group is compared when the delay ends, at 3000 ms. So the calls for 'A' are dropped, and
  // the one for 'B' runs although 'A' was active when it was made.
  hub.setActiveGroupId('B')
  await passes(3000)
  user.signedIn = false
  await passes(1000)
  expect(await outcomes).toEqual([
    'group changed, callback not called',
    'success',
    'success',
    'user is not signed in, callback not called',
  ])
  expect(calls).toEqual(['group B'])
})
