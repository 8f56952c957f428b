import { zvHelper } from '../config'
import { appEvents, rootEvents } from '../events'
import { ZvLanguageService } from '../languages/ZvLanguageService'
import { pageTitle } from '../pageTitle'
import { zvRemoteLogger } from '../remoteLogger'
import { router } from '../router'
import { COMPANY_ACCOUNT, SWITCH_TOKENS } from '../storage/keys'
import { ZvLocalSettings } from '../storage/ZvLocalSettings'
import { zvStorage } from '../storage/zvStorage'
import { forgetUser, getUserId, signedIn } from './signedInUser'
import { writtenWords } from './writtenWords'

/**
 * The ways in which a session ends, and what waits for the same user's next sign-in: unsent words, the place in the app, and
 * the sessions in other organisations. Who doesn't expect the end is told of it. Where users sign out by themselves, the server
 * ends the token, too. Where two ways meet, the lower one counts.
 */
const WAYS = {
  /** The server has ended the session, or its token can't be read. */
  expired: { keepsWords: true, keepsPlace: true, keepsOthers: true, isExpected: false, endsToken: false },
  /** Another tab has ended it. That one deletes the words if the user wants it, but can't reach the sessions in our memory. */
  endedElsewhere: { keepsWords: true, keepsPlace: true, keepsOthers: false, isExpected: false, endsToken: false },
  /** The user wants to sign in anew, and to go on then. */
  paused: { keepsWords: true, keepsPlace: true, keepsOthers: false, isExpected: true, endsToken: true },
  /** The user wants to leave. */
  left: { keepsWords: false, keepsPlace: false, keepsOthers: false, isExpected: true, endsToken: true },
  /** Something goes on here for which nobody may be signed in, often for the same person, who can come back with the token. */
  replaced: { keepsWords: true, keepsPlace: false, keepsOthers: false, isExpected: true, endsToken: false },
}
type Way = keyof typeof WAYS

const ORDER = Object.keys(WAYS)
const outranks = (way: Way, other: Way) => ORDER.indexOf(way) > ORDER.indexOf(other)

/** How the session is ending, from what has to be done before until the caches are empty. */
let ending: { way: Way; completed: Promise<void>; complete(): void } | undefined

/** The user has left for good, and the start screen comes next. */
let hasLeft = false

let beforeSignOut: (() => Promise<unknown>) | undefined

function begin(way: Way) {
  let complete = () => {}
  const completed = new Promise<void>((resolve) => (complete = resolve))
  return { way, completed, complete }
}

/** Resolves when the caches are empty too, provided that something had to be done before the sign-out. */
export function signOut(way: Way = 'left'): Promise<void> {
  if (ending && outranks(way, ending.way)) ending.way = way
  if (!beforeSignOut || !signedIn()) void leave(way)
  else if (!ending) {
    ending = begin(way)
    const goOn = () => leave(way)
    try {
      beforeSignOut().then(goOn, goOn)
    } catch (error) {
      zvRemoteLogger.error(`UserService, exception signing out user, trying again, exception: ${String(error)}`)
      void goOn()
    }
  }
  return ending?.completed ?? Promise.resolve()
}

/** Signs out for something that goes on here, once the caches are empty. */
export async function signOutAndStay() {
  void signOut('replaced')
  ending ??= begin('replaced')
  await ending.completed
}

/** The signed-out start screen that this leads to tells the caches to empty themselves. */
export async function leave(wanted: Way) {
  const way = ending?.way ?? wanted
  const { keepsWords, keepsPlace, keepsOthers, isExpected, endsToken } = WAYS[way]
  const userId = getUserId()
  appEvents.send('close-all-modals', { automaticSignOut: true }) // what lies over the page is the user's own
  if (!keepsWords) writtenWords.forget()
  else if (writtenWords.areKept()) writtenWords.wait()
  // A phone is its user's own.
  if (!keepsWords && !zvHelper.isNativeShellPresent()) ZvLocalSettings.forgetLastUsedUseremail()
  if (!keepsOthers) zvStorage.set(SWITCH_TOKENS, undefined)
  if (keepsPlace && userId && writtenWords.areKept()) rootEvents.send('user:session-ended', { userId, isExpected })
  if (endsToken && signedIn()) rootEvents.send('user:leaves', undefined)
  pageTitle.titleBadgeCount = 0
  hasLeft = way === 'left'
  await forgetUser()
  // Only in the tab in which the user leaves: when several open the company's page at once, the session there doesn't end.
  const endsAtCompany = zvStorage.p[COMPANY_ACCOUNT] && (way === 'left' || way === 'paused')
  // That page would take the place of what goes on here; the next sign-out leads there.
  if (way !== 'replaced') zvStorage.set(COMPANY_ACCOUNT, undefined)
  if (!endsAtCompany) return redirectToStartScreen()
  appEvents.send('outbound-authentication-user:sign-out')
}

/** Resolves when the last user's sign-out is over; nothing when none is under way. */
export const lastSignOut = () => ending?.completed

export function userSignOutCompleted() {
  ending?.complete()
  ending = undefined
  if (hasLeft)
    ZvLanguageService.returnToVisitors().catch((error) =>
      zvRemoteLogger.error('signOut: Error returning to the language of the device', error),
    )
  hasLeft = false
}

/** `force`: the start screen must notice it also when it is already open. */
export const redirectToStartScreen = () => void router.push({ path: '/', query: {}, force: true })

export const doBeforeSignOut = (callback: () => Promise<unknown>) => void (beforeSignOut = callback)

export const markAsOutboundAuthenticationUser = () => zvStorage.set(COMPANY_ACCOUNT, true)
