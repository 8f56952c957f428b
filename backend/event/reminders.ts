import type { EventReminder } from '@/event/data/Event'
import type { KeyIn } from '@/shell/Badge'
import type { Id, Ms } from '@/shell/records'
import type { Tenant } from '../frame/tenant'
import { eachAlone } from '../frame/unattended'
import { momentOf } from '../frame/wallClock'
import { remindMembers, remindOf, withdrawReminder } from '../notification/reminders'
import { allEvents, isOpen, waitsForVote, type StoredEvent } from './events'

/** One of the dates before which an event reminds people. */
interface Kind {
  key: Extract<KeyIn<'eventSum'>, `${string}Reminder`>
  list: Extract<keyof EventReminder, `${string}Reminders`>
  dateOf(tenant: Tenant, event: StoredEvent): Ms
  /** Whether the user is to be reminded, as long as the event is open. */
  concerns(event: StoredEvent, userId: Id): boolean
}

const answerOf = ({ answers }: StoredEvent, userId: Id) => answers.get(userId)?.participationState

const kinds: Kind[] = [
  {
    key: 'eventVoteReminder',
    list: 'voteReminders',
    dateOf: (_tenant, { reminder }) => Date.parse(reminder.voteTimeLimit ?? ''),
    concerns: (event, userId) => waitsForVote(event, [...event.dates, ...event.places], userId),
  },
  {
    key: 'eventParticipationReminder',
    list: 'participationReminders',
    dateOf: (_tenant, { reminder }) => Date.parse(reminder.participationTimeLimit ?? ''),
    concerns: (event, userId) => event.state === 'FINALIZED' && !answerOf(event, userId),
  },
  {
    key: 'eventDateReminder',
    list: 'selectedDateReminders',
    dateOf: (tenant, { selectedDate, timeZone }) => (selectedDate ? momentOf(tenant, selectedDate, timeZone) : NaN),
    concerns: (event, userId) => ['JOIN', 'MAYBE'].includes(answerOf(event, userId) ?? ''),
  },
]

const reminderOf = (event: StoredEvent, { key, concerns }: Kind) => ({
  groupId: event.groupId,
  key,
  id: event.id,
  concerns: (userId: Id) => isOpen(event) && concerns(event, userId),
})

/** Tells those who haven't voted or answered yet, and those who come, when one of an event's reminders falls due. */
export const remindOfEvents = remindOf('eventReminders', (tenant, isDue) => {
  eachAlone(allEvents(tenant).filter(isOpen), (event) => {
    for (const kind of kinds)
      if (isDue(kind.dateOf(tenant, event), event.reminder[kind.list])) remindMembers(tenant, reminderOf(event, kind))
    if (isDue(Date.parse(event.reminder.voteTimeLimit ?? ''), [{ hours: 0 }])) withdrawReminders(tenant, event)
  })
})

/** To be called when an event may ask less of people than before. */
export function withdrawReminders(tenant: Tenant, event: StoredEvent) {
  for (const kind of kinds) withdrawReminder(tenant, reminderOf(event, kind))
}
