import type { Id, Ms } from '@/shell/records'
import type { User } from '@/user/data/User'
import { isPlain } from './store/folders'
import { ownFollowers, ownRecords, type Tenant } from './tenant'

/** Deleted people by their ids, as they were. */
export type Gone = ReadonlyMap<Id, Readonly<User>>

const followers = ownFollowers<[Gone]>()
/**
 * For whoever keeps words, files or addresses of people under other names than their ids: they go with the person. What
 * people wrote to others stays.
 */
export const onForgotten = followers.add

/** The moment by the clock of the files: those that were begun before may still have words of somebody. */
const lastOf = ownRecords('forgotten', (): { at: Ms } => ({ at: 0 }))
export const lastForgotten = (tenants: Iterable<Tenant>) =>
  Math.max(0, ...Array.from(tenants, (tenant) => lastOf(tenant).at))

/** Takes out what single services keep under somebody's id, as "u1", "u1 g1" or "user u1", or as that person's by `userId`. */
function dropNamed(records: unknown, gone: Gone) {
  if (records instanceof Map || records instanceof Set) {
    for (const [name, record] of records.entries() as Iterable<[string, { userId?: Id } | undefined]>)
      if ([...name.split(' '), record?.userId ?? ''].some((id) => gone.has(id))) records.delete(name)
  } else if (isPlain(records)) for (const part of Object.values(records)) dropNamed(part, gone)
}

/** False for deleted people of whom only the id is left. */
export const isKnown = (user: User) => Object.keys(user).length > 2

/**
 * Leaves nothing of deleted people but their ids, under which others find what they wrote. To be called when somebody was
 * deleted; of many who leave together, once.
 */
export function forgetDeleted(tenant: Tenant) {
  const deleted = [...tenant.users.values()].filter(({ state }) => state === 'DELETED')
  const known = deleted.filter(isKnown)
  if (!known.length) return
  const gone: Gone = new Map(known.map((user) => [user.id, user]))
  followers.tell(tenant, gone)
  dropNamed(tenant.own, gone)
  for (const { id, state } of known) tenant.users.set(id, { id, state } as User)
  lastOf(tenant).at = Date.now()
}
