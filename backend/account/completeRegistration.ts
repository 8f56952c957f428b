/*
 * Turns a user into a confirmed one in a single synchronous pass. A registration record, if there
 * is one, is closed first; the account is stored before the change of settings, the announcement
 * and the count follow.
 */
import type { User } from '@/user/data/User'
import { noteAct } from '../frame/acts'
import { now, touch, type Tenant } from '../frame/tenant'
import { announceRegistered } from '../group/memberChanges'
import { registrationOf } from '../user/registrations'
import { changeSettings } from '../user/settings'
import { displayName } from '../user/users'

/** Makes somebody a user who has registered, or has come in with a company account. */
export function completeRegistration(tenant: Tenant, user: User) {
  const registration = registrationOf(tenant, user.id)
  const completedAt = new Date(now()).toISOString()
  if (registration) Object.assign(registration, { completed: true, completedAt, newcomer: undefined })
  user.state = 'CONFIRMED'
  // `??=` leaves an alias that is already there, even an empty one.
  user.alias ??= displayName(user.firstname, user.lastname)
  touch(user)
  tenant.users.set(user.id, user)
  changeSettings(tenant, user.id, { dailyReport: Boolean(tenant.properties.dailyReportUserEnabled) })
  announceRegistered(tenant, user)
  noteAct(tenant, user.id, 'confirmedCount')
}
