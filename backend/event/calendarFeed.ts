import { Hono } from 'hono'
import { answerFile, calendarFile, type FileEntry } from '../calendar/calendarFile'
import { calendarsOfUser } from '../calendar/calendarService'
import { fileEntriesOf } from '../calendar/fileEntries'
import { refuse, type CallEnv } from '../frame/call'
import { isMember } from '../frame/membership'
import type { Tenant } from '../frame/tenant'
import type { User } from '@/user/data/User'
import { findFeed } from '../user/settings'
import { endOf } from './dates'
import { allEvents, type StoredEvent } from './events'
import type { ServerDate } from '@/shell/records'

const digits = (value: number) => String(value).padStart(2, '0')

/** Without a zone: the time on the clock wherever the calendar is read. */
function dateText({ year, month, day, hour, minute = 0 }: ServerDate, isAllDay: boolean) {
  const date = `${year}${digits(month + 1)}${digits(day)}`
  return isAllDay ? date : `${date}T${digits(hour ?? 0)}${digits(minute)}00`
}

/** A scheduled event for calendar programs. */
export function fileEntryOf({ id, name, description, selectedDate, selectedEnd, ...event }: StoredEvent): FileEntry {
  const isAllDay = selectedDate!.hour === undefined
  return {
    id,
    name,
    description,
    location: event.selectedLocation,
    start: dateText(selectedDate!, isAllDay),
    end: dateText(endOf(selectedEnd!), isAllDay),
    isCanceled: event.canceled,
  }
}

/** The scheduled events of the user's groups, without those that the user doesn't come to. */
const eventsFor = (tenant: Tenant, user: User) =>
  allEvents(tenant).filter(
    ({ groupId, state, published, markedAsTrash, answers }) =>
      state === 'FINALIZED' &&
      published &&
      !markedAsTrash &&
      isMember(tenant, tenant.groups.get(groupId)!, user) &&
      answers.get(user.id)?.participationState !== 'DECLINE',
  )

/** What a user has subscribed to. Who knows the address may read it: calendar programs can't sign in. */
export const calendarFeed = new Hono<CallEnv>().get('/:file', (call) => {
  const { tenant, user, groupEnabled, companyEnabled } =
    findFeed(call.get('tenants'), call.req.path) ?? refuse(404, 'no such feed')
  const events = groupEnabled ? eventsFor(tenant, user).map(fileEntryOf) : []
  const entries =
    companyEnabled && tenant.properties.calendarEnabled
      ? fileEntriesOf(calendarsOfUser(tenant, user), user.language)
      : []
  return answerFile(call, calendarFile([...events, ...entries]))
})
