import { ref, shallowRef } from 'vue'
import { errorReporter } from '../errorReporter'
import { appEvents, rootEvents } from '../events'
import { zvRemoteLogger } from '../remoteLogger'
import { router } from '../router'
import { SWITCH_TOKENS } from '../storage/keys'
import { ZvNonvolatileStorage } from '../storage/ZvNonvolatileStorage'
import { zvStorage } from '../storage/zvStorage'
import { pageTitle } from '../pageTitle'
import { noContent, readAuthToken, type Family, type TokenContent } from './authToken'
import { writtenWords } from './writtenWords'

const TOKEN_KEY = 'auth_token'
const FAMILIES: Family[] = ['groups', 'channels', 'calendars', 'maps', 'links']

/** Stays until the sign-out, also when a refreshed token names somebody else. */
const userId = ref<string | null>(null)
/** What the latest token says; replaced as a whole, so that templates follow. */
const content = shallowRef(noContent())
const normalRoleSimulated = ref(false)

let session = 0
let companyAccount = false
let afterSignIn: (() => void) | undefined
let beforeSignOut: (() => Promise<unknown>) | undefined
/** The user wants to leave; else the session has ended by itself. */
let isChosen = false
/** The session ends at the user's wish, who wants to go on after the next sign-in. */
let isExpected = false
/** Something goes on here for which nobody may be signed in, often for the same person. */
let staysHere = false
let pendingSignOut: { completed: Promise<void>; complete(): void } | undefined

/** Changes at every sign-in and sign-out: an answer to an earlier session's request must change nothing. */
const getSession = () => session
let reading = new AbortController()
let lastReading: AbortController | undefined
/** Ends what is still being read for one user when the next one signs in. */
const getReadingSignal = () => reading.signal

function getToken(): string | undefined {
  void content.value // lets templates follow: the storage isn't reactive
  return ZvNonvolatileStorage.getItem<string>(TOKEN_KEY)
}

const signedIn = () => Boolean(getToken())

/** Looks into the lasting stores too, which may hold the token when the browser has lost its own copy. */
async function signedInNonVolatile() {
  if (signedIn()) return true
  const token = await ZvNonvolatileStorage.getItemNonVolatile<string>(TOKEN_KEY)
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
    void leave()
    throw new Error(text, { cause: error })
  }
}

function take(next: TokenContent) {
  const { visible: previous, admin, superior } = content.value
  content.value = next
  if (!userId.value) identify(next.userId)
  else if (admin !== next.admin || superior !== next.superior) tellOfRoles()
  for (const family of FAMILIES) {
    if (previous[family].size && differ(previous[family], next.visible[family])) {
      appEvents.send(`usertoken:${family}-have-changed`)
    }
  }
}

function identify(id: string | undefined) {
  if (!id) return zvRemoteLogger.error('UserService - _extractToken: User ID in token is not set!')
  userId.value = id
  writtenWords.belongTo(id)
  errorReporter.setUser({ id })
}

const differ = (a: Set<string>, b: Set<string>) => a.size !== b.size || [...a].some((id) => !b.has(id))

/** Takes a refreshed token of the signed-in user. */
function store(token: string) {
  const next = read(token)
  ZvNonvolatileStorage.setItem(TOKEN_KEY, token)
  take(next)
}

/** Ignored until the last user's sign-out is over, so that the new one finds nothing of the last. */
function signIn(token: string) {
  if (pendingSignOut) return
  lastReading?.abort()
  store(token)
  session++
  rootEvents.send('user:signin')
  afterSignIn?.()
}

/**
 * Takes a token that has just come: a refreshed one, or a sign-in. When somebody else is signed in, that user leaves
 * completely before, so that token and name are never of two people.
 */
async function accept(token: string) {
  const { userId: id } = read(token)
  if (signedIn() && (!userId.value || id === userId.value)) return store(token)
  const takesOver = signedIn()
  if (takesOver) await signOutAndStay()
  else await pendingSignOut?.completed
  signIn(token)
  if (takesOver) redirectToStartScreen() // which leads a signed-in user home
}

/**
 * Signs out for something that goes on here, once the caches are empty. The company's own page would take ours away. Who comes
 * back finds what was being written.
 */
async function signOutAndStay() {
  const wasCompanyAccount = companyAccount
  companyAccount = false
  staysHere = true
  void signOut()
  pendingSignOut ??= openSignOut()
  await pendingSignOut.completed
  companyAccount = wasCompanyAccount // the next sign-out ends that session too
}

/**
 * Ends the session. Resolves when the caches are empty too, provided that something had to be done before the sign-out.
 * Who chooses to leave leaves no words behind.
 */
function signOut(): Promise<void> {
  isChosen = true
  return endSession()
}

