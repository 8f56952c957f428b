import type { EventOptions } from '@/event/data/Event'
import type { ServerDate } from '@/shell/records'
import { now, type Tenant } from '../../frame/tenant'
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

/** A day so many days after the start; with a time such as "18:30" or for the whole day. */
export function day(days: number, time?: string): ServerDate {
  const date = new Date(now())
  date.setDate(date.getDate() + days)
  const [hour, minute] = time?.split(':').map(Number) ?? []
  const day = { year: date.getFullYear(), month: date.getMonth(), day: date.getDate() }
  return hour === undefined ? day : { ...day, hour, minute }
}
