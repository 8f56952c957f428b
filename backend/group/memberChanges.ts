import type { Id, Restriction } from '@/shell/records'
import type { User } from '@/user/data/User'
import type { Group } from '@/group/Group'
import { messagesOf } from '../chat/messages'
import { postSystemMessage, type MemberKind } from '../chat/systemMessages'
import { forgetInFeeds } from '../document/feeds'
import { dropFilesOfGroup, filesOfGroup } from '../document/files'
import { refuse } from '../frame/call'
import { noteEdit } from '../frame/edits'
import { isKnown } from '../frame/forgotten'
import { inSlices } from '../frame/inSlices'
import { membersOf } from '../frame/membership'
import { rolesOf, userIdsOf, type Roles } from '../frame/rights'
import { ownFollowers, ownRecords, type Tenant } from '../frame/tenant'
import { changedByItself } from '../frame/unattended'
import { forgetTop, newsOf, raiseBadge, raiseGroupBadge, noteOpened } from '../notification/badges'
import { onDeletedUserGroup } from '../user/userGroups'
import { adminWhoEnded, canSignIn, onChangedAccount } from '../user/users'
import { endInvitations } from './invitations'

/** The roles of a group as `change` leaves the people of each. */
export const eachRole = (roles: Roles, change: (people: Restriction) => Restriction): Roles => ({
  readerRestriction: change(roles.readerRestriction),
  authorRestriction: change(roles.authorRestriction),
  ownerRestriction: change(roles.ownerRestriction),
})

/** Gives everybody one role, the highest that was given. */
function oneRoleEach({ readerRestriction, authorRestriction, ownerRestriction }: Roles): Roles {
  const without = (restriction: Restriction, ...higher: Restriction[]) => {
    const taken = new Set(higher.flatMap(({ userIds }) => userIds))
    return { ...restriction, userIds: restriction.userIds.filter((id) => !taken.has(id)) }
  }
  return {
    readerRestriction: without(readerRestriction, authorRestriction, ownerRestriction),
    authorRestriction: without(authorRestriction, ownerRestriction),
    ownerRestriction,
  }
}

/** Gives a new group its members. It isn't open anywhere yet, so nobody needs a line about it. */
export function setFirstMembers(tenant: Tenant, group: Group, roles: Roles, by: User) {
  Object.assign(group, oneRoleEach(roles))
  for (const id of membersOf(tenant, group)) if (id !== by.id) noteOpened(tenant, id, group.id, false)
}

const changes = ownFollowers<[Id]>()
/** Tells whoever keeps something of a group that goes by who is in it. */
export const onChangedMembers = changes.add

/** Changes who is in a group and tells everybody concerned, by lines in the chat and badges. */
export function changeMembers(tenant: Tenant, group: Group, roles: Partial<Roles>, by: User) {
  const ownersBefore = userIdsOf(tenant, group.ownerRestriction)
  const wanted = { ...group, ...oneRoleEach({ ...group, ...roles }) }
  if (!group.managed && !userIdsOf(tenant, wanted.ownerRestriction).size) refuse(400, 'a group needs an owner')
  const ownerRestriction = withHeir(tenant, wanted, wanted.ownerRestriction, { ownersBefore })
  const changed = oneRoleEach({ ...wanted, ownerRestriction })

  const [before, after] = [membersOf(tenant, group), membersOf(tenant, { ...group, ...changed })]
  const added = [...after].filter((id) => !before.has(id))
  const removed = [...before].filter((id) => !after.has(id))
  const owners = userIdsOf(tenant, changed.ownerRestriction)
  const promoted = group.rapid ? [] : [...owners].filter((id) => !ownersBefore.has(id))
  const named = new Set([...namedIn(group), ...namedIn(changed)])
  for (const id of added) noteOpened(tenant, id, group.id, false)
  // Only those who are named are news: one of a whole user group would seem to have come alone.
  const news: (() => void)[] = []
  for (const id of announced(added, named)) {
    const tell = announceMember(tenant, group, id, by.id, added)
    if (named.has(id)) news.push(tell)
  }
  // Who has left gives no role, and a group that falls to somebody is news for them, too.
  const hasFallen = !group.managed && promoted.includes(by.id)
  const giver = canSignIn(by) && !hasFallen ? by.id : undefined
  for (const id of announced(promoted, named)) {
    postMemberLine(tenant, group, 'GROUP_ADMIN_ADDED', id, by.id)
    if (named.has(id)) news.push(() => raiseGroupBadge(tenant, group.id, 'memberAdminNew', id, giver, added))
  }
  for (const id of announced(removed, named)) postMemberLine(tenant, group, 'GROUP_MEMBER_REMOVED', id, by.id)
  // Those who lose the group hear of that, and of nothing later.
  Object.assign(group, changed, { lastModifiedBy: by.id })
  noteEdit(group)
  for (const id of promoted) forgetInFeeds(tenant, id, group.id) // owners see more of the documents
  if (added.length || removed.length) changes.tell(tenant, group.id)
  forgetTop(tenant, 'group', group.id, removed)
  forgetGroup(tenant, group.id, removed)
  // A hundred people who come at once are news for everybody in the group.
  inSlices(
    news,
    (tell) => tell(),
    () => changedByItself.tell(tenant),
    () => tenant.groups.has(group.id),
  )
}

