import type { DemoOptions } from '../../frame/demoOptions'
import type { Tenant } from '../../frame/tenant'
import { addReset } from '../passwordReset'
import { hashPassword, lockSignIn, setPasswordHash } from '../passwords'

/** One password for all who have registered, hashed once; single users may have their own. */
export function setPasswords(tenant: Tenant, { password = '', passwords = {} }: DemoOptions) {
  const shared = hashPassword(password)
  for (const { id, state } of tenant.users.values()) {
    const own = passwords[id]
    if (state === 'CONFIRMED') setPasswordHash(tenant, id, own ? hashPassword(own) : shared)
  }
}

/** Besides the passwords: somebody who has asked for a new one, and a locked account. */
export function addSignIns(tenant: Tenant, options: DemoOptions) {
  setPasswords(tenant, options)
  addReset(tenant, 'u4', tenant.users.get('u4')!.username, 'RESET1')
  lockSignIn(tenant, 'u12')
}
