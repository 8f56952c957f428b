/*
 * Answers the calls about groups and about chats, which are groups with `rapid` set. A handler
 * takes the tenant, the person and mostly the group from the call, and checks what that person may
 * do. Names and options then go through `setNameAndOptions`, people through `setFirstMembers` for
 * a new group and `changeMembers` for one that exists. The groups live in `tenant.groups`, and
 * `created` recognises a request to create one that is sent again.
 */
import { Hono } from 'hono'
import type { Id, Whole } from '@/shell/records'
import type { User } from '@/user/data/User'
import type { Group, GroupDetails, GroupOptions } from '@/group/Group'
import { noteAct } from '../frame/acts'
import {
  bodyOf,
  colorIn,
  flagsOf,
  nameFrom,
  refuse,
  signedIn,
  signedInAdmin,
  signedInAs,
  textOf,
  type Call,
  type CallEnv,
  type Sent,
} from '../frame/call'
import { edit, refuseLate } from '../frame/edits'
import { groupFor, groupsOf, hideChat, setFavorite, showAgain, showToAll } from '../frame/groupList'
import {
  groupOfCall,
  isMember,
  isOwner,
  isOwnerOrAllowedAuthor,
  managedGroupOfCall,
  membersOf,
  ownGroupOfCall,
} from '../frame/membership'
import { mayUse, restrictionFrom, rolesFrom, rolesOf, type Roles } from '../frame/rights'
import { createdByClients } from '../frame/sentBefore'
import { isGroupInUse } from '../frame/switches'
import { newId, now, touch, type Tenant } from '../frame/tenant'
import { admitTry } from '../frame/tries'
import { showCode, registrationOf, remind } from '../user/registrations'
import { mayInvite } from '../user/users'
import { invitationsOf } from './invitations'
import { changeMembers, eachRole, setFirstMembers, trashGroup } from './memberChanges'

export const groupService = new Hono<CallEnv>()
const created = createdByClients('groups')

/**
 * Only administrators learn that an id is unknown. Anybody else gets the same 400, whether the
 * group exists or not.
 */
function managedGroupOf(call: Call) {
  const found = managedGroupOfCall(call)
  if (found) return found
  const { tenant, me } = signedIn(call)
  const isGone = me.admin && !tenant.groups.has(call.req.param('groupId') ?? '')
  return isGone ? refuse(404, 'no such group') : refuse(400, 'for administrators of managed groups')
}

const optionsFrom = (value: unknown): Whole<GroupOptions> => ({
  color: colorIn(value),
  ...flagsOf(value, ['messageCreateByOwnerOnly', 'groupInvitationByAnyUser', 'eventCreationByAnyUser']),
})

/**
 * Refuses user groups where they may not be: they join managed groups only, and only administrators and superiors add
 * them.
 */
function checkUserGroups(group: Pick<Group, 'managed'> & Partial<Roles>, wanted: Partial<Roles>, me: User) {
  // The ids of all roles are taken together, so moving a user group from readers to authors adds
  // none. Those present can stay or go, whoever makes the change.
  const idsOf = (roles: Partial<Roles>) => rolesOf(roles).flatMap(({ userGroupIds }) => userGroupIds)
  const present = idsOf(group)
  const addsAny = idsOf(wanted).some((id) => !present.includes(id))
  if (addsAny && !(group.managed && (me.admin || me.superior))) refuse(400, 'no user groups here')
}

/** Refuses more people than a chat may have. */
function checkChatSize({ properties }: Tenant, size: number) {
  // Without a limit, or with 0, a chat can have any size. The size includes the person who asks.
  const limit = properties.maxMembersInRapidGroup
  if (limit && size > limit) refuse(400, 'too many members')
}

/**
 * A chat keeps the name it has, whatever is sent, and needs none. For a group the name is checked
 * before `edit`, so a refusal leaves it as it was.
 */
function setNameAndOptions(group: Group, body: Sent, me: User) {
  const name = nameFrom(body.name)
  if (!name && !group.rapid) refuse(400, 'name is missing')
  const details: Whole<GroupDetails> = {
    name: group.rapid ? group.name : name,
    description: textOf(body.description),
    options: optionsFrom(body.options),
  }
  edit(group, body, () => Object.assign(group, details, { lastModifiedBy: me.id }))
}

groupService.get('/', (call) => {
  const { tenant, me } = signedIn(call)
  return call.json(groupsOf(tenant, me))
})

groupService.post('/', async (call) => {
  // The body is the only thing a handler here waits for, and it comes first. From then on no other
  // call can get between the checks and the change. An `await` further down would end that.
  const body = await bodyOf(call)
  const { tenant, me } = signedIn(call)
  if (!isGroupInUse(tenant, { rapid: body.rapid === true })) refuse(400, 'not in use')
  const group = (body.rapid === true ? createChat : createGroup)(call, body)
  return call.json(groupFor(tenant, me, group))
})

