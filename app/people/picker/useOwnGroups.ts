/*
 * Lets the user pick all members of one of their groups with a single tap, and take them out again
 * with the next. The members are looked up by id, loaded through the user cache and passed to the
 * shared picks, whose rules decide who gets in. Which people a group brought is noted by its id,
 * and its sign is worked out from that note and the current picks.
 */
import { computed, shallowReactive } from 'vue'
import { byName } from '@/content/byName'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { GroupWrapper } from '@/group/GroupWrapper'
import type { Id } from '@/shell/records'
import type { RowSign } from '@/ui/blocks/ListRow.vue'
import { reportFailure } from '@/ui/modal/reportFailure'
import { withSpinner } from '@/ui/modal/withSpinner'
import { findByName } from '@/ui/utilities/findText'
import { UserCacheService } from '@/user/data/UserCacheService'
import { UserSearchService } from '@/user/search/UserSearchService'
import type { createPicks } from './picks'
import { useFewFirst } from './useFewFirst'

/** Who is in a group. Whom it has by user groups only the server knows. */
async function memberIdsOf(wrapper: GroupWrapper) {
  const { getAllMemberUserGroupIdsFlatted, getAllMemberUserIdsFlatted, loadAllGroupMembers } = GroupCacheService
  // Without user groups the ids are known here, and no request is needed.
  if (!getAllMemberUserGroupIdsFlatted(wrapper.group).length) return getAllMemberUserIdsFlatted(wrapper.group)
  return (await loadAllGroupMembers(wrapper)).map(({ userId }) => userId)
}

/** The people in a group, by name. Nobody can pick who is gone. */
export async function membersOf(groupId: Id) {
  const wrapper = GroupCacheService.getGroupWrapper(groupId)
  // An unknown group gives an empty list, and somebody who belongs to it in several ways is listed
  // once.
  const ids = [...new Set(wrapper && (await memberIdsOf(wrapper)))]
  await UserCacheService.preloadUsers(ids)
  const wrappers = await Promise.all(ids.map((id) => UserCacheService.getUser(id)))
  // getUser can also answer with something other than a user object, which has no profile to read.
  const users = wrappers.filter((wrapper) => typeof wrapper === 'object')
  return UserSearchService.mergeSearchResult(
    users.filter(({ userLoadingError, smallProfile }) => !userLoadingError && !smallProfile.deleted),
    [],
  )
}

/** The user's groups by name, whose members can be picked together. */
export function useOwnGroups(picks: ReturnType<typeof createPicks>, text: () => string) {
  const all = computed(() =>
    byName(
      GroupCacheService.getGroupWrappers().filter(({ group }) => !group.rapid),
      ({ displayName }) => displayName,
    ),
  )
  const matching = computed(() => findByName(all.value, text(), ({ displayName }) => displayName))
  /** Who was picked with a group. */
  const picked = shallowReactive(new Map<Id, Id[]>())
  // Worked out anew from the picks: if a group brought a and b and b is then taken out singly, it
  // is free again, and the next tap picks its members afresh.
  const isPicked = (id: Id) => picked.get(id)?.every((userId) => picks.users.has(userId)) ?? false

  async function pick({ group: { id } }: GroupWrapper) {
    if (isPicked(id)) {
      for (const userId of picked.get(id)!) picks.users.delete(userId)
      return void picked.delete(id)
    }
    // If the load gives nothing, the list of members below is empty and the picks stay as they
    // are.
    const found = await withSpinner(() => membersOf(id)).catch((error: unknown) =>
      reportFailure(error, 'Picker: Error loading the members of a group', { tell: true }),
    )
    // membersOf still lists people whose account is disabled; they aren't picked with a group.
    const members = found?.filter(({ smallProfile }) => smallProfile.enabled) ?? []
    picks.pickAll(members)
    // Notes who really got in. With a limit of 2 and the members a, b and c, only a and b are
    // noted, and the group still shows as picked. Members picked by hand before are noted as well,
    // so they go when the group is taken out.
    const ids = members.map(({ user }) => user.id).filter((userId) => picks.users.has(userId))
    // An empty note must not be kept: every is true for an empty list, and the group would look
    // picked without bringing anybody.
    if (ids.length) picked.set(id, ids)
  }

  return {
    all,
    ...useFewFirst(() => matching.value, text),
    pick,
    signOf: ({ group: { id } }: GroupWrapper): RowSign => (isPicked(id) ? 'picked' : 'free'),
  }
}
