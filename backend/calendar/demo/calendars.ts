/*
 * Fills a tenant with a company calendar and a calendar of shifts. Days are counted from the start
 * of the demo and turned into moments first, then into entries, and these get their ids when a
 * calendar is put together. The results go straight into the tenant's stored calendars, past the
 * checks that the calls make, so each typeId in an entry has to match a type of its calendar by
 * hand.
 */
import type { Calendar, CalendarEntry } from '@/calendar/data/Calendar'
import type { Iso } from '@/shell/records'
import { isoMoment } from '../../frame/moments'
import { both, people } from '../../frame/people'
import type { Tenant } from '../../frame/tenant'
import { calendarsOf } from '../calendarService'

/** So many days after the start of the demo, at a time such as "08:30" or at midnight. */
const at = (days: number, time = '0:00'): Iso => isoMoment(`${-days} ${time}`)

/**
 * What differs from entry to entry besides its time. The id is missing because it depends on the
 * place in the finished list.
 */
type Texts = Omit<CalendarEntry, 'entryId' | 'typeId' | 'isAllDay' | 'start' | 'end'>

const timed = (typeId: string, start: Iso, end: Iso, texts: Texts) => ({
  typeId,
  isAllDay: false,
  start,
  end,
  ...texts,
})
/** Whole days, the last one included. */
const days = (typeId: string, first: number, last: number, texts: Texts) => ({
  ...timed(typeId, at(first), at(last + 1), texts),
  isAllDay: true,
})

const meeting = (day: number) =>
  timed('k1t1', at(day, '08:00'), at(day, '09:00'), {
    names: both('Wochenbesprechung', 'Weekly meeting'),
    locations: both('Großer Saal, Hafenstraße 12', 'Great hall, Hafenstraße 12'),
    descriptions: both(
      'Stand der Arbeiten, Lieferungen der Woche, offene Punkte aus der Begehung.\nBitte die Tagesberichte bis zum Vorabend hochladen.',
      'State of the work, deliveries of the week, open points of the inspection.\nPlease upload the daily reports by the evening before.',
    ),
  })

/**
 * Day 0 has four entries that overlap, among them a closure over three days and a drill that runs
 * past midnight. An end day counts as included: days 9 to 10 end at the midnight that begins day
 * 11.
 */
const companyEntries = () => [
  ...[-14, -7, 0, 7, 14, 21].map(meeting),
  days('k1t1', 0, 2, {
    names: both('Sperrung der Kranbahn 2 bis einschließlich Schuppen 9', 'Crane track 2 closed as far as shed 9'),
    descriptions: both('Zufahrt nur über das Westtor.', 'Access through the west gate only.'),
  }),
  days('k1t2', 0, 0, { names: both('Tag der offenen Tür', 'Open day'), locations: both('Am Kai 3', 'Am Kai 3') }),
  timed('k1t2', at(0, '22:00'), at(1, '06:00'), { names: both('Nachtübung der Feuerwehr', 'Night drill') }),
  days('k1t2', 9, 10, { names: both('Ersthelferkurs', 'First-aid course') }),
  timed('k1t2', at(4, '09:30'), at(4, '12:00'), {
    names: both('Sicherheitsunterweisung für Kranführerinnen und Kranführer', 'Safety briefing for crane operators'),
  }),
  days('k1t1', -24, -18, { names: both('Betriebsferien', 'Company holidays') }),
]

/** Three early shifts, a day off, two nights, two days off: so the team goes round, also before the demo began. */
const shiftEntries = () =>
  [-24, -16, -8, 0, 8].flatMap((first) => [
    ...[0, 1, 2].map((day) =>
      timed('k2t1', at(first + day, '06:00'), at(first + day, '14:00'), { names: both('Frühschicht', 'Early shift') }),
    ),
    ...[4, 5].map((day) =>
      timed('k2t2', at(first + day, '22:00'), at(first + day + 1, '06:00'), {
        names: both('Nachtschicht', 'Night shift'),
      }),
    ),
  ])

/**
 * What a calendar brings along replaces these defaults, except for entries, which come last. They
 * are numbered from 1 in the order of the list, such as k1e1, so inserting one shifts the ids
 * after it.
 */
const calendar = (own: Pick<Calendar, 'id' | 'names' | 'types'> & Partial<Calendar>, entries: object[]): Calendar => ({
  activeInInternalArea: true,
  activeInPublicArea: false,
  favorite: false,
  readerRestriction: people('ug4'),
  authorRestriction: people(),
  ownerRestriction: people('u1'),
  ...own,
  entries: entries.map((entry, index) => ({ ...(entry as CalendarEntry), entryId: `${own.id}e${index + 1}` })),
})

export function addCalendars(tenant: Tenant) {
  const calendars = calendarsOf(tenant)
  const types = [
    { typeId: 'k1t1', color: '#0b7a75', names: both('Betrieb', 'Operations') },
    { typeId: 'k1t2', color: '#b4481e', names: both('Veranstaltung', 'Occasion') },
  ]
  // This one is open to visitors and so appears in the public feed, and u2 and u3 may write in it.
  // The shifts keep the defaults: members only, and no authors besides the owner.
  const company = {
    id: 'k1',
    names: both('Firmenkalender', 'Company calendar'),
    types,
    activeInPublicArea: true,
    authorRestriction: people('u2', 'u3'),
  }
  calendars.set('k1', calendar(company, companyEntries()))
  const shifts = {
    id: 'k2',
    names: both('Schichten', 'Shifts'),
    types: [
      { typeId: 'k2t1', color: '#e0a100', names: both('Früh', 'Early') },
      { typeId: 'k2t2', color: '#4b4fa8', names: both('Nacht', 'Night') },
    ],
  }
  calendars.set('k2', calendar(shifts, shiftEntries()))
}
