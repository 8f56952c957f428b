import { ref, shallowRef } from 'vue'
import * as errorReporter from '../errorReporter'
import { appEvents } from '../events'
import { zvRemoteLogger } from '../remoteLogger'
import { TOKEN } from '../storage/keys'
import { ZvNonvolatileStorage } from '../storage/ZvNonvolatileStorage'
import { noContent, type Family, type TokenContent } from './authToken'
import { writtenWords } from './writtenWords'

const FAMILIES: Family[] = ['groups', 'channels', 'calendars', 'maps', 'links']

/** Stays until the sign-out, also when a refreshed token names somebody else. */
const userId = ref<string | null>(null)
/** What the latest token says; replaced as a whole, so that templates follow. */
const content = shallowRef(noContent())
const normalRoleSimulated = ref(false)

let session = 0
/** Changes at every sign-in and sign-out: an answer to an earlier session's request must change nothing. */
export const getSession = () => session
let reading = new AbortController()
let lastReading: AbortController | undefined
/** Ends what is still being read for one user when the next one signs in. */
export const getReadingSignal = () => reading.signal

export const getUserId = () => userId.value

export function getToken(): string | undefined {
  void content.value // lets templates follow: the storage isn't reactive
  return ZvNonvolatileStorage.getItem<string>(TOKEN)
}

export const signedIn = () => Boolean(getToken())

export function take(next: TokenContent) {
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

export function beginSession() {
  session++
  lastReading?.abort()
}

/** Resolves when the token is gone from the lasting stores, too. */
export async function forgetUser() {
  session++
  lastReading = reading
  reading = new AbortController()
  if (userId.value) errorReporter.setUser({ id: `was_previously_${userId.value}` })
  const removed = ZvNonvolatileStorage.removeItem(TOKEN)
  userId.value = null
  content.value = noContent()
  // The storage reports its failures and removes the token at the next start.
  await removed.catch(() => undefined)
}

const hasRoleAdmin = () => content.value.admin && !normalRoleSimulated.value
const hasRoleSuperior = () => content.value.superior && !normalRoleSimulated.value

const tellOfRoles = () =>
  appEvents.send('usertoken:role-changed', { hasRoleAdmin: hasRoleAdmin(), hasRoleSuperior: hasRoleSuperior() })

/** For the debug screen: an administrator sees the app as everybody else does. */
function simulateNormalRole() {
  normalRoleSimulated.value = !normalRoleSimulated.value
  tellOfRoles()
  return normalRoleSimulated.value
}

const hasRole = (role: keyof TokenContent['roles']) => (id: string) => content.value.roles[role]?.has(id) ?? false

/** What the signed-in user may do. */
export const roles = {
  hasRoleAdmin,
  hasRoleSuperior,
  simulateNormalRole,
  /** Whether the token says what the user may see of a kind. */
  isInToken: (kind: string): kind is Family => FAMILIES.some((family) => family === kind),
  /** Whether there is anything of a kind that the user may see. */
  seesAny: (family: Family) => content.value.visible[family].size > 0,
  isGroupOwner: hasRole('groupOwner'),
  isGroupAuthor: hasRole('groupAuthor'),
  isChannelOwner: hasRole('channelOwner'),
  isChannelAuthor: hasRole('channelAuthor'),
  isCalendarOwner: hasRole('calendarOwner'),
  isCalendarAuthor: hasRole('calendarAuthor'),
  isMapOwner: hasRole('mapOwner'),
  isMapAuthor: hasRole('mapAuthor'),
}
