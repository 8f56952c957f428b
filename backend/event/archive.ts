import { everyMinute } from '../frame/duties'
import { now, type Tenant } from '../frame/tenant'
import { allEvents, lastMomentOf, touchEvent } from './events'

function archivePast(tenant: Tenant) {
  for (const event of allEvents(tenant)) {
    if (event.archived || event.markedAsTrash || lastMomentOf(event).getTime() > now()) continue
    event.archived = true
    touchEvent(tenant, event)
  }
}

/** Events that are over go to the archive by themselves. */
export function archiveEvents(tenant: Tenant) {
  archivePast(tenant)
  everyMinute(tenant, () => archivePast(tenant))
}
