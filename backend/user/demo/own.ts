import type { Tenant } from '../../frame/tenant'
import { everybodyGroup } from '../userGroups'
import { displayName, newUser } from '../users'

/** Whoever begins with an empty organisation. Name and address are theirs to change. */
const firstAdmin = { id: 'u1', firstname: 'Alex', lastname: 'Admin', username: 'admin@demo.example' }

export function addFirstAdmin(tenant: Tenant) {
  const alias = displayName(firstAdmin.firstname, firstAdmin.lastname)
  // The app speaks their browser's language until they choose one.
  tenant.users.set(firstAdmin.id, newUser({ ...firstAdmin, alias, admin: true, language: undefined }))
  tenant.userGroups.set('ug1', everybodyGroup('ug1'))
}
