import { reactive, shallowReactive, toRaw } from 'vue'
import { appEvents } from '@/shell/events'
import { UserService } from '@/shell/session/UserService'
import { zvStorage } from '@/shell/storage/zvStorage'
import type { Id } from '@/shell/records'
import { smallProfileOf } from './smallProfile'
import type { User, UserWrapper } from './User'

declare module '@/shell/events' {
  interface AppEvents {
    /** Users who were shown already have changed. */
    'user:updated': undefined
  }
}

const USERS = 'userWrapperMap'
const CURRENT = 'currentUserWrapper'
const VERSION = 'currentUserCacheVersion'
/** Layout of the stored wrappers. */
const NECESSARY_USER_CACHE_VERSION = '1.3'

type UserMap = Record<Id, UserWrapper>

/** What is kept over a restart: the users that the app has asked for by their id, and the signed-in one. */
const stored = shallowReactive<{ users: UserMap; current?: UserWrapper }>({ users: reactive({}) })

/** The one object of each user, also of those who only stand in search results. */
const wrappers = new Map<Id, UserWrapper>()
/** Objects that have outlived a clearing: what stands in them isn't trusted until the server has told it again. */
const outdated = new WeakSet<UserWrapper>()

/** Gives what the last run has stored, unless it was another user's. */
function restore() {
  const users = zvStorage.p[USERS] as UserMap | undefined
  const current = zvStorage.p[CURRENT] as UserWrapper | undefined
  if (!users || !current?.user || current.user.id !== UserService.getUserId()) return clear()
  stored.users = reactive(users)
  stored.current = reactive(current)
  wrappers.clear()
  for (const id of Object.keys(users)) wrappers.set(id, reactive(users[id]!))
  wrappers.set(current.user.id, stored.current)
}

/** True once after an update that stores users in another way. */
function hasOldLayout() {
  if (zvStorage.p[VERSION] === NECESSARY_USER_CACHE_VERSION) return false
  zvStorage.set(VERSION, NECESSARY_USER_CACHE_VERSION)
  return true
}

function clear() {
  // Screens of a signed-in user go on showing their objects: these will be filled again, not replaced.
  if (!UserService.signedIn()) wrappers.clear()
  for (const wrapper of wrappers.values()) outdated.add(wrapper)
  stored.users = reactive({})
  stored.current = undefined
  zvStorage.set(USERS, stored.users)
  zvStorage.set(CURRENT, undefined)
  zvStorage.set(VERSION, NECESSARY_USER_CACHE_VERSION)
}

/** Writes what the server knows into the user's object. Without `forced` only when that is news. */
function update(user: User, forced = false): UserWrapper {
  const known = wrappers.get(user.id)
  if (!known) {
    const wrapper = reactive({ user, smallProfile: smallProfileOf(user) })
    wrappers.set(user.id, wrapper)
    return wrapper
  }
  const isNews = known.user.lastModified !== user.lastModified
  if (outdated.delete(known) || forced || isNews) {
    known.user = user
    changed(known)
    if (user.id !== UserService.getUserId() && (isNews || stored.users[user.id])) tellOfUpdate()
  }
  return known
}

let willTell = false

/** Whoever has taken names of others takes them anew. An answer brings many users, but is told of once. */
function tellOfUpdate() {
  if (willTell) return
  willTell = true
  void Promise.resolve().then(() => {
    willTell = false
    appEvents.send('user:updated')
  })
}

/** To be called after a change of a user's record: what is shown of the user follows. */
function changed(wrapper: UserWrapper) {
  Object.assign(wrapper.smallProfile, smallProfileOf(toRaw(wrapper.user)))
  const { id } = wrapper.user
  if (id === stored.current?.user.id) zvStorage.changed(CURRENT)
  else if (stored.users[id]) zvStorage.changed(USERS)
}

function hold(user: User, forced?: boolean) {
  stored.users[user.id] = update(user, forced || !stored.users[user.id])
  zvStorage.changed(USERS)
}

/** Keeps a user who was only found by a search so far, now that somebody asks for the id. */
function adopt(id: Id) {
  const wrapper = wrappers.get(id)
  if (!wrapper || outdated.has(wrapper)) return undefined
  stored.users[id] = wrapper
  zvStorage.changed(USERS)
  return wrapper
}

function drop(id: Id) {
  wrappers.delete(id)
  if (!stored.users[id]) return
  delete stored.users[id]
  zvStorage.changed(USERS)
}

function setCurrent(user: User) {
  stored.current = update(user, true)
  zvStorage.set(CURRENT, stored.current)
  return stored.current
}

/** The names of deleted users are texts of the app. */
function translate() {
  for (const wrapper of wrappers.values()) if (wrapper.smallProfile.deleted) changed(wrapper)
}

/** Holds the users: one object for each, changed in place and only here. */
export const userStore = {
  restore,
  hasOldLayout,
  clear,
  update,
  changed,
  hold,
  adopt,
  drop,
  setCurrent,
  translate,
  /** The signed-in user; nothing until the first load. */
  current: () => stored.current,
  /** The users who are kept, by id. */
  users: () => stored.users,
  /** A user who is kept; templates follow when one comes or goes. */
  find: (id: Id) => (id === stored.current?.user.id ? stored.current : stored.users[id]),
  /** Also a user who was only found by a search. */
  findAnywhere: (id: Id) => wrappers.get(id),
}
