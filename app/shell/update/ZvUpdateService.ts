import { Config } from '../config'
import { appEvents, rootEvents, type AppEvents, type PushMessage } from '../events'
import { zvRemoteLogger } from '../remoteLogger'
import { UserService } from '../session/UserService'
import { ZvNonvolatileStorage } from '../storage/ZvNonvolatileStorage'
import { writtenWords } from '../session/writtenWords'
import { zvStorage } from '../storage/zvStorage'
import { callSafely, createCallbackRegistry, isPromise } from './callbackRegistry'
import * as delayedCalls from './delayedCalls'
import { lifecycle, type ResumeReason } from './lifecycle'
import * as repeating from './intervals'
import { ZvTaskPoolService } from './ZvTaskPoolService'

const STARTUP_COMPLETE_DELAY = 100
const AFTER_STARTUP_DELAY = 200
const SIGN_IN_DELAY = 50

const startup = createCallbackRegistry('startupCallbackMap')
const afterStartup = createCallbackRegistry('afterStartupCallbackMap')
const resume = createCallbackRegistry<ResumeReason>('resumeCallbackMap')
const signIn = createCallbackRegistry('onSignInCallbackMap')
const signOut = createCallbackRegistry('onSignOutCallbackMap')
const pushNew = createCallbackRegistry<PushMessage>('onPushNotificationNewMap')
const pushClicked = createCallbackRegistry<PushMessage>('onPushNotificationClickedMap')
const newGroup = createCallbackRegistry<AppEvents['group:new']>('onNewGroupMap')
const newChannel = createCallbackRegistry<AppEvents['channel:new']>('onNewChannelMap')
const changeGroup = createCallbackRegistry<AppEvents['groups:change-group']>('onChangeGroupMap')
const changeGroupLowPrio = createCallbackRegistry<AppEvents['groups:change-group']>('onChangeGroupMap')
const changedEvent = createCallbackRegistry<AppEvents['badges:event:changed']>('onChangedEventMap')
const changedMember = createCallbackRegistry<AppEvents['badges:member:changed']>('onChangedMemberMap')
const changedLanguage = createCallbackRegistry<AppEvents['language:changed']>('onChangedLanguageMap')
const userRoleChanged = createCallbackRegistry<AppEvents['usertoken:role-changed']>('onUserRoleChangedMap')
const browserPauseOrResume = createCallbackRegistry<boolean>('onBrowserPauseOrResumeMap')

let started = false
let switchingTo: string | undefined
let lastGroupChange: { data: AppEvents['groups:change-group'] } | undefined
let lastLanguage: string | undefined

function start() {
  rootEvents.on('zv-startup-completed', completeStartup)
  rootEvents.on('user:signin', () => setTimeout(() => signIn.run('user signed in'), SIGN_IN_DELAY))
  appEvents.on('user:signout', () => {
    lastGroupChange = undefined
    zvStorage.forgetCaches()
    signOut.run('user signed out')
    UserService.userSignOutCompleted()
    void ZvNonvolatileStorage.cleanUp()
  })

  appEvents.on('push-notification:new', (push) => void handlePush('new', pushNew, push))
  appEvents.on('push-notification:clicked', (push) => void handlePush('clicked', pushClicked, push))

  whileSignedIn('group:new', (data) => newGroup.run('new group', data))
  whileSignedIn('channel:new', (data) => newChannel.run('new channel', data))
  whileSignedIn('badges:event:changed', (data) => changedEvent.run('event changed', data))
  whileSignedIn('badges:member:changed', (data) => changedMember.run('member changed', data))
  whileSignedIn('groups:change-group', (data) => {
    lastGroupChange = { data }
    changeGroup.run('changed group high priority', data)
    changeGroupLowPrio.run('changed group low priority', data)
  })
  appEvents.on('language:changed', (data) => {
    lastLanguage = data
    changedLanguage.run('language changed', data)
  })
  appEvents.on('usertoken:role-changed', (data) => userRoleChanged.run('user role changed', data))

  lifecycle.start({
    resumed,
    browserPausedOrResumed: (paused) => browserPauseOrResume.run('browser status changed', paused),
  })
}

function whileSignedIn<Name extends keyof AppEvents>(name: Name, handler: (data: AppEvents[Name]) => void) {
  appEvents.on(name, (data) => {
    if (UserService.signedIn()) handler(data)
  })
}

function completeStartup() {
  started = true
  setTimeout(() => (Config.startupCompleted = true), STARTUP_COMPLETE_DELAY)
  setTimeout(() => {
    appEvents.send('update-service:after-startup')
    afterStartup.run('after startup')
  }, AFTER_STARTUP_DELAY)
  startup.run('startup')
}

