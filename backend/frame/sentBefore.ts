import type { Id } from '@/shell/records'
import type { User } from '@/user/data/User'
import { textOf } from './call'
import { ownRecords, type Tenant } from './tenant'

/**
 * Remembers what clients have created, by their own numbers for it: sent again after a lost answer, it stays one. Who has
 * created a record may have lost it since, so the caller checks the right to change it as for anybody.
 */
export function createdByClients(kind: string) {
  const idsOf = ownRecords(`${kind} by cmId`, () => new Map<string, Id>())
  const keyOf = (user: User, cmId: unknown) => `${user.id} ${textOf(cmId)}`
  return {
    find: (tenant: Tenant, user: User, cmId: unknown) => idsOf(tenant).get(keyOf(user, cmId)),
    note(tenant: Tenant, user: User, cmId: unknown, id: Id) {
      if (textOf(cmId)) idsOf(tenant).set(keyOf(user, cmId), id)
    },
  }
}
