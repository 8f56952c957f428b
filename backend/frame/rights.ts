import type { Dated, Id, Protection, Restriction } from '@/shell/records'
import type { User, UserGroup } from '@/user/data/User'
import { recordOf, textsOf, type Sent } from './call'
import { noteEdit } from './edits'
import { onForgotten } from './forgotten'
import { isGroupInUse } from './switches'
import { ownParts, type Tenant } from './tenant'

/** Whether a user belongs to a user group, by name or by the own profile as it is now. */
export function isInUserGroup(group: UserGroup | undefined, user: User) {
  if (!group || user.state === 'DELETED') return false
  return group.everybody || group.additionalUserIds.includes(user.id) || matchesVisibility(group.userVisibility, user)
}

/**
 * Whether a user's profile matches: all named fields must, one of the options each is enough. Without any field nobody
 * matches.
 */
export function matchesVisibility(visibility: Record<string, Id[]> | undefined, user: User) {
  const fields = Object.entries(visibility ?? {}).filter(([, options]) => options.length)
  return fields.length > 0 && fields.every(([field, options]) => holdsOption(user, field, options))
}

/** Whether a user holds one of the options in a field such as "custom2". */
export function holdsOption(user: User, field: string, options: Id[]) {
  const held = (user as unknown as Record<string, unknown>)[field]
  return typeof held === 'string' && held.split(',').some((option) => options.includes(option))
}

/** Whether a restriction names the user, directly or through a user group. */
export function isIn(tenant: Tenant, restriction: Restriction | undefined | null, user: User) {
  if (!restriction || user.state === 'DELETED') return false
  return (
    restriction.userIds.includes(user.id) ||
    restriction.userGroupIds.some((id) => isInUserGroup(tenant.userGroups.get(id), user))
  )
}

/** Everybody whom a restriction names. User groups count through those who are in them now, deleted users don't. */
export function userIdsOf(tenant: Tenant, restriction: Restriction | undefined | null, ids = new Set<Id>()) {
  for (const id of restriction?.userIds ?? []) if (isPresent(tenant, id)) ids.add(id)
  for (const groupId of restriction?.userGroupIds ?? []) {
    const group = tenant.userGroups.get(groupId)
    for (const user of tenant.users.values()) if (isInUserGroup(group, user)) ids.add(user.id)
  }
  return ids
}

/** Neither deleted nor locked out. */
export const isHere = (user: User | undefined): user is User => Boolean(user?.enabled) && user?.state !== 'DELETED'

export function isPresent(tenant: Tenant, userId: Id) {
  const user = tenant.users.get(userId)
  return user !== undefined && user.state !== 'DELETED'
}

/** Whether a protected function is open to the user: an empty protection is open to everybody. */
export function mayUse(protection: Protection | undefined, user: User) {
  if (!protection?.length || user.admin) return true
  return protection.includes('SUPERIOR') && user.superior
}

export interface Claims {
  id: Id
  alias: string
  roles: string[]
  /** A code for the right and the object's id, such as "O#g1". */
  permissions: string[]
}

/**
 * Reads a restriction that a client has sent. Whom the organisation doesn't have is left out, and so are user groups that
 * the sender can't choose, unless the changed record names them already.
 */
export function restrictionFrom(
  tenant: Tenant,
  me: User | undefined,
  value: unknown,
  record?: Partial<Roles>,
): Restriction {
  const { userIds, userGroupIds } = recordOf(value)
  const named = new Set(record && rolesOf(record).flatMap(({ userGroupIds: ids }) => ids))
  const mayName = (id: Id) => {
    const group = tenant.userGroups.get(id)
    return group !== undefined && (named.has(id) || (me !== undefined && mayUse(group.readProtection, me)))
  }
  return {
    userIds: [...userIdsOf(tenant, { userIds: textsOf(userIds), userGroupIds: [] })],
    userGroupIds: [...new Set(textsOf(userGroupIds))].filter(mayName),
  }
}

/** Reads who is to have which role in a record. */
export const rolesFrom = (tenant: Tenant, me: User, sent: Sent, record?: Partial<Roles>) => ({
  readerRestriction: restrictionFrom(tenant, me, sent.readerRestriction, record),
  authorRestriction: restrictionFrom(tenant, me, sent.authorRestriction, record),
  ownerRestriction: restrictionFrom(tenant, me, sent.ownerRestriction, record),
})

/** A record whose owners, authors and readers have rights of their own. Some have readers only. */
export interface Shared {
  id: Id
  ownerRestriction?: Restriction
  authorRestriction?: Restriction
  readerRestriction: Restriction
  /** Tells chats from groups; other records are neither. */
  rapid?: boolean
  /** The record is shown; only some kinds can be switched off for everybody. */
  activeInInternalArea?: boolean
}
export type Roles = Required<Pick<Shared, 'readerRestriction' | 'authorRestriction' | 'ownerRestriction'>>
type Codes = [owner: string | undefined, author: string | undefined, reader: string]

interface SharedKind {
  codes: Codes
  records: ReadonlyMap<Id, Shared>
  /** The switch of the organisation without which nobody uses them. Groups and chats have one each. */
  neededSwitch?: 'calendarEnabled' | 'mapEnabled'
}

const sharedOf = ownParts((tenant): SharedKind[] => [{ codes: ['O', 'GA', 'M'], records: tenant.groups }])

/** Whoever edits a record would else find a row for everybody who has ever left, and the app counts them among its readers. */
function dropDeleted(tenant: Tenant, records: ReadonlyMap<Id, Partial<Roles> & Dated>) {
  const isHeld = (id: Id) => isPresent(tenant, id)
  for (const record of records.values()) {
    const roles = rolesOf(record).filter(({ userIds }) => !userIds.every(isHeld))
    for (const role of roles) role.userIds = role.userIds.filter(isHeld)
    if (roles.length) noteEdit(record)
  }
}

