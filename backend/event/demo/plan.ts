import type { EventOptions } from '@/event/data/Event'
import type { Tenant } from '../../frame/tenant'
import { addEvent, type StoredEvent } from '../events'

/** The fields that a demo event has of its own; the rest is as for a published one that nobody has answered. */
export type Plan = Partial<StoredEvent> & Pick<StoredEvent, 'id' | 'name'>

export const options: EventOptions = {
  generateTicket: false,
  payable: false,
  participationStateMaybeAllowed: false,
  hideParticipationStateNotHavingReplied: false,
  yesAsDefaultCreator: true,
  yesAsDefaultAllOthers: false,
}

export const planEvent = (tenant: Tenant, plan: Plan) =>
  addEvent(tenant, {
    groupId: 'g1',
    description: '',
    state: plan.dates ? 'VOTE' : 'FINALIZED',
    published: true,
    options,
    reminder: {},
    createdBy: 'u1',
    ...plan,
  })
