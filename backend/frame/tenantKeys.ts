import { settingsFor } from '@/shell/settings'
import type { Tenant } from './tenant'

/** The organisation with which everything begins. Apps whose settings have keys of their own know it by these. */
const FIRST = 'tellimora'
const { serverAppKey: appKey, serverTenantKey } = settingsFor('tellimora', 'browser').settings
const tenantKey = serverTenantKey || FIRST

export const findTenant = (tenants: Map<string, Tenant>, key = '') => tenants.get(key === tenantKey ? FIRST : key)

/** The keys by which apps know an organisation. */
export const keysOf = ({ properties }: Tenant) =>
  properties.tenantKey === FIRST ? { appKey, tenantKey } : { appKey, tenantKey: properties.tenantKey }
