import type { EventOptions } from '@/event/data/Event'
import type { ServerDate } from '@/shell/records'
import { LargeMap } from '../../frame/store/large'
import { now, type Tenant } from '../../frame/tenant'
import { labelDocuments } from '../eventDocuments'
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

export function planEvent(tenant: Tenant, plan: Plan) {
  const event: StoredEvent = {
    groupId: 'g1',
    description: '',
    state: plan.dates ? 'VOTE' : 'FINALIZED',
    published: true,
    canceled: false,
    archived: false,
    markedAsTrash: false,
    fromVote: false,
    lastModified: '',
    dates: [],
    places: [],
    answers: new LargeMap(),
    checkedIn: new Set(),
    options,
    documentGalleryIds: [],
    tasks: [],
    reminder: {},
    createdBy: 'u1',
    change: 0,
    ...plan,
  }
  addEvent(tenant, event)
  labelDocuments(tenant, event)
  return event
}

/** A day so many days after the start; with a time such as "18:30" or for the whole day. */
export function day(days: number, time?: string): ServerDate {
  const date = new Date(now())
  date.setDate(date.getDate() + days)
  const [hour, minute] = time?.split(':').map(Number) ?? []
  const day = { year: date.getFullYear(), month: date.getMonth(), day: date.getDate() }
  return hour === undefined ? day : { ...day, hour, minute }
}
