import type { Tenant } from '../tenant'
import { addBadges } from './badges'
import { addGroups } from './groups'
import { addMessages } from './messages'
import { createTellimora } from './tenants'
import { addUsers } from './users'

export interface DemoOptions {
  /** For all demo users; a random one when it is left out. */
  password?: string
}

/** The demo organisations by key, with everything that they hold at the start. */
export function createTenants(_options: DemoOptions = {}): Map<string, Tenant> {
  const tellimora = createTellimora()
  addUsers(tellimora)
  addGroups(tellimora)
  addMessages(tellimora)
  addBadges(tellimora)
  return new Map([[tellimora.properties.tenantKey, tellimora]])
}