/** Lets people go from the roles of a kind of records when they are deleted. */
export function letDeletedGo(tenant: Tenant, records: ReadonlyMap<Id, Partial<Roles> & Dated>) {
  dropDeleted(tenant, records) // earlier versions have kept them
  onForgotten(tenant, () => dropDeleted(tenant, records))
}

/** Brings the rights for a kind of records into the tokens, and lets go of people who are deleted. */
export function addRights(
  tenant: Tenant,
  codes: Codes,
  records: ReadonlyMap<Id, Shared & Dated>,
  neededSwitch?: SharedKind['neededSwitch'],
) {
  sharedOf(tenant).push({ codes, records, neededSwitch })
  letDeletedGo(tenant, records)
}

/** Whether a record fits among those that the organisation uses: what is switched off gives nobody a view of others. */
const someInUse = (tenant: Tenant, fits: (record: Shared, isGroup: boolean) => boolean) =>
  sharedOf(tenant).some(
    ({ records, neededSwitch }) =>
      (!neededSwitch || tenant.properties[neededSwitch]) &&
      [...records.values()].some((record) => isGroupInUse(tenant, record) && fits(record, records === tenant.groups)),
  )

/**
 * What the user's token says: roles, and the rights for every record that has owners, authors or readers. Those of mere
 * readers come first, beginning with members of groups: clients need them least.
 */
export function claimsOf(tenant: Tenant, user: User): Claims {
  const [reading, writing]: [string[], string[]] = [[], []]
  for (const { codes, records } of sharedOf(tenant))
    for (const record of records.values()) {
      if (record.activeInInternalArea === false) continue // clients look anew when a right comes or goes
      const [owner, author, reader] = codes
      if (owner && isIn(tenant, record.ownerRestriction, user)) writing.push(`${owner}#${record.id}`)
      if (author && isIn(tenant, record.authorRestriction, user)) writing.push(`${author}#${record.id}`)
      if (isIn(tenant, record.readerRestriction, user)) reading.push(`${reader}#${record.id}`)
    }
  const roles = [...(user.admin ? ['ADMIN'] : []), ...(user.superior ? ['SUPERIOR'] : [])]
  return { id: user.id, alias: user.alias ?? '', roles, permissions: [...reading, ...writing] }
}

/** The people of a record by their roles, the lowest first. */
export const rolesOf = ({ readerRestriction, authorRestriction, ownerRestriction }: Partial<Roles>) =>
  [readerRestriction, authorRestriction, ownerRestriction].flatMap((role) => role ?? [])
const writersOf = ({ authorRestriction, ownerRestriction }: Partial<Roles>) =>
  rolesOf({ authorRestriction, ownerRestriction })

/** Whether somebody owns a record and chooses its people. Those of a chat stay as they are. */
export const ownsAny = (tenant: Tenant, user: User) =>
  someInUse(tenant, ({ rapid, ownerRestriction }) => !rapid && isIn(tenant, ownerRestriction, user))

/**
 * Whether the user may know who is in a user group: one to choose from, for those who choose people, or one that has a role in a
 * record whose people the user sees. Members of a group see each other; elsewhere only owners and authors see the readers, who
 * can be everybody.
 */
export function seesUserGroup(tenant: Tenant, user: User, groupId: Id, choosesPeople: boolean) {
  const group = tenant.userGroups.get(groupId)
  if (!group) return false
  if (choosesPeople && mayUse(group.readProtection, user)) return true
  return someInUse(tenant, (each, isGroup) => {
    const seeing = isGroup ? rolesOf(each) : writersOf(each)
    const isNamedHere = rolesOf(each).some(({ userGroupIds }) => userGroupIds.includes(groupId))
    return isNamedHere && seeing.some((role) => isIn(tenant, role, user))
  })
}

type Wins = (me: User, other: User) => boolean
const otherWinsOf = ownParts(() => new Set<Wins>())
/** Brings in what else than roles and shared records somebody can win by signing in as another user. */
export const addWins = (tenant: Tenant, wins: Wins) => void otherWinsOf(tenant).add(wins)

/** By their readers' codes: who reads calendars, maps and links is no secret. */
const closedKinds = ['M', 'CV']

/**
 * Whether somebody would win a role, a right, a personal document, a closed group or a closed channel by signing in as
 * another user. Chats don't count, nor what everybody with such a profile has by a user group.
 */
export function wouldWin(tenant: Tenant, me: User, other: User) {
  if (me.admin) return false
  if (other.admin || (other.superior && !me.superior)) return true
  if ([...otherWinsOf(tenant)].some((wins) => wins(me, other))) return true
  return sharedOf(tenant).some(({ codes: [, , reader], records }) =>
    [...records.values()].some((each) => {
      if (each.rapid) return false
      const roles = closedKinds.includes(reader) ? rolesOf(each) : writersOf(each)
      const highest = roles.findLastIndex((role) => isNamed(tenant, role, other))
      return highest >= 0 && !roles.slice(highest).some((role) => isIn(tenant, role, me))
    }),
  )
}

/** Whether a restriction names the user, and not only everybody with such a profile. */
export const isNamed = (tenant: Tenant, restriction: Restriction | undefined | null, { id }: User) =>
  Boolean(
    restriction?.userIds.includes(id) ||
    restriction?.userGroupIds.some((groupId) => tenant.userGroups.get(groupId)?.additionalUserIds.includes(id)),
  )
