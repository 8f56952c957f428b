import { announceChange, isServed } from './socket'
import { ownFollowers, type Tenant } from './tenant'
import { changedByItself, unattended } from './unattended'

const EVERY = 60_000

/** What is to be looked after once a minute, such as reminders that fall due. */
const duties = ownFollowers<[]>()
export const everyMinute = (tenant: Tenant, duty: () => void) => duties.add(tenant, () => unattended(duty))
export const doDuties = duties.tell

export function startDuties(tenant: Tenant) {
  changedByItself.add(tenant, () => announceChange(tenant))
  const timer = setInterval(() => (isServed(tenant) ? doDuties(tenant) : clearInterval(timer)), EVERY).unref()
}
