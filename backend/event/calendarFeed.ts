import { Hono } from 'hono'
import { answerFile, calendarFile, momentText, type FileEntry } from '../calendar/calendarFile'
import { calendarsOfUser } from '../calendar/calendarService'
import { fileEntriesOf } from '../calendar/fileEntries'
import { partOf, refuse, type CallEnv } from '../frame/call'
import { isMember } from '../frame/membership'
import type { Tenant } from '../frame/tenant'
import { momentOf } from '../frame/wallClock'
import type { User } from '@/user/data/User'
import { findFeed } from '../user/settings'
import { clockTime, endOf } from './dates'
import { allEvents, type StoredEvent } from './events'
import type { ServerDate } from '@/shell/records'
import { isAllDay } from '@/ui/date-choice/serverDates'

const CANCELED = { de: 'Abgesagt', en: 'Canceled' }

/**
 * A scheduled event for a user's calendar program. They take a time without a zone for one in UTC, or on their own clock, and
 * many go on reminding of what is canceled: its title has to tell.
 */
export function fileEntryOf(
  tenant: Tenant,
  { language }: User,
  { id, name, description, selectedDate, selectedEnd, timeZone, canceled, ...event }: StoredEvent,
): FileEntry {
  const dateText = (date: ServerDate) =>
    isAllDay(selectedDate!)
      ? momentText(new Date(clockTime(date))).slice(0, 8)
      : momentText(new Date(momentOf(tenant, date, timeZone)))
  return {
    id,
    name: canceled ? `${partOf(CANCELED, language) ?? CANCELED.en}: ${name}` : name,
    // Who works in two teams reads the same name in both.
    description: [tenant.groups.get(event.groupId)!.name, description].filter(Boolean).join('\n'),
    location: event.selectedLocation,
    start: dateText(selectedDate!),
    end: dateText(endOf(selectedEnd!)),
    isCanceled: canceled,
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
  const events = groupEnabled ? eventsFor(tenant, user).map((event) => fileEntryOf(tenant, user, event)) : []
  const entries =
    companyEnabled && tenant.properties.calendarEnabled
      ? fileEntriesOf(calendarsOfUser(tenant, user), user.language)
      : []
  return answerFile(call, calendarFile([...events, ...entries], tenant.properties.title))
})
