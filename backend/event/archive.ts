import { everyMinute } from '../frame/duties'
import { now, type Tenant } from '../frame/tenant'
import { allEvents, lastMomentOf, renewPolls, touchEvent } from './events'
import { remindOfEvents } from './reminders'

function archivePast(tenant: Tenant) {
  for (const event of allEvents(tenant)) {
    if (event.archived || event.markedAsTrash || lastMomentOf(tenant, event) > now()) continue
    event.archived = true
    touchEvent(tenant, event)
  }
}

/** Begins to move events that are over to the archive, and to remind people of the others. */
export function startEvents(tenant: Tenant) {
  renewPolls(tenant)
  archivePast(tenant)
  everyMinute(tenant, () => archivePast(tenant))
  remindOfEvents(tenant) // after that: nobody is reminded of what is over
}