function resumed(reason: ResumeReason) {
  ZvTaskPoolService.increaseMaxParallelTasksTemporary()
  if (!UserService.signedIn() || !lifecycle.isOnline()) return
  if (lifecycle.isAway() && !writtenWords.losses().length) return // in a pocket only what waits to be sent needs the line
  resume.run(reason, reason)
  repeating.catchUp()
}

/** The device keeps the app awake for a push message until "push-notification:tasks-finished" comes. */
async function handlePush(kind: 'new' | 'clicked', registry: typeof pushNew, push: PushMessage) {
  if (UserService.signedIn()) {
    const tasks = registry.entries().map(([key, callback]) => {
      const task = callSafely(`${kind} push notification`, key, callback, push)
      if (!isPromise(task)) zvRemoteLogger.error(`onPushNotification ${kind} callback is no promise, key: ${key}`)
      return task
    })
    // A failure is logged already.
    await Promise.all(tasks).catch(() => undefined)
  }
  appEvents.send('push-notification:tasks-finished', push.notId)
}

/**
 * The app's heartbeat: tells caches and screens when the app has started, came back, went online, when users sign in
 * and out, and what else changed. Each registers its callbacks under a key of its own; a key that is taken keeps its
 * callback unless `override` is set.
 */
export const ZvUpdateService = {
  start,

  /** Runs when start-up is over, at once if it is. */
  onStartup(key: string, fn: () => unknown) {
    if (started) callSafely('startup', key, fn, undefined)
    else startup.add(key, fn)
  },

  /** Runs shortly after start-up, when the first screen stands; at once if that is over, whatever the key. */
  afterStartup(key: string, fn: () => unknown, override = false) {
    if (Config.startupCompleted) callSafely('after startup', key, fn, undefined)
    else afterStartup.add(key, fn, override)
  },

  /** Runs while a user is signed in and the app is online. */
  onResumeOrOnline: resume.add,
  removeResumeOrOnline: resume.remove,

  onSignInAndSignOut(key: string, onSignIn?: () => unknown, onSignOut?: () => unknown, override = false) {
    if (!override && (signIn.refuses(key) || signOut.refuses(key))) return
    if (onSignIn) signIn.set(key, onSignIn)
    if (onSignOut) signOut.set(key, onSignOut)
  },

  /** The device may put the app to sleep when the returned promises have settled. */
  onPushNotification(
    key: string,
    onNew?: (push: PushMessage) => Promise<unknown>,
    onClicked?: (push: PushMessage) => Promise<unknown>,
  ) {
    if (pushNew.refuses(key) || pushClicked.refuses(key)) return
    if (onNew) pushNew.set(key, onNew)
    if (onClicked) pushClicked.set(key, onClicked)
  },

  onNewGroup: (key: string, fn: (data: AppEvents['group:new']) => unknown) => newGroup.add(key, fn),
  onNewChannel: (key: string, fn: (data: AppEvents['channel:new']) => unknown) => newChannel.add(key, fn),

  /** Services that start late hear of the last change at once. Low-priority callbacks, of screens, run after all others. */
  onChangeGroup(key: string, fn: (data: AppEvents['groups:change-group']) => unknown, lowPriority = false) {
    if (lowPriority) return changeGroupLowPrio.set(key, fn)
    if (changeGroup.refuses(key) || changeGroupLowPrio.refuses(key)) return
    changeGroup.set(key, fn)
    if (lastGroupChange) callSafely('changed group high priority', key, fn, lastGroupChange.data)
  },

  onChangedEvent: changedEvent.add,
  onChangedMember: (key: string, fn: (data: AppEvents['badges:member:changed']) => unknown) =>
    changedMember.add(key, fn),

  /** Services that start late hear of the last change at once: what they bring back is in the language of the last run. */
  onChangedLanguage(key: string, fn: (language: string) => unknown, override = false) {
    if (!override && changedLanguage.refuses(key)) return
    changedLanguage.set(key, fn)
    if (lastLanguage) callSafely('language changed', key, fn, lastLanguage)
  },

  onUserRoleChanged: userRoleChanged.add,
  /** Called with true when the browser window loses the focus, with false when it gets it back. */
  onBrowserPauseOrResume: browserPauseOrResume.add,

  /**
   * Runs every `ms` milliseconds while a user is signed in and the app is online and in front, unless the server tells of news and
   * has none; with `always` then, too. What was left out meanwhile follows at the return.
   */
  onInterval: repeating.onInterval,
  removeInterval: repeating.removeInterval,

  ...delayedCalls,

  isOnline: lifecycle.isOnline,
  isPaused: lifecycle.isPaused,
  setLocked: lifecycle.setLocked,

  /** The group, channel or form that a tapped push notification is about to open; nothing when it is open. */
  setSwitchingVerySoonToAnotherEntity: (id?: string) => void (switchingTo = id),
  getSwitchingVerySoonToAnotherEntity: () => switchingTo,
}
