/*
 * Fills a tenant with numbered groups owned by u1 that differ in name, colour, age and one reader.
 */
import type { Group } from '../../app/components/group/Group'
import { now, type Tenant } from '../tenant'

/** Plain groups, to try long lists. */
export function addMoreGroups(tenant: Tenant, count: number) {
  // The spread below copies only the outer object, so the groups share these two arrays: replace
  // them, don't push into them.
  const nobody = { userIds: [], userGroupIds: [] }
  for (let n = 1; n <= count; n++) {
    // Each group is an hour older than the one before.
    const creationDate = now() - n * 3600_000
    const createdAt = new Date(creationDate).toISOString()
    // The third reader stays within u16 to u85: n = 69 gives u85, n = 70 gives u16.
    const group: Group = {
      id: `gx${n}`,
      name: `Team ${n}`,
      description: '',
      options: {
        color: String(n % 7),
        messageCreateByOwnerOnly: false,
        groupInvitationByAnyUser: false,
        eventCreationByAnyUser: false,
      },
      readerRestriction: { userIds: ['u2', 'u4', `u${16 + (n % 70)}`], userGroupIds: [] },
      authorRestriction: { ...nobody },
      ownerRestriction: { userIds: ['u1'], userGroupIds: [] },
      rapid: false,
      managed: false,
      favorite: false,
      createdAt,
      creationDate,
      createdBy: 'u1',
      lastModifiedBy: 'u1',
      lastModified: createdAt,
    }
    tenant.groups.set(group.id, group)
  }
}
