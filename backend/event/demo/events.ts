/*
 * Fills a demo tenant with events whose dates are reckoned from today, so that some lie ahead and
 * others are over whenever it runs. Short texts for votes and answers are parsed into the maps
 * that events hold, and `plans` builds the list anew on each call. `addEvents` stores the plan
 * document, passes each plan to `planEvent`, then sets pictures and adds further events if the
 * options ask for them. `addHafenwerkEvent` does the same on a small scale, with a single event.
 */
import type { UserParticipation } from '@/event/data/Event'
import type { Id } from '@/shell/records'
import { textPage } from '../../document/demo/pdf'
import { addFile } from '../../document/files'
import { drawnPicture, setPicture } from '../../document/ownPictures'
import type { DemoOptions } from '../../frame/demoOptions'
import { day, isoMoment } from '../../frame/moments'
import { LargeMap } from '../../frame/store/large'
import { now, type Tenant } from '../../frame/tenant'
import { addManyEvents } from './manyEvents'
import { options, planEvent, type Plan } from './plan'

/** How many days it is to the first such weekday (1 is Monday) at least `days` ahead. */
const until = (weekday: number, days: number) => days + ((weekday - new Date(now()).getDay() - days + 700) % 7)

/**
 * Start and end share the same day offset, so such an event begins and ends on one day.
 */
const span = (days: number, from: string, to: string) => ({ selectedDate: day(days, from), selectedEnd: day(days, to) })

/** "u1 u2 -u3": who says yes, and who no. */
const votes = (text: string) =>
  new LargeMap(text.split(' ').map((vote): [Id, boolean] => [vote.replace('-', ''), !vote.startsWith('-')]))

/** "u1 u2+1 -u3": who comes, with how many others, and who doesn't. */
const answers = (text: string) =>
  new LargeMap(
    text.split(' ').map((entry): [Id, Omit<UserParticipation, 'userId'>] => {
      // A word character is neither plus nor minus, so the id ends where the sign begins: "u3+2"
      // gives u3 and "2", and "-u5" gives the minus and u5. An entry that doesn't match makes the
      // destructuring throw.
      const [, no, userId, others] = /^(-?)(\w+)\+?(\d*)$/.exec(entry)!
      // Without a number `others` is the empty string, which `Number` turns into 0.
      return [userId!, { participationState: no ? 'DECLINE' : 'JOIN', additionalParticipants: Number(others) }]
    }),
  )

/**
 * The voters "u1 u2 u3 -u5" become true for the first three and false for u5. Whoever isn't named,
 * here u4, has no entry and so counts neither as a yes nor as a no.
 */
const choice = (id: Id, days: number, from: string, to: string, voters: string) => ({
  id,
  date: day(days, from),
  end: day(days, to),
  votes: votes(voters),
})

/**
 * The days get a minus sign here, while the moments of upload and publishing further down are
 * written without one. Keep the two apart when copying a date.
 */
const inDays = (days: number) => isoMoment(`-${days} 18:00`)

/**
 * Ids within this list have to stay distinct, and some values have to agree: the span of e4
 * repeats its first choice, and e13 names the gallery that `addPlan` fills. Negative offsets give
 * events that are over: `until(2, -21)` lies 15 to 21 days back. For e5 the end is the last day
 * itself, two days after the start.
 */
