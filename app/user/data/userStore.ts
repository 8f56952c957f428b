/** Holds the users: one object for each, changed in place and only here. */
import { reactive, shallowReactive, toRaw } from 'vue'
import { createAnswerOrder } from '@/shell/answerOrder'
import { appEvents } from '@/shell/events'
import { UserService } from '@/shell/session/UserService'
import { USER_LANGUAGE } from '@/shell/storage/keys'
import { isMapOf, storedState } from '@/shell/storage/storedState'
import { zvStorage } from '@/shell/storage/zvStorage'
import type { Id } from '@/shell/records'
import { createNamesakes } from './namesakes'
import { smallProfileOf } from './smallProfile'
import type { User, UserWrapper } from './User'

declare module '@/shell/events' {
  interface AppEvents {
    /** Users who were shown already have changed. */
    'user:updated': undefined
    /** Somebody is known to have been deleted: what is kept of them elsewhere goes, too. */
    'user:gone': { userId: Id }
  }
}

const CURRENT = 'currentUserWrapper'

/** The users that the app has asked for by their id, and the signed-in one. */
interface KeptUsers {
  users: Record<Id, UserWrapper>
  current: UserWrapper | undefined
}

const isWhole = ({ user, smallProfile }: UserWrapper) => user.id && smallProfile
const stored = storedState<KeptUsers>({
  keys: { users: 'userWrapperMap', current: CURRENT },
  version: ['currentUserCacheVersion', '1.3'],
  owner: ({ current }) => current?.user?.id,
  isUsable: ({ users, current }) => isMapOf(users, isWhole) && Boolean(current?.smallProfile),
})
const kept = shallowReactive<KeptUsers>({ users: reactive({}), current: undefined })

/** The one object of each user, also of those who only stand in search results. */
const wrappers = new Map<Id, UserWrapper>()
export const namesakes = createNamesakes(wrappers)
/** Objects that have outlived a clearing or a role: what stands in them isn't trusted until the server has told it again. */
const outdated = new WeakSet<UserWrapper>()
/** A long list can be on its way while somebody of it is changed. */
const order = createAnswerOrder()

/** Gives what the last run has stored, unless it was another user's. */
export function restore() {
  const state = stored.restore()
  if (!state) return clear()
  // Earlier versions have kept what the server still told of deleted people, and sorted the others without a blank.
  for (const wrapper of Object.values(state.users))
    if (wrapper.smallProfile.deleted || !wrapper.smallProfile.userSortName?.includes(' ')) follow(wrapper)
  const current = reactive(state.current!)
  Object.assign(kept, { users: reactive(state.users), current })
  wrappers.clear()
  for (const [id, wrapper] of Object.entries(kept.users)) wrappers.set(id, wrapper)
  wrappers.set(current.user.id, current)
  namesakes.changed()
  noteLanguage()
}

export function clear() {
  // Screens of a signed-in user go on showing their objects: these will be filled again, not replaced.
  if (!UserService.signedIn()) {
    wrappers.clear()
    order.forget()
    namesakes.changed()
  }
  distrust()
  Object.assign(kept, { users: reactive({}), current: undefined })
  stored.reset(kept)
  noteLanguage()
}

/** The next start begins in it: only a language that is in use is noted, since what is stored has its texts. */
const noteLanguage = () => zvStorage.set(USER_LANGUAGE, kept.current?.user.language)

/** Takes the next answers for news, also when the users haven't changed since. */
export const distrust = () => wrappers.forEach((wrapper) => outdated.add(wrapper))

/**
 * Writes what the server knows into the user's object. Without `forced` only when that is news. `asked` is the place in the
 * order of the answers; without it there is nothing newer.
 */
export function update(user: User, asked?: number, forced = false): UserWrapper {
  const known = wrappers.get(user.id)
  if (known && asked !== undefined && !order.isNews(user.id, asked)) return known
  order.note(user.id, asked)
  if (!known) {
    const wrapper = reactive({ user: keptOf(user), smallProfile: smallProfileOf(keptOf(user)) })
    wrappers.set(user.id, wrapper)
    namesakes.changed()
    return wrapper
  }
  const isNews = known.user.lastModified !== user.lastModified
  if (outdated.delete(known) || forced || isNews) {
    known.user = user
    changed(known)
    if (isNews || (kept.users[user.id] && user.id !== UserService.getUserId())) tellOfUpdate()
  }
  return known
}

let willTell = false

/** Lets those who have copied users' names copy them anew. An answer brings many users, but is told of once. */
function tellOfUpdate() {
  if (willTell) return
  willTell = true
  void Promise.resolve().then(() => {
    willTell = false
    appEvents.send('user:updated')
  })
}

/** To be called after a change of a user's record: what was asked for before it isn't news any more. */
function noteChange(wrapper: UserWrapper) {
  order.note(wrapper.user.id)
  changed(wrapper)
  noteLanguage()
}

/** The device keeps nothing of deleted people but who was it, whatever the server sends. */
const keptOf = (user: User) =>
  user.state === 'DELETED' ? ({ id: user.id, state: user.state, lastModified: user.lastModified } as User) : user

function forgetIfDeleted(wrapper: UserWrapper) {
  const { id, state } = wrapper.user
  if (state !== 'DELETED') return
  wrapper.user = keptOf(wrapper.user)
  if (!wrapper.smallProfile.deleted) appEvents.send('user:gone', { userId: id })
}

/** What is shown of a user follows the record. */
function follow(wrapper: UserWrapper) {
  forgetIfDeleted(wrapper)
  Object.assign(wrapper.smallProfile, smallProfileOf(toRaw(wrapper.user)))
}

function changed(wrapper: UserWrapper) {
  follow(wrapper)
  namesakes.changed()
  const { id } = wrapper.user
  if (id === kept.current?.user.id) stored.changed('current')
  else if (kept.users[id]) stored.changed('users')
}

export function hold(user: User, asked?: number, forced?: boolean) {
  kept.users[user.id] = update(user, asked, forced || !kept.users[user.id])
  stored.changed('users')
}

/** Keeps a user who was only found by a search so far, now that somebody asks for the id. */
export function adopt(id: Id) {
  const wrapper = wrappers.get(id)
  if (!wrapper || outdated.has(wrapper)) return undefined
  kept.users[id] = wrapper
  stored.changed('users')
  return wrapper
}

export function drop(id: Id) {
  wrappers.delete(id)
  namesakes.changed()
  if (!kept.users[id]) return
  delete kept.users[id]
  stored.changed('users')
}

export function setCurrent(user: User, asked?: number) {
  kept.current = update(user, asked, true)
  zvStorage.set(CURRENT, kept.current)
  noteLanguage()
  return kept.current
}

/** The names of deleted users are texts of the app. Where another window has changed the language, the record follows here. */
export function translate(language: string) {
  if (kept.current) {
    kept.current.user.language = language
    stored.changed('current')
    noteLanguage()
  }
  for (const wrapper of wrappers.values()) if (wrapper.smallProfile.deleted) changed(wrapper)
}

export const hasOldLayout = stored.hasOldLayout
/** To be called when users are asked for: the answer is handed in with its result. */
export const ask = order.ask
/** The signed-in user; nothing until the first load. */
export const current = () => kept.current
/** The users who are kept, by id. */
export const users = () => kept.users
/** A user who is kept; templates follow when one comes or goes. */
export const find = (id: Id) => (id === kept.current?.user.id ? kept.current : kept.users[id])
/** Also a user who was only found by a search. */
export const findAnywhere = (id: Id) => wrappers.get(id)
export { noteChange as changed }
