/*
 * Serves calendars and their entries over HTTP, and gives out the public ones as one iCalendar
 * feed. The shared record and entry calls get what is special to calendars, the checks of types
 * and dates, and the feed joins them on the same router under /calendar. It reads the stored
 * calendars at each request, so a change shows at the next fetch.
 */
import { Hono } from 'hono'
import type { Calendar, CalendarEntry } from '@/calendar/data/Calendar'
import { refuse, type CallEnv } from '../frame/call'
import { addEntryCalls, typesFrom } from '../content/entryCalls'
import { namesFrom, neededNames, recordCalls } from '../content/recordCalls'
import { addRights } from '../frame/rights'
import type { Tenant } from '../frame/tenant'
import { momentFrom } from '../frame/wallClock'
import { answerFile, calendarFile } from './calendarFile'
import { fileEntriesOf } from './fileEntries'

const { calls, recordsOf, ofUser, writableRecordOfCall } = recordCalls<Calendar>({
  kind: 'calendars',
  prefix: 'k',
  read(body, before, roles) {
    const types = typesFrom(body.types, before?.types)
    if (!types.length) refuse(400, 'an entry needs a type')
    // Entries come from the stored calendar, not from the body: an outdated list sent along with a
    // changed name loses nothing that others have added since.
    return { types, entries: before?.entries ?? [], ...roles }
  },
})

export const calendarsOf = recordsOf
export const calendarsOfUser = ofUser

const neededMoment = (value: unknown) => momentFrom(value) ?? refuse(400, 'a date is missing')

addEntryCalls<CalendarEntry, Calendar>(calls, writableRecordOfCall, (body) => {
  const [start, end] = [neededMoment(body.start), neededMoment(body.end)]
  // An end equal to the start passes, and the feed then leaves out DTEND.
  if (end < start) refuse(400, 'it ends before it begins')
  return {
    isAllDay: body.isAllDay === true,
    start,
    end,
    names: neededNames(body.names),
    descriptions: namesFrom(body.descriptions),
    locations: namesFrom(body.locations),
  }
})

/**
 * The calendars to which everybody may subscribe. Calendar programs send no headers, so that the address says whose
 * they are.
 */
calls.get('/public/ical/appkey/:appKey/tenantkey/:tenantKey/all.ics', (call) => {
  const tenant = call.get('tenant')
  if (tenant.properties.appKey !== call.req.param('appKey')) refuse(404, 'no such app')
  // Calendars switched on for members alone stay out here.
  const calendars = [...calendarsOf(tenant).values()].filter(({ activeInPublicArea }) => activeInPublicArea)
  return answerFile(call, calendarFile(fileEntriesOf(calendars, call.req.query('language')), tenant.properties.title))
})

export const calendarService = new Hono<CallEnv>().route('/calendar', calls)

export const startCalendars = (tenant: Tenant) =>
  addRights(tenant, ['CAO', 'CAA', 'CAR'], calendarsOf(tenant), 'calendarEnabled')
