/**
 * Where a sign-in leads: to the newest address that somebody wanted to see in this tab. That is a link that was opened before,
 * or what was on screen when a session has ended by itself.
 */
import { BASE_CONFIG } from '@/shell/config'
import { appEvents, rootEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { tabStorage } from '@/shell/storage/tabStorage'
import { subjects, userServices } from '@/shell/subjects'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import * as navigationHistory from './navigationHistory'

interface Place {
  address: string
  /** Only this user goes on there, in the same organisation. */
  userId?: Id
  tenantKey?: string
  /** The session has ended by itself, and nobody has said so yet. */
  isUntold?: boolean
  isForNewcomer?: boolean
}

/** Key in the storage of this tab, which stays while a sign-in leads over another page. */
const KEY = 'zv.afterSignIn'

/** Where the user is, or is on the way to. */
let newest = ''
/** The history of the signed-in user has begun. */
let hasBegun = false
/** Says that a session has ended: whoever signs in by a link that came meanwhile hasn't closed it. */
let message: ReturnType<typeof ZvPopupService.alert> | undefined

/** Without it the next sign-in leads home. */
const read = () => tabStorage.read<Place>(KEY)
const write = (place?: Place) => tabStorage.write(KEY, place)

/** Keeps an address that was opened while nobody was signed in, for whoever signs in next. */
export const keep = (address: string) => write({ ...read(), address, userId: undefined })

/** To be told of each address that only users can open, when somebody wants to go there. */
export const wants = (address: string) => void (newest = address)

/** As `wants`, for a tapped notification, which can come after the session has ended. */
export function wantsNews(address: string) {
  wants(address)
  const place = read()
  if (place?.userId && !UserService.signedIn()) write({ ...place, address })
}

/** Tells whoever was in the middle of something why the start screen is there. */
function tell() {
  hasBegun = false
  const place = read()
  if (!place?.isUntold) return
  write({ ...place, isUntold: false })
  message = ZvPopupService.alert(t('navigation.session_ended.title'), t('navigation.session_ended.body'))
}

/** Every sign-in leads home first, and from there on to the kept address. Who goes elsewhere doesn't want it any more. */
function goOn() {
  const state = String(router.currentRoute.value.name)
  if (!hasBegun || !UserService.signedIn() || !state.startsWith('home.')) return
  const place = read()
  write()
  if (!place || state !== 'home.main.dashboard') return
  const isOwn = place.userId === UserService.getUserId() && place.tenantKey === BASE_CONFIG.settings.serverTenantKey
  if (place.isForNewcomer) void leadNewcomer(place.address)
  else if (!place.userId || isOwn) open(place.address)
}

function open(address: string) {
  navigationHistory.lead('there')
  void router.push(address)
}

/** Leads only to a group that opens: an error about somebody else's would be the first thing to read in the app. */
async function leadNewcomer(address: string) {
  const { groupId } = router.resolve(address).query
  await userServices.started
  // Only a group that isn't there for the user is somebody else's: any other failure shows on its own screen.
  const isOpen =
    !groupId ||
    (await subjects.group!.load(String(groupId)).then(Boolean, (error) => !ServerErrorService.notFound(error)))
  if (router.currentRoute.value.name !== 'home.main.dashboard') return
  if (isOpen) open(address)
  else NotificationFactory.info(t('navigation.notification.info.body.link_to_other_group'))
}

/** To be called before a registration ends with a sign-in. Where somebody else's session has ended is no place for newcomers. */
export function joins() {
  const place = read()
  if (place && !place.userId) write({ ...place, isForNewcomer: true })
}

export function begin() {
  message?.close()
  hasBegun = true
  goOn()
}

export function start() {
  rootEvents.on('user:session-ended', ({ userId, isExpected }) => {
    write({ address: newest, userId, tenantKey: BASE_CONFIG.settings.serverTenantKey, isUntold: !isExpected })
  })
  appEvents.on('user:signout', tell)
  router.afterEach((_to, _from, failure) => {
    if (!failure) goOn()
  })
  // After a sign-in in another tab, or on another page, this one has started anew. By then the session can have ended: the
  // next one begins by itself, and has to have its history before anybody goes on.
  if (UserService.signedIn()) ZvUpdateService.afterStartup('after-sign-in', () => UserService.signedIn() && begin())
}

/** Whether the session has ended by itself, and nobody has opened another address since. */
export const sessionHasEnded = () => Boolean(read()?.userId)
