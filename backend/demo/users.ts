/*
 * Fills a tenant with ninety confirmed users, u1 to u90, who are neither administrators nor
 * superiors.
 */
import type { User } from '../../app/common/user/User'
import { now, type Tenant } from '../tenant'

const day = 24 * 3600 * 1000

/**
 * What the caller passes is spread last and wins over the defaults. Both "exists" flags follow
 * from the passed contact details, so a user without a phone number gets false.
 */
function newUser(user: Partial<User> & { id: string }): User {
  const createdAt = new Date(now() - 90 * day).toISOString()
  return {
    emailExists: !!user.username,
    mobilePhoneNumberExists: !!user.mobilePhoneNumber,
    state: 'CONFIRMED',
    invitationSent: false,
    enabled: true,
    admin: false,
    superior: false,
    notSearchable: false,
    tosRequired: false,
    outboundAuthenticationEnabled: false,
    language: 'de',
    timezone: 'Europe/Berlin',
    createdAt,
    lastModified: createdAt,
    ...user,
  }
}

export function addUsers(tenant: Tenant) {
  for (let n = 1; n <= 90; n++) {
    const user = newUser({
      id: `u${n}`,
      username: `u${n}@demo.example`,
      firstname: 'U',
      lastname: `${n}`,
      alias: `U ${n}`,
    })
    tenant.users.set(user.id, user)
  }
}
