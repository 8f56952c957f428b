import { shallowReactive } from 'vue'
import type { Id } from '@/shell/records'
import { watchSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { singleFlight } from '@/shell/singleFlight'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { UserGroup } from '../data/User'
import { UserCacheService } from '../data/UserCacheService'
import { UserDataService } from '../data/UserDataService'

const people = shallowReactive(new Map<Id, Id[] | 'everybody'>())
const asked = new Set<Id>()
let isOfOthers = () => true

function forgetOthers() {
  if (!isOfOthers()) return
  people.clear()
  asked.clear()
  isOfOthers = watchSession()
}

const groups = singleFlight(() => UserCacheService.loadUserGroupsForAdminRealm())

async function peopleOf({ id, everybody, additionalUserIds, userVisibility }: UserGroup) {
  if (everybody) return 'everybody'
  const reached = userVisibility ? await UserDataService.loadUserReach(userVisibility) : []
  const found = [...(additionalUserIds ?? []), ...reached]
  if (found.length) return found
  // A server can have groups whose people it alone knows.
  return (await UserCacheService.loadUserVisibility({ userIds: [], userGroupIds: [id] })).map(({ userId }) => userId)
}

/** Looks who is in these user groups now. Only administrators get to know it. */
async function load(ids: Id[]) {
  if (!ids.length || !UserService.hasRoleAdmin()) return
  const isOver = watchSession()
  forgetOthers()
  for (const id of ids) asked.add(id)
  try {
    const named = (await groups.join()).filter(({ id }) => ids.includes(id))
    const found = await Promise.all(named.map(async (group) => [group.id, await peopleOf(group)] as const))
    if (!isOver()) for (const [id, now] of found) people.set(id, now)
  } catch (error) {
    if (!isOver()) reportFailure(error, 'Error counting the people of user groups')
  }
}

/** Who is in user groups, for warnings of what hardly anybody sees. */
export const groupPeople = {
  load,
  /** Undefined while it isn't known. Live: the first to ask has them loaded. */
  of(id: Id) {
    forgetOthers()
    if (!asked.has(id)) void load([id])
    return people.get(id)
  },
  /** For lists that are loaded anew. */
  renew: () => load(isOfOthers() ? [] : [...asked]),
}
