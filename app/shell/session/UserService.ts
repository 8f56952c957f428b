import { rootEvents } from '../events'
import { zvRemoteLogger } from '../remoteLogger'
import { TOKEN } from '../storage/keys'
import { ZvNonvolatileStorage } from '../storage/ZvNonvolatileStorage'
import { zvStorage } from '../storage/zvStorage'
import { readAuthToken } from './authToken'
import {
  beginSession,
  forgetUser,
  getReadingSignal,
  getSession,
  getToken,
  getUserId,
  roles,
  signedIn,
  take,
} from './signedInUser'
import {
  doBeforeSignOut,
  lastSignOut,
  leave,
  markAsOutboundAuthenticationUser,
  redirectToStartScreen,
  signOut,
  signOutAndStay,
  userSignOutCompleted,
} from './signOut'
import { writtenWords } from './writtenWords'

let afterSignIn: (() => void) | undefined

/** Looks into the lasting stores too, which may hold the token when the browser has lost its own copy. */
async function signedInNonVolatile() {
  if (signedIn()) return true
  const token = await ZvNonvolatileStorage.getItemNonVolatile<string>(TOKEN)
  if (!token) return false
  take(read(token))
  return true
}

/** A token that can't be read ends the session. */
function read(token: string) {
  try {
    return readAuthToken(token)
  } catch (error) {
    const text = `UserService: Cannot decode token, error: ${String(error)}`
    zvRemoteLogger.error(text)
    void leave('expired')
    throw new Error(text, { cause: error })
  }
}

/** Takes a refreshed token of the signed-in user. */
function store(token: string) {
  const next = read(token)
  ZvNonvolatileStorage.setItem(TOKEN, token)
  take(next)
}

/** Ignored until the last user's sign-out is over, so that the new one finds nothing of the last. */
function signIn(token: string) {
  if (lastSignOut()) return
  beginSession()
  store(token)
  rootEvents.send('user:signin')
  afterSignIn?.()
}

/**
 * Takes a token that has just come: a refreshed one, or a sign-in. When somebody else is signed in, that user leaves
 * completely before, so that token and name are never of two people.
 */
async function accept(token: string) {
  const { userId } = read(token)
  if (signedIn() && (!getUserId() || userId === getUserId())) return store(token)
  const takesOver = signedIn()
  if (takesOver) await signOutAndStay()
  else await lastSignOut()
  signIn(token)
  if (takesOver) redirectToStartScreen() // which leads a signed-in user home
}

function doAfterSignIn(callback: () => void) {
  afterSignIn = callback
  if (signedIn()) callback()
}

/**
 * Another tab shares our storage: who signs out there is signed out here, and a new user finds nothing of the last. A tab that
 * has slept hears only of the newest token, which can be the same user's in another organisation.
 */
function followOtherTab(token: string | undefined) {
  if (!token) return void signOut('endedElsewhere')
  const next = read(token)
  const isHere = writtenWords.areOfThisPlace()
  if (next.userId === getUserId() && isHere) take(next)
  else {
    if (!isHere) history.replaceState(null, '', '#/') // the address names the organisation that was left
    zvStorage.reloadWithoutSaving()
    delete zvStorage.p[TOKEN] // until the page is gone nothing may be sent in the new user's name
  }
}

function start() {
  ZvNonvolatileStorage.onTokenChangedElsewhere(followOtherTab)
  const token = getToken()
  if (token) resume(token)
  writtenWords.forgetOld()
}

/** Goes on with the token of the last run. */
function resume(token: string) {
  writtenWords.returnToPlace()
  try {
    take(readAuthToken(token))
  } catch (error) {
    zvRemoteLogger.error(`UserService: Cannot decode token, error: ${String(error)}`)
    void forgetUser()
  }
}

/** Who is signed in, and what this user may do. */
export const UserService = {
  start,
  getSession,
  getReadingSignal,
  signedIn,
  signedInNonVolatile,
  getToken,
  getUserId,
  ...roles,
  signIn,
  store,
  accept,
  signOut,
  signOutAndStay,
  userSignOutCompleted,
  redirectToStartScreen,
  doAfterSignIn,
  doBeforeSignOut,
  markAsOutboundAuthenticationUser,
}
