import { documentParents } from '@/document/list/documentParents'
import { GroupCacheService } from '@/group/data/GroupCacheService'

/** Tells the lists and action sheets of documents what the app knows of the groups. */
export function startDocumentParents() {
  const { getGroupWrapper, getAllMemberUserIdsFlatted, getAllMemberUserGroupIdsFlatted } = GroupCacheService
  documentParents.getGroupWrapper = getGroupWrapper
  documentParents.getGroupMembers = (groupId) => {
    const group = getGroupWrapper(groupId)?.group
    if (!group) return { userIds: [], userGroupIds: [] }
    return { userIds: getAllMemberUserIdsFlatted(group), userGroupIds: getAllMemberUserGroupIdsFlatted(group) }
  }
}
