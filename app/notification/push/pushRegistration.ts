/** The device's registration for push notifications, which lasts as long as the user is signed in. */
import { deviceInfo } from '@/device/deviceInfo'
import { devicePush } from '@/device/push'
import { BASE_CONFIG, Config, NECESSARY_UPLOAD_DEVICETOKEN_VERSION } from '@/shell/config'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { watchSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { ZvNonvolatileStorage } from '@/shell/storage/ZvNonvolatileStorage'
import { zvStorage } from '@/shell/storage/zvStorage'
import { pauseAfter } from '@/shell/update/lifecycle'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { reportFailure } from '@/ui/modal/reportFailure'
import { UserDataService } from '@/user/data/UserDataService'

const TRIES_AGAIN = 5000
const DEVICE_ID = 'pushDeviceId'
/** What the server knows of this device: for whom, and where notifications reach it. */
const UPLOADED = 'uploadedPushToken'

/** The address that the system has given to this device. */
const ADDRESS = 'pushToken'
/** The one that still gets what is meant for somebody who has left. */
const MUST_END = 'pushMustEnd'

/** One step after the other: a sign-in that follows at once must not lose its registration to the sign-out. */
let lastStep: Promise<unknown> = Promise.resolve()
const then = (step: () => Promise<unknown>) =>
  (lastStep = lastStep
    .then(step)
    .catch((error) => zvRemoteLogger.error('PushRegistration: Error registering or unregistering', error)))

/**
 * Ends the registration of whoever has left. Android always says yes and does it later, without a network never: there it
 * has ended once the device gets another address.
 */
async function end() {
  if (!zvStorage.p[MUST_END]) return
  await devicePush.unregister()
  if (!Config.OS.isAndroid) zvStorage.set(MUST_END, undefined)
}

const ensure = () =>
  void then(async () => {
    await end()
    if (UserService.signedIn()) await devicePush.register()
  })

/** An address that is about to go is nobody's any more. */
export function take(token: string) {
  if (zvStorage.p[MUST_END] === token) return void setTimeout(ensure, TRIES_AGAIN)
  zvStorage.set(MUST_END, undefined)
  zvStorage.set(ADDRESS, token)
  void upload(token)
}

async function deviceId() {
  const known = await ZvNonvolatileStorage.getItemNonVolatile<string>(DEVICE_ID)
  if (known) return known
  const id = await deviceInfo.id()
  ZvNonvolatileStorage.setItem(DEVICE_ID, id)
  return id
}

const uploadOf = (token: unknown) =>
  [NECESSARY_UPLOAD_DEVICETOKEN_VERSION, UserService.getUserId(), token, new Date().toDateString()].join(' ')

/**
 * Tells the server where notifications for the user go, until it has heard it, and anew on another day: the phone from which this
 * one was set up has the same id, and whoever signs out there ends both.
 */
async function upload(token: string, failures = 0) {
  const isOver = watchSession()
  const uploaded = uploadOf(token)
  if (!UserService.signedIn() || zvStorage.p[UPLOADED] === uploaded) return
  try {
    const id = await deviceId()
    if (isOver()) return
    await UserDataService.setUserDeviceToken({
      deviceId: id,
      tokenId: token,
      type: Config.OS.isIOS ? 'APN' : 'GCM',
      beta: BASE_CONFIG.settings.isEmployeesBeta,
    })
    if (!isOver()) zvStorage.set(UPLOADED, uploaded)
  } catch (error) {
    if (isOver()) return
    reportFailure(error, 'PushRegistration: Error telling the server of this device')
    setTimeout(() => isOver() || void upload(token, failures + 1), pauseAfter(failures + 1))
  }
}

/**
 * Ends the registration at the sign-out: nothing may arrive for somebody who has left. The request takes the token
 * along that goes next.
 */
function remove() {
  const id = zvStorage.p[DEVICE_ID] as string | undefined
  zvStorage.set(UPLOADED, undefined)
  if (id) {
    UserDataService.removeUserDeviceToken({ deviceId: id }).catch((error) =>
      reportFailure(error, 'PushRegistration: Error telling the server that the user has left this device'),
    )
  }
  zvStorage.set(MUST_END, zvStorage.p[ADDRESS])
  void then(end)
  void then(devicePush.clearAll)
  return Promise.resolve()
}

export function start() {
  void then(end)
  // Back in the network the old registration ends, and whoever has signed in meanwhile gets one.
  window.addEventListener('online', () => zvStorage.p[MUST_END] && ensure())
  UserService.doBeforeSignOut(remove)
  UserService.doAfterSignIn(ensure)
  // The app can stay open for weeks.
  ZvUpdateService.onResumeOrOnline('push-registration', () => {
    if (zvStorage.p[UPLOADED] !== uploadOf(zvStorage.p[ADDRESS])) ensure()
  })
}
