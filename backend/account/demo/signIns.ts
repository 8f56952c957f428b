import type { DemoOptions } from '../../frame/demoOptions'
import type { Tenant } from '../../frame/tenant'
import { hashPassword, lockSignIn, setFirstPasswordHash, setPasswordHash } from '../passwords'

/** One password for all, hashed once; single users may have their own. */
export function setPasswords(tenant: Tenant, { password = '', passwords = {} }: DemoOptions) {
  const shared = hashPassword(password)
  setFirstPasswordHash(tenant, shared)
  for (const { id, state } of tenant.users.values()) {
    const own = passwords[id]
    if (state === 'CONFIRMED') setPasswordHash(tenant, id, own ? hashPassword(own) : shared)
  }
}

/** Besides the passwords: a locked account. */
export function addSignIns(tenant: Tenant, options: DemoOptions) {
  setPasswords(tenant, options)
  lockSignIn(tenant, 'u12')
}
