import { reactive, watch } from 'vue'
import { biometrics } from '@/device/biometrics'
import { splashScreen } from '@/device/splashScreen'
import { Config, zvHelper } from '@/shell/config'
import { t } from '@/shell/languages/texts'
import { UserService } from '@/shell/session/UserService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import * as lockSettings from './lockSettings'

/** Some devices leave the app while they ask for face, finger or code. Whoever is away for longer has gone. */
const ASKING_TAKES = 2000

const state = reactive({ isCovered: false, asksPassword: false })

/** Counts the times that the app was locked: what belongs to an earlier one opens nothing. */
let locks = 0
let isLocked = false
let isAway = false
/** The user has left the app since the last question was put, which Android ends only at the return. */
let hasGone = false
let passwordAskedAt = 0
let answerPassword = (_isRight: boolean) => {}
let comeBack = () => {}

function open() {
  locks++
  isLocked = false
  state.isCovered = state.asksPassword = false
  answerPassword(false)
}

/** Asks who is there, if it is time for that. */
function check() {
  if (isLocked) return
  if (UserService.signedIn() && lockSettings.isDue()) void lock()
  else open()
}

/** Asks by turns for face, finger or device code and for the password, until the user is recognised or signed out. */
async function lock() {
  const number = ++locks
  const isOver = () => number !== locks
  isLocked = state.isCovered = true
  lockSettings.forgetTime()
  if (zvHelper.isNativeShellPresent()) splashScreen.hide()
  let ask = askDevice
  while (!isOver()) {
    hasGone = false
    const isRecognised = await ask()
    const hasStayed = await isBackSoon()
    if (isOver()) return
    if (isRecognised && hasStayed) {
      lockSettings.noteTime()
      return open()
    }
    ask = hasStayed && !hasGone && ask === askDevice ? askPassword : askDevice
  }
}

const askDevice = () =>
  biometrics.recognise({
    reason: t('security.label.authenticate_to_open_the_app'),
    cancelText: t('common.button.cancel'),
    deviceCodeText: lockSettings.allowsDeviceCode() ? t(`security.label.enter_code_${codeName()}`) : undefined,
  })

const codeName = () => (!Config.OS.isIOS ? 'android' : Config.OS.isTablet ? 'ios_tablet' : 'ios_phone')

async function askPassword() {
  passwordAskedAt = Date.now()
  state.asksPassword = true
  const isRight = await new Promise<boolean>((resolve) => (answerPassword = resolve))
  state.asksPassword = false
  return isRight
}

/** Waits until the app is in front; false when the user had really gone. */
async function isBackSoon() {
  if (!isAway) return true
  const since = Date.now()
  await new Promise<void>((resolve) => (comeBack = resolve))
  return Date.now() - since < ASKING_TAKES
}

function leave() {
  isAway = true
  if (isLocked || !UserService.signedIn()) return
  lockSettings.noteTime()
  state.isCovered = lockSettings.isOn()
}

function enter() {
  if (!isAway) return // devices tell of it more than once, also when only a question of theirs has gone
  isAway = false
  comeBack()
  check()
  // The device can be asked again; but the question for the password may be what brought the user back.
  if (hasGone || Date.now() - passwordAskedAt > ASKING_TAKES) answerPassword(false)
}

/** Covers the app before its first frame when it is locked. */
async function start() {
  await lockSettings.restore()
  state.isCovered = UserService.signedIn() && lockSettings.isDue()
  watch(() => state.isCovered, ZvUpdateService.setLocked, { flush: 'sync', immediate: true })
  // The device's own events: the lock works without a network, too.
  document.addEventListener('pause', leave)
  document.addEventListener('gone', () => (hasGone = true))
  document.addEventListener('resume', enter)
  document.addEventListener('active', enter)
  ZvUpdateService.onStartup('screen-lock', check)
  // Also when the session has ended by itself: a signed-out app is never locked.
  ZvUpdateService.onSignInAndSignOut('screen-lock', undefined, open)
}

/** Closes the app of an installed phone to everybody but its user. */
export const screenLock = { start, state, answerPassword: (isRight: boolean) => answerPassword(isRight) }