/**
 * `createdAt` and `creationDate` are one moment written in two ways.
 */
export function emptyGroup(id: Id, createdBy: Id, creationDate = now()): Group {
  const createdAt = new Date(creationDate).toISOString()
  // Each role gets lists of its own: with a shared object, somebody added to one role would be in
  // all three.
  const nobody = () => ({ userIds: [], userGroupIds: [] })
  return {
    id,
    name: '',
    description: '',
    readerRestriction: nobody(),
    authorRestriction: nobody(),
    ownerRestriction: nobody(),
    rapid: false,
    managed: false,
    favorite: false,
    createdAt,
    creationDate,
    createdBy,
    lastModifiedBy: createdBy,
    lastModified: createdAt,
  }
}

/**
 * Creates a group, or finds the one that the same `cmId` has created for this person before. A new
 * one is stored only after all checks, so a refused request leaves none behind.
 */
function createGroup(call: Call, body: Sent) {
  const { tenant, me } = signedIn(call)
  if (!mayUse(tenant.properties.createGroupProtection, me)) refuse(400, 'may not create groups')
  const sentBefore = tenant.groups.get(created.find(tenant, me, body.cmId) ?? '')
  // Once the group counts as edited, a late repeat must not overwrite it: it is returned as it
  // stands, but only to those who may still see it.
  if (sentBefore && created.isEdited(tenant, me, body.cmId, sentBefore)) {
    const isSeen = isMember(tenant, sentBefore, me) || (sentBefore.managed && me.admin)
    return isSeen ? sentBefore : refuse(404, 'no such group')
  }
  // A repeat for a group that isn't edited works on that group: the body is applied again, and no
  // second one appears.
  const group = sentBefore ?? { ...emptyGroup(newId('g'), me.id), managed: body.managed === true }
  if (group.managed && !me.admin) refuse(400, 'managed groups come from administrators')
  const roles = rolesFrom(tenant, me, body, group)
  checkUserGroups(group, roles, me)
  setNameAndOptions(group, body, me)
  // Administrators look after managed groups without being in them.
  if (!group.managed && !roles.ownerRestriction.userIds.includes(me.id)) roles.ownerRestriction.userIds.push(me.id)
  if (sentBefore) changeMembers(tenant, group, roles, me)
  else {
    // The second pair of brackets counts the try at once, as here each new group counts and not
    // only a wrong one. A person can make 200 in a row, then one more every 30 seconds. Repeats
    // don't get here.
    admitTry(call, 'newGroup')()
    tenant.groups.set(group.id, group)
    noteAct(tenant, me.id, 'privateCreatedCount')
    setFirstMembers(tenant, group, roles, me)
  }
  created.note(tenant, me, body.cmId, group.id, group)
  return group
}

/** Creates a chat. Two people have one with each other, however often it is asked for. */
function createChat(call: Call, body: Sent) {
  const { tenant, me } = signedIn(call)
  if (!mayUse(tenant.properties.createRapidGroupProtection, me)) refuse(400, 'may not start chats')
  // Whoever asks is taken out here and put first again below, so nobody is in the list twice.
  const others = restrictionFrom(tenant, me, body.ownerRestriction).userIds.filter((id) => id !== me.id)
  if (!others.length) refuse(404, 'nobody to chat with')
  checkChatSize(tenant, others.length + 1)
  // Only two people share one chat. Three or more get a new one each time.
  const existing = others.length === 1 && findChat(tenant, me.id, others[0]!)
  if (existing) {
    // It may be hidden from the list of the person who asks. An existing chat isn't counted as a
    // new group.
    showAgain(tenant, me.id, existing.id)
    return existing
  }
  admitTry(call, 'newGroup')()
  const chat = { ...emptyGroup(newId('g'), me.id), rapid: true, options: optionsFrom(body.options) }
  tenant.groups.set(chat.id, chat)
  noteAct(tenant, me.id, 'rapidCreatedCount')
  const ownerRestriction = { userIds: [me.id, ...others], userGroupIds: [] }
  // All become owners, and the other roles stay empty. `findChat` relies on that, as it looks at
  // owners alone.
  setFirstMembers(tenant, chat, { ...chat, ownerRestriction }, me)
  for (const id of others) hideChat(tenant, id, chat.id) // it can have been opened by mistake
  return chat
}

function findChat(tenant: Tenant, me: Id, other: Id) {
  for (const group of tenant.groups.values()) {
    const { userIds } = group.ownerRestriction
    // The number matters: a chat of three can include both people, but isn't theirs alone.
    if (group.rapid && userIds.length === 2 && userIds.includes(me) && userIds.includes(other)) return group
  }
  return undefined
}

