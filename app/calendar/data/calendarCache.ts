/*
 * Ties the server calls for calendars to the general record cache, which learns here what is
 * particular to them: how a record is wrapped with its shortened name and unwrapped again, which
 * one is open and who owns it.
 */
import { openId } from '@/navigation/places'
import { UserService } from '@/shell/session/UserService'
import { nameOf } from '@/user/custom-fields/customFields'
import { recordCache } from '@/content/recordCache'
import { recordCalls } from '@/content/recordCalls'
import { shortName } from '@/ui/utilities/shortened'
import type { Calendar, CalendarWrapper } from './Calendar'

export const CalendarDataService = recordCalls<Calendar>('calendar')

export const calendarCache = recordCache<Calendar, CalendarWrapper>({
  name: 'calendars',
  key: 'calendarMetaData',
  calls: CalendarDataService,
  wrap: (calendar) => ({ calendar, calendarDisplayName: shortName(nameOf(calendar.names)) }),
  // Undoes wrap: it gives back the same record, not a copy.
  recordOf: ({ calendar }) => calendar,
  displayNameOf: ({ calendarDisplayName }) => calendarDisplayName,
  part: 'calendars',
  isOpen: (id) => openId('calendar') === id,
  isOwner: UserService.isCalendarOwner,
})