const plans = (): Plan[] => {
  // Friday is taken from Thursday rather than looked up. If today is a Thursday, `until(4, 8)` is
  // 8 + 692 % 7 = 14, but `until(5, 8)` would be 8, which is six days before that Thursday instead
  // of the day after it.
  const [thursday, friday] = [until(4, 8), until(4, 8) + 1]
  return [
    {
      id: 'e1',
      name: 'Team evening',
      description: 'Zeit für alles, was nichts mit Spundwänden zu tun hat.\nBitte stimmt über Tag und Ort ab.',
      dates: [
        choice('e1d1', thursday, '18:00', '22:00', 'u1 u2 u3 -u5'),
        choice('e1d2', thursday, '20:00', '23:00', '-u1 u2 -u3 u5'),
        choice('e1d3', friday, '18:00', '22:00', 'u1 -u2 u3 u5'),
      ],
      places: [
        { id: 'e1p1', location: 'Fischrestaurant am Kai, Hamburg', votes: votes('u1 u2 -u3 u5') },
        { id: 'e1p2', location: 'Strandbar, Hamburg', votes: votes('u1 -u2 u3 -u5') },
      ],
      reminder: { voteTimeLimit: inDays(5), voteReminders: [{ hours: 24 }] },
    },
    {
      id: 'e2',
      name: 'Review of the quay plans',
      dates: [
        choice('e2d1', until(2, 10), '10:00', '12:00', 'u3 u4'),
        choice('e2d2', until(3, 10), '14:00', '16:00', 'u3 -u4'),
      ],
      createdBy: 'u3',
    },
    {
      id: 'e3',
      name: 'Site visit at quay 4',
      description: 'Treffpunkt ist Tor 2. Bitte feste Schuhe anziehen, Helme gibt es vor Ort.',
      ...span(until(2, 4), '09:00', '11:30'),
      selectedLocation: 'Kai 4, Tor 2, Hamburg',
      answers: answers('u1 u2 -u5'),
      options: { ...options, participationStateMaybeAllowed: true },
      reminder: {
        participationTimeLimit: inDays(2),
        participationReminders: [{ hours: 4 }],
        selectedDateReminders: [{ hours: 24 }],
      },
    },
    {
      id: 'e4',
      name: 'Harbour tour by boat',
      description: 'Die Barkasse legt pünktlich ab. Zeigt beim Einsteigen bitte eure Karte.',
      state: 'FINALIZED',
      fromVote: true,
      dates: [
        choice('e4d1', until(5, 14), '15:00', '17:00', 'u1 u2 u3 u4 u5'),
        choice('e4d2', until(6, 14), '15:00', '17:00', 'u1 -u2 -u3 u4 -u5'),
      ],
      ...span(until(5, 14), '15:00', '17:00'),
      selectedLocation: 'Landungsbrücken, Hamburg',
      answers: answers('u1 u2 u3+2 u4+1 -u5'),
      options: { ...options, generateTicket: true, payable: true },
      price: { amount: 18.5, currency: 'EUR' },
    },
    {
      id: 'e5',
      name: 'Trade fair for harbour technology',
      selectedDate: day(until(2, 25)),
      selectedEnd: day(until(2, 25) + 2),
      selectedLocation: 'Messe, Hamburg',
      answers: answers('u1 u3 u4'),
    },
    { id: 'e6', name: 'Opening of quay 4', ...span(until(5, 370), '11:00', '15:00'), answers: answers('u1') },
    {
      id: 'e7',
      name: 'Farewell to the old crane',
      ...span(until(5, 30), '16:00', '18:00'),
      published: false,
    },
    {
      id: 'e8',
      name: 'Crane training',
      description: 'Theorie am Vormittag, Praxis am Nachmittag.',
      ...span(until(1, 6), '08:00', '16:00'),
      selectedLocation: 'Schulungsraum, Haus B',
      canceled: true,
      answers: answers('u1 u4 u5'),
    },
    {
      id: 'e9',
      name: 'Kick-off with the suppliers',
      ...span(until(2, -21), '10:00', '12:00'),
      selectedLocation: 'Haus B, Raum 2.04',
      answers: answers('u1 u2 u4 -u3'),
    },
    {
      id: 'e10',
      name: 'Summer party',
      ...span(until(5, -160), '17:00', '23:00'),
      answers: answers('u1 u2 u3+1 u4 u5+3'),
    },
    {
      id: 'e11',
      name: 'Workshop: safe on the water',
      description: 'Rettungsweste, Wurfleine, kaltes Wasser: Wir üben alles einmal.',
      ...span(until(3, 11), '09:30', '15:00'),
      selectedLocation: 'Seemannsheim, Hamburg',
      answers: answers('u1'),
    },
    {
      id: 'e12',
      groupId: 'r1',
      name: 'Lunch',
      ...span(until(4, 1), '12:30', '13:30'),
      selectedLocation: 'Kantine',
      answers: answers('u1'),
    },
    {
      id: 'e13',
      groupId: 'g3',
      name: 'Putting up the info stand',
      description: 'I bring the van, you bring good weather. Who does what stands in the plan.',
      ...span(until(6, 5), '10:00', '13:00'),
      selectedLocation: 'Marktplatz',
      answers: answers('u4 u5+1'),
      documentGalleryIds: ['ed1'],
      createdBy: 'u4',
    },
  ]
}

/**
 * The gallery id has to be the one that e13 lists in `documentGalleryIds`, and group and uploader
 * match that event's group and creator.
 */
function addPlan(tenant: Tenant) {
  const lines = ['Putting up the info stand', '10:00  Load the van (Tom)', '10:30  Tent and tables', '12:00  Flyers']
  addFile(tenant, {
    galleryId: 'ed1',
    groupId: 'g3',
    owner: { type: 'event', firstLevelKey: 'g3' },
    filename: 'Plan.pdf',
    mimeType: 'application/pdf',
    uploadBy: 'u4',
    uploadAt: isoMoment('2 18:00'),
    content: textPage(lines),
  })
}

/** The one event of the second organisation. */
export function addHafenwerkEvent(tenant: Tenant) {
  const name = 'Einweisung an der Drehbank'
  // At least one day ahead means never today: on a Monday `until(1, 1)` is 1 + 699 % 7 = 7, the
  // Monday after.
  const when = { ...span(until(1, 1), '09:00', '11:00'), publishedAt: isoMoment('2 10:30') }
  planEvent(tenant, { id: 'e1', name, ...when, selectedLocation: 'Halle 3', answers: answers('u1') })
}

export function addEvents(tenant: Tenant, { events = 0 }: DemoOptions) {
  addPlan(tenant)
  for (const plan of plans()) planEvent(tenant, plan)
  // The key is the word "event", a blank and the event's id, so the ids have to match those in
  // `plans`. The index gives the seeds 30, 31 and 32, a different one for each picture.
  for (const [index, id] of ['e4', 'e11', 'e13'].entries())
    setPicture(tenant, `event ${id}`, drawnPicture({ shows: 'landscape', seed: index + 30, proportion: 9 / 16 }))
  // Without the option the number is 0, and only the fixed plans are added.
  if (events) addManyEvents(tenant, events)
}