groupService.get('/admin', (call) => {
  const { tenant, me } = signedInAdmin(call)
  const managed = [...tenant.groups.values()].filter((group) => group.managed && isGroupInUse(tenant, group))
  return call.json(managed.map((group) => groupFor(tenant, me, group)))
})

/** Those that members have made. Administrators see that they are there, and nothing of what is in them. */
groupService.get('/admin/other', (call) => {
  const { tenant, me } = signedInAdmin(call)
  // Managed groups are left to the list above, and chats appear in neither, so administrators
  // don't learn of them here.
  const others = [...tenant.groups.values()].filter(({ managed, rapid }) => !managed && !rapid)
  return call.json(others.filter((group) => isGroupInUse(tenant, group)).map((group) => groupFor(tenant, me, group)))
})

groupService.put('/admin/:groupId', async (call) => {
  const body = await bodyOf(call)
  const { tenant, me, group } = managedGroupOf(call)
  setNameAndOptions(group, body, me)
  changeMembers(tenant, group, rolesFrom(tenant, me, body, group), me)
  return call.json(groupFor(tenant, me, group))
})

groupService.put('/admin/:groupId/trash', (call) => {
  const { tenant, me } = signedInAdmin(call)
  const group = tenant.groups.get(call.req.param('groupId'))
  // Groups that members have made can be put in the trash here as well as managed ones.
  if (!group || !isGroupInUse(tenant, group)) return refuse(404, 'no such group')
  if (group.rapid) refuse(400, 'a chat belongs to its people')
  trashGroup(tenant, group, me)
  return call.body(null, 204)
})

groupService.put('/invitation/confirm/code', async (call) => {
  const { userId, code } = await bodyOf(call)
  const { tenant, me } = signedInAs(call, textOf(userId))
  const invitation = invitationsOf(tenant).get(textOf(code))
  const group = tenant.groups.get(invitation?.groupId ?? '')
  // An unknown code, a group that is gone or not in use, and an invitation for somebody else all
  // get the same answer, so it doesn't tell which codes exist.
  if (!group || !isGroupInUse(tenant, group) || invitation?.userId !== me.id) return refuse(404, 'no such invitation')
  // Confirming again while in the group changes nothing and gives the same answer as the first
  // time.
  if (!isMember(tenant, group, me)) {
    // An invitation works once: with a used one, nobody who has left or been removed gets back in.
    if (invitation.isUsed) refuse(404, 'left or removed since')
    const { userIds, userGroupIds } = group.readerRestriction
    // Only the readers are passed, with the new one at the end of a copied list. The other roles
    // aren't part of this change.
    changeMembers(tenant, group, { readerRestriction: { userIds: [...userIds, me.id], userGroupIds } }, me)
  }
  return call.json({ groupId: group.id })
})

// Must stay below `/admin`: Hono takes the first route that fits, and this one would take "admin"
// for the id of a group.
groupService.get('/:groupId', (call) => {
  const { tenant, me, group } = groupOfCall(call)
  return call.json(groupFor(tenant, me, group))
})

groupService.put('/:groupId', async (call) => {
  const body = await bodyOf(call)
  const { tenant, me, group } = ownGroupOfCall(call)
  setNameAndOptions(group, body, me)
  return call.json(groupFor(tenant, me, group))
})

groupService.put('/:groupId/trash', (call) => {
  const { tenant, me, group } = ownGroupOfCall(call)
  if (group.rapid) refuse(400, 'a chat belongs to the others too')
  trashGroup(tenant, group, me)
  return call.body(null, 204)
})

groupService.put('/:groupId/hide', (call) => {
  const { tenant, me, group } = groupOfCall(call)
  if (!group.rapid) refuse(400, 'only chats can be hidden')
  hideChat(tenant, me.id, group.id)
  return call.body(null, 204)
})

groupService.put('/:groupId/member/favorite', async (call) => {
  const { favorite } = await bodyOf(call)
  const { tenant, me, group } = groupOfCall(call)
  // A favourite belongs to one person, so any member may set it. Anything but `true` takes it
  // away.
  setFavorite(tenant, me.id, group.id, favorite === true)
  touch(group)
  return call.json(groupFor(tenant, me, group))
})

groupService.put('/:groupId/member/restriction', async (call) => {
  const body = await bodyOf(call)
  const { tenant, me, group } = groupOfCall(call)
  const { ownerRestriction, ...others } = rolesFrom(tenant, me, body, group)
  // Owners are part of the change only when the request names them. That lets members who may
  // invite others send the remaining roles without touching the owners.
  const roles = body.ownerRestriction ? { ...others, ownerRestriction } : others
  if (!mayChangeMembers(tenant, group, me) || (body.ownerRestriction && !isOwner(tenant, group, me)))
    refuse(400, 'may not change the members')
  // Everything that can refuse the request stands before `changeMembers`, so that no half of it is
  // carried out.
  checkUserGroups(group, roles, me)
  refuseLate(group, body)
  changeMembers(tenant, group, roles, me)
  return call.json(groupFor(tenant, me, group))
})

