import { isRecord, refuse, textOf, textsOf, type Sent } from '../frame/call'
import type { Tenant } from '../frame/tenant'
import { eventFor, findEvent } from './events'

const put = ({ eventId, groupId }: Sent, what: string, body: unknown) => ({
  method: 'PUT',
  path: `event/v1/${textOf(eventId)}/group/${textOf(groupId)}${what}`,
  body,
})
const named = (ids: unknown) => textsOf(ids).map((id) => ({ id }))

/** What tests let another user do with events. */
export const eventActs = {
  /** Yes to these choices of a poll, given by their ids. */
  vote: (details: Sent) =>
    put(details, '/voting', { dateVotes: named(details.dates), locationVotes: named(details.locations) }),
  answer: ({ participationState, personalNote, additionalParticipants, ...details }: Sent) =>
    put(details, '/userparticipation', { participationState, personalNote, additionalParticipants }),
  /** Saves an event with some fields changed, as in `changes: { name: 'Picnic' }`. */
  saveEvent(details: Sent, tenant: Tenant) {
    const event = findEvent(tenant, textOf(details.eventId)) ?? refuse(404, 'no such event')
    const record = eventFor(tenant, tenant.users.get(textOf(details.userId))!, event)
    const body = { ...record, ...(isRecord(details.changes) && details.changes) }
    if (event.state === 'VOTE') return put(details, '', body)
    const { selectedDate: date, selectedEnd: end, selectedLocation: location } = body
    const selection = { selectedDate: { date, end }, selectedLocation: { location } }
    return put(details, '/finalization/selection', { ...body, ...selection })
  },
}
