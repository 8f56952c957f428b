import { AsyncLocalStorage } from 'node:async_hooks'
import { randomBytes } from 'node:crypto'
import type { Dated, Id, Iso } from '@/shell/records'
import type { TenantProperties } from '@/tenant/TenantProperties'
import type { User, UserGroup } from '@/user/data/User'
import type { ChatMessage, Group } from '@/group/Group'
import { isPlain } from './store/folders'
import { LargeMap } from './store/large'

/** What an organisation has and several services use. What only one service knows stands in its own records, see below. */
export interface Tenant {
  properties: TenantProperties & { tenantKey: string }
  /** Sign-ins are refused, as for an organisation of another environment. */
  otherEnvironment?: boolean
  /** It began empty: nobody in it is made up. */
  isOwn?: boolean
  users: Map<Id, User>
  userGroups: Map<Id, UserGroup>
  groups: Map<Id, Group>
  /** Oldest first, by group. */
  messages: Map<Id, LargeMap<ChatMessage>>
  /** What single services keep, see `ownRecords`. */
  own: Record<string, unknown>
}

const creators = new Map<string, (tenant: Tenant) => unknown>()

/**
 * Records that one service keeps for each tenant: `const badgesOf = ownRecords('badges', () => new Map<Id, UserBadges>())`,
 * then `badgesOf(tenant)`. They outlive the process as the tenant does, so they are data only: no functions, no classes.
 */
export function ownRecords<T>(name: string, create: (tenant: Tenant) => T) {
  creators.set(name, create)
  return (tenant: Tenant) => (name in tenant.own ? tenant.own[name] : (tenant.own[name] = create(tenant))) as T
}

/** Gives a tenant of an earlier run what this version has more. */
export function completeRecords(tenant: Tenant) {
  for (const [name, create] of creators)
    if (name in tenant.own) tenant.own[name] = completed(tenant.own[name], create(tenant))
}

/** Records can have become so many since that they are kept in another way. */
function completed(held: unknown, created: unknown): unknown {
  if (created instanceof LargeMap && held instanceof Map && !(held instanceof LargeMap)) return new LargeMap(held)
  if (!isPlain(held) || !isPlain(created)) return held
  for (const [part, value] of Object.entries(created)) held[part] = part in held ? completed(held[part], value) : value
  return held
}

/** Puts what somebody has chosen, such as a favourite, into a set, or takes it out. */
export const choose = (chosen: Set<string>, name: string, isChosen: boolean) =>
  void (isChosen ? chosen.add(name) : chosen.delete(name))

/** What one service needs for each tenant besides data, such as functions: each start of the process makes it anew. */
export function ownParts<T>(create: (tenant: Tenant) => T) {
  const all = new WeakMap<Tenant, T>()
  return (tenant: Tenant) => {
    if (!all.has(tenant)) all.set(tenant, create(tenant))
    return all.get(tenant)!
  }
}

/** What other services do when something happens in a tenant: they `add` it, and whoever knows of it `tell`s them. */
export function ownFollowers<Facts extends unknown[]>() {
  const followersOf = ownParts(() => new Set<(...facts: Facts) => void>())
  return {
    add: (tenant: Tenant, follow: (...facts: Facts) => void) => void followersOf(tenant).add(follow),
    tell: (tenant: Tenant, ...facts: Facts) => followersOf(tenant).forEach((follow) => follow(...facts)),
  }
}

/** A record's next `lastModified`: later than the one it has, even within the same millisecond. */
export function touch(record: Dated): asserts record is { lastModified: Iso } {
  const last = Date.parse(record.lastModified ?? '')
  record.lastModified = new Date(Math.max(now(), Number.isNaN(last) ? 0 : last + 1)).toISOString()
}

export interface Clock {
  /** How far tests have moved the time, in milliseconds. */
  shift: number
}

const clocks = new AsyncLocalStorage<Clock>()
/** Runs a server's work, and every timer that it starts, by that server's clock. */
export const withClock = <T>(clock: Clock, work: () => T) => clocks.run(clock, work)
/** The back end's time; tests move it. */
export const now = () => Date.now() + (clocks.getStore()?.shift ?? 0)

let lastId = 0
export const lastIdGiven = () => lastId
/** Those that were given last may not have been kept, but clients know them. */
const MAYBE_GIVEN = 100_000
export const giveIdsAfter = (last: number) => void (lastId = Math.max(lastId, last + MAYBE_GIVEN))
/** A new id: letters and digits only. */
export const newId = (prefix: string) => `${prefix}n${(++lastId).toString(36)}`
/**
 * An id that nobody can guess, for what needs no sign-in, and for people: whoever went through their ids would read the whole
 * directory. It doesn't tell when it was given either, as the others do by
 * their order.
 */
export const secretId = (prefix = '') => prefix + randomBytes(16).toString('hex')