/**
 * Whether the user may change who is in a group. The people of a chat stay among themselves: somebody new would read
 * what they have written to each other.
 */
const mayChangeMembers = (tenant: Tenant, group: Group, me: User) =>
  !group.rapid && isOwnerOrAllowedAuthor(tenant, group, me, group.options?.groupInvitationByAnyUser)

groupService.delete('/:groupId/member/:userId', (call) => {
  const { tenant, me, group } = groupOfCall(call)
  const userId = call.req.param('userId')
  // Those who may invite can remove others too, but an owner can be removed only by an owner.
  const mayRemove = isOwner(tenant, group, me) || !group.ownerRestriction.userIds.includes(userId)
  // Everybody may take themselves out, even of a chat, where nobody can remove anybody else.
  if (userId !== me.id && !(mayRemove && mayChangeMembers(tenant, group, me))) refuse(400, 'may not remove members')
  // The person loses all three roles at once. User groups stay, so somebody who is also in through
  // one remains a member. That is why the answer at the end asks `isMember` again.
  const roles = eachRole(group, ({ userIds, userGroupIds }) => ({
    userIds: userIds.filter((id) => id !== userId),
    userGroupIds,
  }))
  const hasUserGroups = rolesOf(roles).some(({ userGroupIds }) => userGroupIds.length)
  // Managed groups can do without people, and user groups can still bring some in. Neither needs
  // somebody to take over.
  if (userId === me.id && !group.managed && !hasUserGroups) {
    // Deleted users can't take over.
    const left = membersOf(tenant, { ...group, ...roles })
    // If u1 leaves a group with u4 as its only reader, u4 becomes the owner. If nobody is left,
    // the group goes to the trash with its roles unchanged.
    if (!left.size) {
      trashGroup(tenant, group, me)
      return call.json({ currentUserInGroup: false })
    }
    // Who is left alone takes over.
    if (left.size === 1) roles.ownerRestriction.userIds = [...left]
  }
  changeMembers(tenant, group, roles, me)
  return call.json({ currentUserInGroup: isMember(tenant, group, me) })
})

/** Makes a chat a group; its people stay owners. */
groupService.put('/:groupId/change', async (call) => {
  const body = await bodyOf(call)
  const { tenant, me, group } = ownGroupOfCall(call)
  const mayCreate = isGroupInUse(tenant, { rapid: false }) && mayUse(tenant.properties.createGroupProtection, me)
  if (!group.rapid || !mayCreate) refuse(400, 'may not become a group')
  // Three owners are the fewest with which a chat can become a group.
  if (group.ownerRestriction.userIds.length <= 2) refuse(400, 'the two are among themselves')
  const name = nameFrom(body.name)
  // Must be checked before `rapid` is changed, or a refusal would leave a group without a name.
  if (!name) refuse(400, 'name is missing')
  // Has to come before `setNameAndOptions`, which would keep the old name of a chat and ignore the
  // new one.
  group.rapid = false
  showToAll(tenant, group.id) // only chats can be hidden
  // The group itself serves as the body, so its description and its other options survive. Only
  // name and colour come from the request.
  setNameAndOptions(group, { ...group, name, options: { ...group.options, color: body.color } }, me)
  return call.body(null, 204)
})

/** An invited member who hasn't registered yet, for those who may invite. */
function inviteeOf(call: Call, userId: Id) {
  const { tenant, me, group } = groupOfCall(call)
  // Takes both rights, the one in this group and the one in the organisation. In a chat the first
  // is never given, so nobody is reminded from there.
  if (!mayChangeMembers(tenant, group, me) || !mayInvite(tenant, me)) refuse(400, 'may not invite')
  const user = tenant.users.get(userId)
  // Somebody who is in the organisation but not in this group gets the same answer as an unknown
  // id.
  return user && isMember(tenant, group, user) ? { tenant, user } : refuse(404, 'no such member')
}

groupService.put('/:groupId/invitation/reminder', async (call) => {
  const { userId } = await bodyOf(call)
  const { tenant, user } = inviteeOf(call, textOf(userId))
  remind(tenant, user)
  return call.body(null, 204)
})

groupService.get('/:groupId/member/:userId/invitation/code', (call) => {
  const { tenant, user } = inviteeOf(call, call.req.param('userId'))
  const registration = registrationOf(tenant, user.id)
  // The code is shown only while the registration is open. Without any registration the answer is
  // the same as after a completed one.
  return registration && !registration.completed
    ? call.json({ code: showCode(call, registration) })
    : refuse(404, 'registered already')
})
