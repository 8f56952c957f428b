import { computed, ref, shallowReactive, shallowRef, watch } from 'vue'
import type { Id, Restriction } from '@/shell/records'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'
import { listState } from '@/ui/blocks/listState'
import { nameOf } from '../custom-fields/customFields'
import type { SmallProfile, UserGroup } from '../data/User'
import { bySortName } from '../data/smallProfile'
import { UserCacheService } from '../data/UserCacheService'

export type RoleHolder = { id: Id; userGroup: UserGroup } | { id: Id; userGroup?: undefined; profile?: SmallProfile }

/** The user groups and people whom a restriction names, each by name. Names of people who are still to come follow. */
export function useRoleHolders(restriction: () => Restriction) {
  const profiles = shallowReactive(new Map<Id, SmallProfile>())
  const userGroups = shallowRef<UserGroup[]>()
  const hasFailed = ref(false)

  async function loadProfile(id: Id) {
    const user = await UserCacheService.getUser(id).catch(() => undefined) // logged there
    if (typeof user === 'object') profiles.set(id, user.smallProfile)
  }

  /** Asks for everybody's news the first time only: the list is a new one with every change of its group. */
  async function loadProfiles(ids: Id[], before?: Id[]) {
    ids.filter(UserCacheService.isUserInCache).forEach(loadProfile)
    await (before ? UserCacheService.preloadUsers(ids) : UserCacheService.refreshUsers(ids))
    ids.forEach(loadProfile)
  }

  /** A group that is gone has no row, but stays in the caller's list. */
  async function loadUserGroups() {
    const take = (groups: UserGroup[]) => (userGroups.value = groups)
    hasFailed.value = false
    const groups = await UserCacheService.loadUserGroups(take).catch(() => undefined) // logged there
    hasFailed.value = !groups
    if (!groups) return
    take(groups)
    for (const id of restriction().userGroupIds)
      if (!groups.some((group) => group.id === id)) zvRemoteLogger.info(`RoleSection: User group ${id} not found`)
  }

  watch(() => [...restriction().userIds], loadProfiles, { immediate: true })
  watch(
    () => restriction().userGroupIds.join(),
    (ids) => ids && void loadUserGroups(),
    { immediate: true },
  )

  const holders = computed((): RoleHolder[] => {
    const { userIds, userGroupIds } = restriction()
    const groups = (userGroups.value ?? []).filter(({ id }) => userGroupIds.includes(id))
    const people = [...new Set(userIds)].map((id) => ({ id, profile: profiles.get(id) }))
    return [
      ...groups
        .toSorted((a, b) => nameOf(a.title).localeCompare(nameOf(b.title)))
        .map((userGroup) => ({ id: userGroup.id, userGroup })),
      ...people.toSorted((a, b) => bySortName(a.profile, b.profile)),
    ]
  })
  /** User groups that only others may select. Administrators see all of them: what they lack was deleted. */
  const unseenGroupIds = computed(() => {
    const seen = userGroups.value
    if (!seen || UserService.hasRoleAdmin()) return []
    return restriction().userGroupIds.filter((id) => !seen.some((group) => group.id === id))
  })
  /** As long as the user groups aren't known, there can be more holders than are listed. */
  const state = computed(() => {
    if (userGroups.value || !restriction().userGroupIds.length) return listState('loaded')
    return listState(hasFailed.value ? 'error' : 'loading')
  })
  return { holders, unseenGroupIds, state, loadUserGroups }
}
