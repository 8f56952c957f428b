import type { Dated, Id, Restriction, Whole } from '@/shell/records'
import { BaseUrl } from '@/shell/config'
import { get, post, put } from '@/shell/http/answers'
import { http } from '@/shell/http/http'
import { mayComeTwice } from '@/shell/http/sendNew'
import { UserService } from '@/shell/session/UserService'
import type { Group, GroupDetails } from '../Group'
import type { Roles } from './groupRules'

/** A group that doesn't exist yet; the server fills in what is missing. */
export type NewGroup = Partial<Omit<Group, 'id' | 'ownerRestriction'>> & {
  ownerRestriction?: Partial<Restriction>
  cmId?: string
}

/** Without owners these stay as they are. */
export type SomeRoles = Omit<Roles, 'ownerRestriction'> & Partial<Roles>

const url = (...path: string[]) => BaseUrl.group + path.map(encodeURIComponent).join('/')
/** The list itself is addressed without the final slash. */
const listUrl = () => BaseUrl.group.replace(/\/$/, '')

const detailsOf = ({
  name,
  description,
  options,
  lastModified,
}: GroupDetails & Dated): Whole<GroupDetails & Dated> => ({
  name,
  description,
  options,
  lastModified,
})

async function convertChatIntoGroup(groupId: Id, name: string, color: string) {
  try {
    await http.put(url(groupId, 'change'), { name, color })
  } catch (error) {
    // A first try can have done it though its answer was lost: the next one finds no chat any more.
    const group = await get<Group>(url(groupId)).catch(() => undefined)
    if (!group || group.rapid || group.name !== name) throw error
  }
}

/** With one other person it is always the same chat, however often it is asked for. */
const isOneAnyway = ({ rapid, ownerRestriction }: NewGroup) => rapid && ownerRestriction?.userIds?.length === 1

async function create(group: NewGroup) {
  const repetition = isOneAnyway(group) ? { zvMayRepeat: true } : mayComeTwice(group)
  return post<Group>(listUrl(), group, repetition)
}

/** The group service's calls. */
export const GroupDataService = {
  load: (groupId: Id) => get<Group>(url(groupId)),
  /** Every group and chat of the signed-in user. */
  loadGroups: () => get<Group[]>(listUrl()),
  create,
  update: (groupId: Id, group: GroupDetails & Dated) => put<Group>(url(groupId), detailsOf(group)),
  trashGroup: (groupId: Id) => http.put(url(groupId, 'trash'), { trash: true }),
  hideGroup: (groupId: Id) => http.put(url(groupId, 'hide'), { hide: true }),
  markGroupAsFavorite: (groupId: Id, favorite: boolean) => put<Group>(url(groupId, 'member', 'favorite'), { favorite }),
  /** The answer can be empty. */
  updateRestrictions: (groupId: Id, roles: SomeRoles & Dated) =>
    put<Group | ''>(url(groupId, 'member', 'restriction'), roles),
  /** `currentUserInGroup`: the signed-in user still belongs to the group, through a user group. */
  removeMember: async (groupId: Id, userId: Id) =>
    (await http.delete<{ currentUserInGroup?: boolean }>(url(groupId, 'member', userId))).data,
  convertChatIntoGroup,

  /** Gives the id of the group that the user has joined. */
  confirmInvitation: async (code: string) =>
    (await put<{ groupId: Id }>(url('invitation', 'confirm', 'code'), { userId: UserService.getUserId(), code }))
      .groupId,
  /** Fails with a 409 when the user may not be reminded again. */
  sendGroupInvitationReminder: (groupId: Id, userId: Id) =>
    http.put(url(groupId, 'invitation', 'reminder'), { userId }, { zvSetsOff: true }),
  getInvitationCodeForGroup: (userId: Id, groupId: Id) =>
    get<{ code: string }>(url(groupId, 'member', userId, 'invitation', 'code')),

  // For administrators.
  loadGroupsForAdminRealm: () => get<Group[]>(url('admin')),
  loadOtherGroups: () => get<Group[]>(url('admin', 'other')),
  updateManagedGroup(groupId: Id, group: GroupDetails & Roles & Dated) {
    const { readerRestriction, authorRestriction, ownerRestriction } = group
    const roles = { readerRestriction, authorRestriction, ownerRestriction }
    return put<Group>(url('admin', groupId), { ...detailsOf(group), ...roles })
  },
  /** Deletes a group that the administrator needn't be in. */
  trashAsAdmin: (groupId: Id) => http.put(url('admin', groupId, 'trash'), { trash: true }),
}
