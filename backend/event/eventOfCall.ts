import { refuse, type Call } from '../frame/call'
import { groupOfCall, mayMakeEvents } from '../frame/membership'
import { eventFor, findEvent, maySee } from './events'

/** The event of a call, for everybody who may see it. */
export function eventOfCall(call: Call) {
  const found = groupOfCall(call)
  const { tenant, me, group } = found
  const event = findEvent(tenant, call.req.param('eventId') ?? '')
  if (event?.groupId !== group.id || event.markedAsTrash || !maySee(tenant, group, me, event))
    refuse(404, 'no such event')
  return { ...found, event, answer: () => call.json(eventFor(tenant, me, event)) }
}

/** The event of a call that changes it, for those who may. What is over stays as it was. */
export function ownEventOfCall(call: Call) {
  const found = eventOfCall(call)
  if (!mayMakeEvents(found.tenant, found.group, found.me)) refuse(400, 'you may not make events here')
  if (found.event.archived) refuse(400, 'the event is over')
  return found
}
