/*
 * Builds a demo tenant from its properties, with empty maps that later steps fill in place with
 * people, groups and messages.
 */
import type { Tenant } from '../tenant'

const emptyTenant = (properties: Tenant['properties']): Tenant => ({
  properties,
  users: new Map(),
  userGroups: new Map(),
  groups: new Map(),
  messages: new Map(),
})

export const createTellimora = () =>
  emptyTenant({
    tenantKey: 'tellimora',
    tenantName: 'tellimora',
    appKey: 'tellimora',
    title: 'Tellimora Demo',
    primaryColor: '#0a6c74',
    secondaryColor: '#e2793b',
  })