/** As `signOut`, but what the user was writing is there after the next sign-in. Who hasn't asked for it is told so. */
function endSession({ isWanted = false } = {}): Promise<void> {
  isExpected ||= isWanted
  if (!beforeSignOut || !signedIn()) {
    void leave()
    return pendingSignOut?.completed ?? Promise.resolve()
  }
  if (pendingSignOut) return pendingSignOut.completed
  pendingSignOut = openSignOut()
  const { completed } = pendingSignOut
  try {
    beforeSignOut().then(leave, leave)
  } catch (error) {
    zvRemoteLogger.error(`UserService, exception signing out user, trying again, exception: ${String(error)}`)
    void leave()
  }
  return completed
}

function openSignOut() {
  let complete = () => {}
  const completed = new Promise<void>((resolve) => (complete = resolve))
  return { completed, complete }
}

/** The signed-out start screen that this leads to tells the caches to empty themselves. */
async function leave() {
  appEvents.send('close-all-modals', { automaticSignOut: true }) // what lies over the page is the user's own
  await forgetUser()
  if (!companyAccount) return redirectToStartScreen()
  companyAccount = false
  appEvents.send('outbound-authentication-user:sign-out')
}

async function forgetUser() {
  session++
  lastReading = reading
  reading = new AbortController()
  if (isChosen && !staysHere) writtenWords.forget()
  if (isChosen || isExpected) zvStorage.set(SWITCH_TOKENS, undefined)
  if (!isChosen && userId.value && writtenWords.areKept())
    rootEvents.send('user:session-ended', { userId: userId.value, isExpected })
  isChosen = false
  isExpected = false
  staysHere = false
  if (userId.value) errorReporter.setUser({ id: `was_previously_${userId.value}` })
  pageTitle.titleBadgeCount = 0
  const removed = ZvNonvolatileStorage.removeItem(TOKEN_KEY)
  userId.value = null
  content.value = noContent()
  // The storage reports its failures and removes the token at the next start.
  await removed.catch(() => undefined)
}

function userSignOutCompleted() {
  pendingSignOut?.complete()
  pendingSignOut = undefined
}

/** `force`: the start screen must notice it also when it is already open. */
const redirectToStartScreen = () => void router.push({ path: '/', query: {}, force: true })

function doAfterSignIn(callback: () => void) {
  afterSignIn = callback
  if (signedIn()) callback()
}

/** For the debug screen: an administrator sees the app as everybody else does. */
function simulateNormalRole() {
  normalRoleSimulated.value = !normalRoleSimulated.value
  tellOfRoles()
  return normalRoleSimulated.value
}

const tellOfRoles = () =>
  appEvents.send('usertoken:role-changed', { hasRoleAdmin: hasRoleAdmin(), hasRoleSuperior: hasRoleSuperior() })

const hasRoleAdmin = () => content.value.admin && !normalRoleSimulated.value
const hasRoleSuperior = () => content.value.superior && !normalRoleSimulated.value

/** Whether there is anything of a kind that the user may see. */
const seesAny = (family: Family) => content.value.visible[family].size > 0

const hasRole = (role: keyof TokenContent['roles']) => (id: string) => content.value.roles[role]?.has(id) ?? false

/**
 * Another tab shares our storage: who signs out there is signed out here, and a new user finds nothing of the last. A tab that
 * has slept hears only of the newest token, which can be the same user's in another organisation.
 */
function followOtherTab(token: string | undefined) {
  if (!token) {
    zvStorage.set(SWITCH_TOKENS, undefined) // that tab can't reach into our map
    return void endSession()
  }
  const next = read(token)
  const isHere = writtenWords.areOfThisPlace()
  if (next.userId === userId.value && isHere) take(next)
  else {
    if (!isHere) history.replaceState(null, '', '#/') // the address names the organisation that was left
    zvStorage.reloadWithoutSaving()
    delete zvStorage.p[TOKEN_KEY] // until the page is gone nothing may be sent in the new user's name
  }
}

/** Reads the token of the last run. */
function start() {
  ZvNonvolatileStorage.onTokenChangedElsewhere(followOtherTab)
  const token = getToken()
  if (!token) return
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
  retrieve: getToken,
  getUserId: () => userId.value,
  hasRoleAdmin,
  hasRoleSuperior,
  seesAny,
  isGroupOwner: hasRole('groupOwner'),
  isGroupAuthor: hasRole('groupAuthor'),
  isChannelOwner: hasRole('channelOwner'),
  isChannelAuthor: hasRole('channelAuthor'),
  isCalendarOwner: hasRole('calendarOwner'),
  isCalendarAuthor: hasRole('calendarAuthor'),
  isMapOwner: hasRole('mapOwner'),
  isMapAuthor: hasRole('mapAuthor'),
  signIn,
  store,
  accept,
  signOut,
  signOutAndStay,
  endSession,
  userSignOutCompleted,
  redirectToStartScreen,
  doAfterSignIn,
  doBeforeSignOut: (callback: () => Promise<unknown>) => void (beforeSignOut = callback),
  markAsOutboundAuthenticationUser: () => void (companyAccount = true),
  simulateNormalRole,
}
