import { isServed } from './socket'
import { ownRecords, type Tenant } from './tenant'

const EVERY = 60_000

/** What is to be looked after once a minute, such as reminders that fall due. */
const dutiesOf = ownRecords(() => new Set<() => void>())
export const everyMinute = (tenant: Tenant, duty: () => void) => void dutiesOf(tenant).add(duty)

export const doDuties = (tenant: Tenant) => dutiesOf(tenant).forEach((duty) => duty())

export function startDuties(tenant: Tenant) {
  const timer = setInterval(() => (isServed(tenant) ? doDuties(tenant) : clearInterval(timer)), EVERY).unref()
}