const namedIn = (roles: Roles) => rolesOf(roles).flatMap(({ userIds }) => userIds)

/** So many people are each told of; of more nobody would read the lines. */
const MOST_LINES = 100

/**
 * A user group or a search can bring thousands at once: one line is enough then to make open clients load the members
 * anew.
 */
function announced(ids: Id[], named: Set<Id>) {
  const chosen = ids.filter((id) => named.has(id))
  return chosen.length && chosen.length <= MOST_LINES ? chosen : ids.slice(0, 1)
}

const postMemberLine = (tenant: Tenant, { id }: Group, type: MemberKind, memberId: Id, by: Id) =>
  postSystemMessage(tenant, id, { type, value: { memberId, lastModifiedBy: by } })

/** Writes the line about a new member. What it returns tells those by badges who haven't come along. */
function announceMember(tenant: Tenant, group: Group, userId: Id, by: Id, newcomers: Id[]) {
  const isRegistered = tenant.users.get(userId)?.state === 'CONFIRMED'
  if (isRegistered) postMemberLine(tenant, group, 'GROUP_INVITATION_JOINED', userId, by)
  else postSystemMessage(tenant, group.id, { type: 'GROUP_INVITATION', value: { userId, invitedFromUserWithId: by } })
  return () => {
    // In a chat nobody is new: it has had its people from the start.
    if (!group.rapid) raiseGroupBadge(tenant, group.id, 'memberNew', userId, by, newcomers)
  }
}

/**
 * To be called when an invited person has registered: tells who runs the groups that have waited. In the first weeks the others
 * would hear of hundreds who have stood among the members all along.
 */
export function announceRegistered(tenant: Tenant, user: User) {
  for (const group of tenant.groups.values())
    if (namedIn(group).includes(user.id)) {
      postMemberLine(tenant, group, 'GROUP_INVITATION_JOINED', user.id, user.id)
      const told = group.rapid ? [] : userIdsOf(tenant, group.ownerRestriction)
      raiseBadge(tenant, told, { topType: 'group', topId: group.id, key: 'memberNew', id: user.id, by: user.id })
      addOwner(tenant, group)
    }
}

/** Nobody who means it leaves more groups behind in which nothing was ever written. */
const MOST_UNUSED = 20

/** Somebody can have filled everybody's list with groups: they go with the account, since no administrator sees them all. */
function dropUnused(tenant: Tenant, maker: User) {
  const unused = [...tenant.groups.values()].filter(
    ({ id, managed, createdBy }) =>
      createdBy === maker.id && !managed && !messagesOf(tenant, id).length && !filesOfGroup(tenant, id).length,
  )
  if (unused.length > MOST_UNUSED) for (const group of unused) trashGroup(tenant, group, maker)
}

/**
 * Looks after groups whose last owner was deleted or deactivated, which nobody could manage: somebody else takes over. Who was
 * deactivated can come back, and stays an owner.
 */
export function startGroups(tenant: Tenant) {
  // Earlier versions have kept them.
  const isForgotten = (id: Id) => !isKnown(tenant.users.get(id) ?? ({} as User))
  for (const group of tenant.groups.values()) dropDeleted(tenant, group, isForgotten)
  // Its people stay where they were by it: whoever deletes it sees only managed groups.
  onDeletedUserGroup(tenant, (isNamedIn, keepPeople) => {
    for (const group of tenant.groups.values()) {
      if (!rolesOf(group).some(isNamedIn)) continue
      Object.assign(group, oneRoleEach(eachRole(group, keepPeople)))
      noteEdit(group)
    }
  })
  onChangedAccount(tenant, (user) => {
    if (user.state === 'DELETED') dropUnused(tenant, user)
    for (const group of tenant.groups.values()) {
      const isNamedHere = namedIn(group).includes(user.id)
      if (user.state === 'DELETED') {
        if (!group.rapid && group.ownerRestriction.userIds.includes(user.id)) replaceOwner(tenant, group, user)
        dropDeleted(tenant, group, (id) => id === user.id)
        if (isNamedHere) changes.tell(tenant, group.id)
      } else if (!user.enabled) {
        if (userIdsOf(tenant, group.ownerRestriction).has(user.id)) addOwner(tenant, group, user)
      } else if (isNamedHere) {
        letStandInGo(tenant, group, user)
        addOwner(tenant, group) // there may have been nobody to take over until now
      }
    }
  })
}

