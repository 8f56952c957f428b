import type { Id } from '@/shell/records'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { sendOnce } from '@/shell/http/sendNew'
import { UserService } from '@/shell/session/UserService'
import type { Group } from '../Group'
import { GroupDataService, type NewGroup } from './GroupDataService'
import * as groupStore from './groupStore'

/** A creation that got no answer: the group can be there all the same. */
interface Unanswered {
  mark: string
  userId?: Id | null
  /** The ids of the groups that there were before. */
  known: Set<Id>
}
let unanswered: Unanswered | undefined

/** What makes two groups the same to the user: the name; of chats, which have none, the people. */
function markOf({ rapid, name, ownerRestriction }: NewGroup) {
  const people = new Set([UserService.getUserId(), ...(ownerRestriction?.userIds ?? [])])
  return JSON.stringify(rapid ? [...people].toSorted() : name)
}

const findMade = async ({ mark, userId, known }: Unanswered) =>
  (await GroupDataService.loadGroups()).find(
    (group) => markOf(group) === mark && group.createdBy === userId && !known.has(group.id),
  )

/** Gives a group that a first try has made after all what the second one wants. */
async function complete({ id }: Group, wanted: NewGroup) {
  const nobody = { userIds: [], userGroupIds: [] }
  const { readerRestriction = nobody, authorRestriction = nobody, ownerRestriction } = wanted
  const details = { name: '', description: '', ...wanted }
  if (wanted.managed) {
    const owners = { ...nobody, ...ownerRestriction }
    return GroupDataService.updateManagedGroup(id, {
      ...details,
      readerRestriction,
      authorRestriction,
      ownerRestriction: owners,
    })
  }
  const group = await GroupDataService.update(id, details)
  return (await GroupDataService.updateRestrictions(id, { readerRestriction, authorRestriction })) || group
}

async function create(group: NewGroup): Promise<Group> {
  const userId = UserService.getUserId()
  const mark = markOf(group)
  if (unanswered && unanswered.mark === mark && unanswered.userId === userId) {
    const made = await findMade(unanswered)
    if (made) {
      const completed = group.rapid ? made : await complete(made, group)
      unanswered = undefined
      return completed
    }
  }
  const attempt = { mark, userId, known: new Set(groupStore.list().map((wrapper) => wrapper.group.id)) }
  try {
    const created = await GroupDataService.create(group)
    unanswered = undefined
    return created
  } catch (error) {
    // The groups of administrators aren't in the user's list.
    if (group.managed || !ServerErrorService.unanswered(error)) throw error
    unanswered = attempt
    const made = await findMade(attempt).catch(() => undefined)
    if (!made) throw error
    unanswered = undefined
    return made
  }
}

/** Creates a group or chat; whoever tries again after an answer was lost gets the group that is there, not a second one. */
export function createOnce(group: NewGroup): Promise<Group> {
  const { loadGroups, loadGroupsForAdminRealm } = GroupDataService
  return sendOnce(group, group.managed ? loadGroupsForAdminRealm : loadGroups, (left) => {
    if (!left) return create(group)
    unanswered = undefined
    return complete(left, group)
  })
}
