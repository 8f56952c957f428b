import { toRaw } from 'vue'
import type { Id } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { subjects } from '@/shell/subjects'
import { AppSystemService } from '@/tenant/AppSystemService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { isListed } from '../data/isListed'
import type { UserSearchFilter, UserSearchResult, UserWrapper } from '../data/User'
import { UserCacheService } from '../data/UserCacheService'
import { UserDataService } from '../data/UserDataService'
import { passing, recordOf, withNames } from './matchUsers'

/** So many users are kept of an answer. One more is asked for, which tells that there are more. */
const BASIC_LIMIT = 20
const ADVANCED_LIMIT = 3000

export interface FoundUsers extends UserSearchResult {
  /** The search term should be refined. */
  moreHitsAvailable: boolean
}

const cut = ({ allUsersFromServer: users, fullCount }: UserSearchResult, limit: number): FoundUsers => ({
  allUsersFromServer: users.slice(0, limit),
  fullCount,
  moreHitsAvailable: users.length > limit,
})

const heldUsers = UserCacheService.getAllCachedUsersInOwnGroups

const enabledAmong = (wrappers: UserWrapper[], enabledOnly?: boolean) =>
  enabledOnly ? wrappers.filter((wrapper) => recordOf(wrapper).enabled) : wrappers

/**
 * The app also holds people for other reasons than a group of the user's, as authors of posts. Of those only the listed ones
 * are found.
 */
function findable(held: UserWrapper[]) {
  if (UserService.hasRoleAdmin()) return held
  const tenant = TenantConfigurationService.getTenantProperties()
  let known: Set<Id> | undefined
  const isKnown = (id: Id) => (known ??= subjects.group?.peopleWithUser())?.has(id)
  return held.filter((wrapper) => isListed(recordOf(wrapper), tenant) || isKnown(recordOf(wrapper).id))
}

/** Looks through the list of all users that the last load has stored; fails when there is none. */
async function findUsersInCache(text: string, enabledOnly?: boolean) {
  const { allUsersFromServer } = await UserCacheService.getAllCachedUsers()
  const present = withNames(allUsersFromServer, text).filter((wrapper) => recordOf(wrapper).state !== 'DELETED')
  return enabledAmong(present, enabledOnly)
}

async function serverBasicSearch(text: string, enabledOnly?: boolean): Promise<FoundUsers> {
  const found = cut(await UserCacheService.searchForUsers(text, BASIC_LIMIT + 1), BASIC_LIMIT)
  return { ...found, allUsersFromServer: enabledAmong(found.allUsersFromServer, enabledOnly) }
}

/** All users. `onEarly` gets those of the last load, if they are there first. */
async function getAllUsers(onEarly?: (found: FoundUsers) => void) {
  const early = onEarly && ((stored: UserSearchResult) => onEarly(cut(stored, ADVANCED_LIMIT)))
  return cut(await UserCacheService.getAllUsers(ADVANCED_LIMIT + 1, early), ADVANCED_LIMIT)
}

/** Both lists as one, each user once, by name. */
function mergeSearchResult(localList: readonly UserWrapper[], serverList: readonly UserWrapper[]) {
  const byId = new Map([...localList, ...serverList].map((wrapper) => [recordOf(wrapper).id, wrapper]))
  return [...byId.values()]
    .map((wrapper) => ({ wrapper, name: toRaw(toRaw(wrapper).smallProfile).userSortName }))
    .sort((a, b) => (a.name === b.name ? 0 : a.name < b.name ? -1 : 1))
    .map(({ wrapper }) => wrapper)
}

/**
 * Finds people: among those whom the app holds, at once, and on the server. The filters of an advanced search come from
 * `filterOf`.
 */
export const UserSearchService = {
  findUsersInOwnGroups: (text: string, enabledOnly?: boolean) =>
    enabledAmong(findable(withNames(heldUsers(), text)), enabledOnly),
  findUsersInCache,
  advancedSearchInOwnGroups: (filter: UserSearchFilter) =>
    findable(passing(heldUsers(), filter, AppSystemService.getUserProfileCustomFields())),
  serverBasicSearch,
  serverAdvancedSearch: async (filter: UserSearchFilter) =>
    cut(await UserCacheService.searchAdvancedForUsers(ADVANCED_LIMIT + 1, filter), ADVANCED_LIMIT),
  getAllUsers,
  /** The users as a table. */
  serverExportSearch: UserDataService.loadUserExportData,
  mergeSearchResult,
}
