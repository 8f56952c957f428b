import type { BadgeKey } from '@/shell/Badge'
import type { Id, Ms } from '@/shell/records'
import { recordsIn } from '../frame/call'
import { everyMinute } from '../frame/duties'
import { showAgain } from '../frame/groupList'
import { membersOf } from '../frame/membership'
import { now, ownRecords, type Tenant } from '../frame/tenant'
import { raiseBadge, takeBack } from './badges'

/** Reminders so many hours before a date. The last row of the clients' lists, which stands for none, has -1. */
type Reminders = { hours: number }[]

const HOUR = 3_600_000

export function remindersIn(value: unknown): Reminders {
  const reminders = recordsIn(value).map(({ hours }) => ({ hours: Number(hours) }))
  return reminders.filter(({ hours }) => Number.isFinite(hours))
}

/** Tells whether one of the reminders before a date has fallen due since the last look. */
type IsDue = (date: Ms, reminders?: Reminders) => boolean

/**
 * Looks for reminders that fall due, from an organisation's start on. `name` is where it is kept up to when they have been
 * sent: those that fall due while nothing runs follow at the next start.
 */
export function remindOf(name: string, remind: (tenant: Tenant, isDue: IsDue) => void) {
  const lookOf = ownRecords(name, () => ({ sentUntil: now() }))
  return (tenant: Tenant) => {
    const look = lookOf(tenant)
    everyMinute(tenant, () => {
      const [from, until] = [look.sentUntil, now()]
      look.sentUntil = until
      remind(tenant, (date, reminders = []) =>
        reminders.some(({ hours }) => {
          const moment = date - hours * HOUR
          return hours >= 0 && moment > from && moment <= until
        }),
      )
    })
  }
}

/** What members of a group are reminded of. */
interface Reminder {
  groupId: Id
  /** The badge list. */
  key: BadgeKey
  id: Id
  /** Whose thing it is, and who needs no reminder. */
  by?: Id
  concerns(userId: Id): boolean
}

/** Reminds the members whom it concerns. Who had hidden the chat sees it again, or the reminder would reach nobody. */
export function remindMembers(tenant: Tenant, { groupId, key, id, by, concerns }: Reminder) {
  const group = tenant.groups.get(groupId)
  if (!group) return
  const userIds = [...membersOf(tenant, group)].filter((id) => tenant.users.get(id)!.enabled && concerns(id))
  for (const userId of userIds) showAgain(tenant, userId, groupId)
  raiseBadge(tenant, userIds, { topType: 'group', topId: groupId, key, id, by, isReminder: true })
}

/** Takes a reminder back from the members whom it doesn't concern any more. */
export function withdrawReminder(tenant: Tenant, { groupId, key, id, concerns }: Reminder) {
  const group = tenant.groups.get(groupId)
  if (!group) return
  const members = membersOf(tenant, group)
  const news = { topType: 'group', topId: groupId, key, id } as const
  takeBack(tenant, news, (userId) => members.has(userId) && !concerns(userId))
}
