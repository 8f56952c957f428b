/*
 * Adds groups owned by u1, the first an hour old and each further one an hour older. Their ids
 * start at gx1 each time, so a second call replaces them.
 */
import { now, type Tenant } from '../../frame/tenant'
import { newGroup } from './groups'

/** Plain groups, to try long lists. */
export function addMoreGroups(tenant: Tenant, count: number) {
  for (let n = 1; n <= count; n++) {
    const creationDate = now() - n * 3600_000
    const createdAt = new Date(creationDate).toISOString()
    const people = { owners: 'u1', members: `u2 u4 u${16 + (n % 70)}` }
    const dates = { creationDate, createdAt, lastModified: createdAt }
    const group = newGroup(`gx${n}`, `Team ${n}`, String(n % 7), people, dates)
    tenant.groups.set(group.id, group)
  }
}
