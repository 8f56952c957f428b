import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { ZvTaskPoolService } from '@/shell/update/ZvTaskPoolService'
import type { Id } from '@/shell/records'
import { sameSession } from '@/shell/session/sameSession'
import { singleFlight } from '@/shell/singleFlight'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { User, UserWrapper } from './User'
import { UserDataService } from './UserDataService'
import * as userStore from './userStore'

const BATCH_SIZE = 90
const BATCH_WAIT = 1000
const IDS_PER_REQUEST = 30

interface Batch {
  ids: Id[]
  /** Settles when every id has been asked for; never fails. */
  loaded: Promise<unknown>
  send(): void
  timer?: ReturnType<typeof setTimeout>
}

/** Takes the ids that are asked for until it is sent. */
let openBatch: Batch | undefined

function createBatch(): Batch {
  const ids: Id[] = []
  let send = () => {}
  const loaded = sameSession(new Promise<void>((resolve) => (send = resolve))).then(
    () => loadUsers(ids, '_getCachedUserOrAddUser'),
    () => undefined, // who has asked is gone
  )
  return { ids, loaded, send }
}

/** Gathers single requests. Gives a placeholder for a user who can't be loaded; the next call tries again then. */
const requests = singleFlight(async (_isOver, id: Id): Promise<UserWrapper> => {
  const batch = (openBatch ??= createBatch())
  batch.ids.push(id)
  clearTimeout(batch.timer)
  if (batch.ids.length === BATCH_SIZE) send(batch)
  else batch.timer = setTimeout(() => send(batch), BATCH_WAIT)
  await batch.loaded
  return userStore.users()[id] ?? placeholderFor(id)
})

function send(batch: Batch) {
  if (openBatch === batch) openBatch = undefined
  batch.send()
}

const placeholderFor = (id: Id) =>
  ({
    userLoadingError: true,
    user: { id },
    smallProfile: { userDisplayName: t('common.label.loading_error_user_name'), userSortName: '' },
  }) as UserWrapper

/** Loads users into the store, some at a time. `reason` names the loads in the log. */
export function loadUsers(ids: Id[], reason = 'shown', forced = false) {
  const chunks = Array.from({ length: Math.ceil(ids.length / IDS_PER_REQUEST) }, (_, index) =>
    ids.slice(index * IDS_PER_REQUEST, (index + 1) * IDS_PER_REQUEST),
  )
  return Promise.all(
    chunks.map((chunk, index) => loadChunk(chunk, `${reason}_users_refresh_users_${index + 1}`, forced)),
  )
}

async function loadChunk(ids: Id[], name: string, forced: boolean) {
  const asked = userStore.ask()
  try {
    const answer = await sameSession(ZvTaskPoolService.runWithLowPrio(name, () => UserDataService.loadUsers(ids)))
    if (answer) take(answer.loadedUsers, ids, asked, forced)
  } catch (error) {
    reportFailure(error, 'UserCacheService: Refresh Users: An error occurred refreshing users')
  }
}

function take(users: User[], requestedIds: Id[], asked: number, forced: boolean) {
  const found = new Map(users.map((user) => [user.id, user]))
  for (const id of requestedIds) {
    const user = found.get(id)
    const held = userStore.users()[id]
    if (!user) {
      userStore.drop(id) // gone, or not visible any more
    } else if (!held || forced || held.user.lastModified !== user.lastModified) {
      userStore.hold(user, asked, forced)
    }
  }
}

/** Gives the user as the server knows him now, and fails when it doesn't answer: for forms that edit a user. */
export async function reloadUser(id: Id): Promise<UserWrapper> {
  const asked = userStore.ask()
  try {
    return userStore.update(await sameSession(UserDataService.loadUser(id)), asked)
  } catch (error) {
    if (ServerErrorService.notFound(error)) userStore.drop(id)
    throw error
  }
}

/** As `reloadUser`, but without an answer the held record must do. */
export async function refreshUser(held: UserWrapper) {
  const { id } = held.user
  try {
    return await reloadUser(id)
  } catch (error) {
    if (ServerErrorService.notFound(error)) throw error
    if (!ServerErrorService.requestTimeout(error) && !ServerErrorService.probablyOffline(error))
      zvRemoteLogger.error(`UserCacheService: Refresh User: An error occurred refreshing user ${id}`, error)
    return held
  }
}

/** Loads what has changed of all held users. */
export const refreshAllUsers = (forced = false) =>
  loadUsers(Object.keys(userStore.users()), 'refresh_all_users', forced)

export const loadInBatch = requests.join

/** Answers that are still to come belong to nobody any more. */
export function forget() {
  openBatch = undefined
  requests.forget()
}
