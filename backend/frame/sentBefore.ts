import type { Dated, Id, Iso } from '@/shell/records'
import type { User } from '@/user/data/User'
import { textOf } from './call'
import { lastEditOf } from './edits'
import { LargeMap } from './store/large'
import { ownRecords, type Tenant } from './tenant'

/**
 * Remembers what clients have created, by their own numbers for it: sent again after a lost answer, it stays one. Who has
 * created a record may have lost it since, so the caller checks the right to change it as for anybody.
 */
export function createdByClients(kind: string) {
  const idsOf = ownRecords(`${kind} by cmId`, () => new LargeMap<Id>())
  /** The last edit of each record when its creator had sent it. */
  const editsOf = ownRecords(`${kind} as created`, () => new LargeMap<Iso | undefined>())
  const keyOf = (user: User, cmId: unknown) => `${user.id} ${textOf(cmId)}`
  return {
    find: (tenant: Tenant, user: User, cmId: unknown) => idsOf(tenant).get(keyOf(user, cmId)),
    /**
     * Whether the record was edited after its creation. It stays as it is then: until that, words that the creator has
     * corrected before sending it again hold.
     */
    isEdited: (tenant: Tenant, user: User, cmId: unknown, record: Dated, part?: object) =>
      editsOf(tenant).get(keyOf(user, cmId)) !== lastEditOf(record, part),
    /** To be called when the record has been written. `part`: it stands in a larger one, as for `noteEdit`. */
    note(tenant: Tenant, user: User, cmId: unknown, id: Id, record: Dated, part?: object) {
      if (!textOf(cmId)) return
      idsOf(tenant).set(keyOf(user, cmId), id)
      editsOf(tenant).set(keyOf(user, cmId), lastEditOf(record, part))
    },
  }
}