/**
 * Deleted people are no members any more, while a chat still tells with whom it was. The last owner is known until somebody can
 * take over.
 */
function dropDeleted(tenant: Tenant, group: Group, isDeleted: (id: Id) => boolean) {
  const { readerRestriction, authorRestriction } = group
  if (group.rapid || ![...readerRestriction.userIds, ...authorRestriction.userIds].some(isDeleted)) return
  const present = (people: Restriction) => ({ ...people, userIds: people.userIds.filter((id) => !isDeleted(id)) })
  Object.assign(group, {
    readerRestriction: present(readerRestriction),
    authorRestriction: present(authorRestriction),
  })
  noteEdit(group)
}

interface Heirs {
  /** They may have stepped down for somebody who is still to register. */
  ownersBefore?: ReadonlySet<Id>
  /** Has sent the last owner away, and can give the role on to the right one: a member would get it by chance. */
  admin?: User
}

/**
 * The owners with somebody who takes over when none of them can sign in: one of the last owners, the administrator unless only one
 * member is left, then a member, those with extended rights and administrators first.
 */
function withHeir(tenant: Tenant, group: Group, owners: Restriction, { ownersBefore, admin }: Heirs = {}): Restriction {
  const canRun = (userId: Id) => canSignIn(tenant.users.get(userId)!)
  if (group.managed || [...userIdsOf(tenant, owners)].some(canRun)) return owners
  const readers = [...userIdsOf(tenant, group.readerRestriction)]
  const administrators = readers.filter((userId) => tenant.users.get(userId)!.admin)
  const others = new Set([...userIdsOf(tenant, group.authorRestriction), ...administrators, ...readers])
  const able = [...others].filter(canRun)
  const sender = able.length > 1 ? admin?.id : undefined
  const heir = able.find((userId) => ownersBefore?.has(userId)) ?? sender ?? able[0]
  return heir ? { ...owners, userIds: [...owners.userIds, heir] } : owners
}

function addOwner(tenant: Tenant, group: Group, leaver = tenant.users.get(group.ownerRestriction.userIds[0]!)!) {
  if (group.rapid) return
  const admin = adminWhoEnded(tenant, leaver)
  const ownerRestriction = withHeir(tenant, group, group.ownerRestriction, { admin })
  if (ownerRestriction === group.ownerRestriction) return
  const heir = ownerRestriction.userIds.at(-1)!
  if (!membersOf(tenant, group).has(heir)) standInsOf(tenant).add(`${leaver.id} ${group.id} ${heir}`)
  changeMembers(tenant, group, { ownerRestriction }, admin ?? leaver)
}

/** Who has come into groups in place of a deactivated owner, as "owner group stand-in". */
const standInsOf = ownRecords('standIns', () => new Set<string>())

/** Somebody can be deactivated by mistake: who has come in their place leaves again, unless they have opened the group. */
function letStandInGo(tenant: Tenant, group: Group, owner: User) {
  const { userIds, userGroupIds } = group.ownerRestriction
  const isLeaving = (id: Id) =>
    standInsOf(tenant).delete(`${owner.id} ${group.id} ${id}`) && !newsOf(tenant, id).top('group', group.id).groupSeen
  const left = userIds.filter((id) => !isLeaving(id))
  if (left.length === userIds.length || !left.includes(owner.id)) return
  changeMembers(tenant, group, { ownerRestriction: { userIds: left, userGroupIds } }, owner)
}

function replaceOwner(tenant: Tenant, group: Group, owner: User) {
  const { ownerRestriction, readerRestriction } = group
  const others = { ...ownerRestriction, userIds: ownerRestriction.userIds.filter((id) => id !== owner.id) }
  const admin = adminWhoEnded(tenant, owner)
  const owners = withHeir(tenant, group, others, { admin })
  if (!group.managed && !userIdsOf(tenant, owners).size) return
  const readers = { ...readerRestriction, userIds: [...readerRestriction.userIds, owner.id] }
  changeMembers(tenant, group, { ownerRestriction: owners, readerRestriction: readers }, admin ?? owner)
}

function forgetGroup(tenant: Tenant, groupId: Id, removed: Iterable<Id>) {
  for (const userId of removed) {
    forgetInFeeds(tenant, userId, groupId)
    endInvitations(tenant, userId, groupId)
  }
}

/** Deletes a group for everybody. */
export function trashGroup(tenant: Tenant, group: Group, by: User) {
  postSystemMessage(tenant, group.id, { type: 'GROUP_TRASHED', value: { lastModifiedBy: by.id } })
  const members = membersOf(tenant, group)
  tenant.groups.delete(group.id)
  tenant.messages.delete(group.id)
  dropFilesOfGroup(tenant, group.id)
  forgetTop(tenant, 'group', group.id)
  forgetGroup(tenant, group.id, members)
}
