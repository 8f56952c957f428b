/*
 * Fills a demo tenant with people: fifteen written by hand, then u16 to u90, whose data is
 * computed from their number so that each start gives the same ones. A second pass adds personnel
 * numbers, places and registrations. Portraits, groups and imports follow, because they read or
 * name users that must exist by then. Ids have to be "u" and a number, since several steps parse
 * the number back out of them.
 */
import type { User } from '@/user/data/User'
import type { DemoOptions } from '../../frame/demoOptions'
import { now, type Tenant } from '../../frame/tenant'
import { addRegistration } from '../registrations'
import { changeSettings, settingsOf } from '../settings'
import { displayName, newUser } from '../users'
import { addImports } from './imports'
import { addPortraits } from './portraits'
import { addUserGroups } from './userGroups'

const DAY = 24 * 3600 * 1000

/** Sites by the option that names them in the profile. */
const sites = {
  '2': {
    locality: 'Berlin',
    countryCode: 'DE',
    latitude: 52.52,
    longitude: 13.405,
    streets: ['Lindenweg', 'Parkallee'],
  },
  '12': {
    locality: 'Hamburg',
    countryCode: 'DE',
    latitude: 53.55,
    longitude: 9.993,
    streets: ['Hafenstraße', 'Am Kai'],
  },
  '21': { locality: 'Wien', countryCode: 'AT', latitude: 48.208, longitude: 16.373, streets: ['Ringgasse', 'Weinweg'] },
}
type Site = keyof typeof sites

/** A place near the centre of a site, as the profile stores it. */
function place(site: Site, n: number) {
  // What remains in city is locality and countryCode, which go into the result unchanged.
  const { streets, latitude, longitude, ...city } = sites[site]
  const street = streets[n % streets.length]!
  const streetNumber = String(1 + (n % 60))
  // The remainders scatter people by at most 10/300 of a degree in latitude and 10/200 in
  // longitude. For site '21' and n = 17 this gives 48.22133 and 16.418, at "Weinweg 18, Wien".
  return JSON.stringify({
    googlePlaceId: `demo-${site}-${n}`,
    latitude: Number((latitude + (((n * 7) % 21) - 10) / 300).toFixed(5)),
    longitude: Number((longitude + (((n * 11) % 21) - 10) / 200).toFixed(5)),
    street,
    streetNumber,
    subLocalityLevelOne: '',
    ...city,
    displayName: `${street} ${streetNumber}, ${city.locality}`,
  })
}

/** People sign in with the first of their names, unless something else is said. */
function addUser(tenant: Tenant, seed: Partial<User> & { id: string }) {
  const username = `${(seed.firstname ?? seed.lastname ?? seed.alias)?.toLowerCase()}@demo.example`
  // Accounts are 21 to 120 days old: u1 was created 119 days ago, u90 30 days ago, and u100 starts
  // again at 120.
  const createdAt = new Date(now() - (120 - (Number(seed.id.slice(1)) % 100)) * DAY).toISOString()
  const alias = displayName(seed.firstname, seed.lastname) || undefined
  // The seed comes last, so even an explicit undefined wins: u5 and u8 lose the derived address
  // that way.
  const user = newUser({ alias, username, createdAt, lastModified: createdAt, ...seed })
  tenant.users.set(user.id, user)
  return user
}

const person = (id: string, name: string, more: Partial<User>) => {
  // Only the first two words are used, so a name needs exactly one blank.
  const [firstname, lastname] = name.split(' ')
  return { id, firstname, lastname, ...more }
}
const invitedByMail = { state: 'INVITED', invitationSent: true, invitedBy: 'u1' } as const

/**
 * Numbers run from 1 to 15 without a gap, because the computed people begin at 16 and later ones
 * at the number of users plus one.
 */
const known: (Partial<User> & { id: string })[] = [
  person('u1', 'Mara Lindt', { admin: true, custom2: '12', custom3: '32', custom4: '+494055512010' }),
  person('u2', 'Jonas Öztürk', { superior: true, custom2: '2', custom3: '31', custom4: '+493055512021' }),
  person('u3', 'Lea Brandt', { custom2: '12', custom3: '30', custom4: '+494055512033' }),
  person('u4', 'Tom Keller', {
    language: 'en',
    languageTranslation: 'de',
    custom2: '12',
    custom4: '+494055512040',
    custom8: '3.14',
  }),
  person('u5', 'Nina Weiß', { username: undefined, mobilePhoneNumber: '+491713920001', custom2: '12' }),
  person('u6', 'Paul Anders', { enabled: false, custom2: '2' }),
  person('u7', 'Carla Moretti', { state: 'DELETED', custom2: '21' }),
  person('u8', 'Ben Schulz', { username: undefined, state: 'INVITED', invitedBy: 'u1', custom2: '2' }),
  person('u9', 'Eva Novak', { ...invitedByMail, language: 'en', custom2: '21' }),
  person('u10', 'Iris Fontaine', { outboundAuthenticationEnabled: true, custom2: '12' }),
  person('u11', 'Otto Maier', { tosRequired: true, tosVersion: '2', custom2: '2' }),
  person('u12', 'Lars Holm', { custom2: '12' }),
  { id: 'u13', lastname: 'Rossi', custom2: '21' },
  { id: 'u14', alias: 'nightshift', custom2: '2' },
  person('u15', 'Robin Echo', { custom2: '2' }),
]

const firstNames =
  'Amélie Bruno Chiara Dario Elif Finn Greta Hugo Ida Jakob Kaja Levin Malin Noah Olga Pia Quentin René Söta Theo Ulla Vito Wanda Xenia Yara'.split(
    ' ',
  )
/**
 * The text spans several lines, so it is split at any run of whitespace and not at single blanks.
 */
const lastNames =
  `Baier Balzer Barth Bauer Baumann Becker Behrens Benning Berger Bergmann Bieler Binder Blum Böhm Bosse Brandl Braun
  Bremer Brenner Brück Brunner Buchholz Bührer Burger Busch Álvarez Čech Dahl Ebner Fürst García Götz Håkansson Ibsen
  Jürgens Köhler Lefèvre Müller Nagy Østergaard Petrović Quist Rößler Šimek Thoß Übler Vogt Wörner Yılmaz Žák`.split(
    /\s+/,
  )

/**
 * No number is in two of these lists, so nobody who is waiting is also deactivated. The demo
 * import i3 shows u20 and u33 as created, which has to agree with this list.
 */
const created = [20, 33, 47, 61, 75]
const invited = [22, 36, 50, 64, 78]
const deactivated = [29, 55, 83]
/** Whether the person with this number has never been in the app. */
export const isWaiting = (n: number) => created.includes(n) || invited.includes(n)

/** Gives people their own choice of notifications: not everybody wants to hear of everything. */
function chooseNotifications(tenant: Tenant, n: number) {
  // Different divisors keep the choices from going together: u20 has push and email on, but
  // channel articles only by push.
  const notification = {
    ...settingsOf(tenant, `u${n}`).notification,
    pushEnabled: n % 11 > 1,
    emailEnabled: n % 5 < 2,
    channelArticlePushEnabled: n % 7 > 1,
    channelArticleEmailEnabled: n % 3 === 1,
  }
  changeSettings(tenant, `u${n}`, { dailyReport: n % 9 < 2, notification })
}

/** Adds one of many people, of whom everything follows from the number. */
function addGenerated(tenant: Tenant, n: number) {
  // Given names advance by 7 in a list of 25, surnames by 1 in a list of 50. So u16 is Amélie
  // Baier, u17 Hugo Balzer, and u66, the first of the second round, Dario Baier. A full name comes
  // back only after 1250 people.
  const index = n - 16
  const site = (['2', '12', '21'] as const)[n % 3]!
  chooseNotifications(tenant, n)
  return addUser(tenant, {
    id: `u${n}`,
    // Each round through the surnames meets them with other given names.
    firstname: firstNames[(index * 7 + Math.floor(index / lastNames.length) * 3) % firstNames.length],
    lastname: lastNames[index % lastNames.length],
    username: `user${n}@demo.example`,
    state: isWaiting(n) ? 'INVITED' : 'CONFIRMED',
    invitationSent: invited.includes(n),
    invitedBy: isWaiting(n) ? 'u1' : undefined,
    enabled: !deactivated.includes(n),
    language: n % 4 ? 'de' : 'en',
    custom2: site,
    custom3: n % 6 === 0 ? '30' : undefined,
    custom7: n % 2 ? place(site, n) : undefined,
    custom9: `CC-${100 + (n % 9)}`,
  })
}

export function addMoreUsers(tenant: Tenant, count: number) {
  // This relies on ids without gaps: after u90 comes u91. With a gap, a new person would replace
  // an existing one of the same id.
  const first = tenant.users.size + 1
  // The personnel number is set here because the pass in addUsers that gives it to the others is
  // already over. A count of zero or less adds nobody.
  for (let n = first; n < first + count; n++) addGenerated(tenant, n).custom1 = `P-${1000 + n}`
}

export function addUsers(tenant: Tenant, { users = 0 }: DemoOptions) {
  for (const user of known) addUser(tenant, user)
  for (let n = 16; n <= 90; n++) addGenerated(tenant, n)
  for (const user of tenant.users.values()) {
    const n = Number(user.id.slice(1))
    // Must come before addImports, which copies this number into its rows.
    user.custom1 = `P-${1000 + n}`
    if (n <= 12) user.custom7 = place((user.custom2 ?? '2') as Site, n)
    // Only u8 and u9 have a fixed code; for others who are invited, undefined is passed.
    if (user.state === 'INVITED') addRegistration(tenant, user, codes[user.id])
  }
  addRegistration(tenant, tenant.users.get('u3')!, 'USED99').completed = true
  changeSettings(tenant, 'u4', { groups: { g6: { pushEnabled: false, emailEnabled: true } } })
  addPortraits(tenant)
  addUserGroups(tenant)
  addImports(tenant)
  // The option is the wanted total, not an addition: 200 adds 110 to the 90 people, and the
  // default of 0 adds none. These people come after addPortraits and so get no picture here.
  addMoreUsers(tenant, users - tenant.users.size)
}

const codes: Record<string, string> = { u8: 'DEF456', u9: 'ABC123' }

/** Two people who are in both organisations, and one who is invited and must know the badge number. */
export function addHafenwerkUsers(tenant: Tenant) {
  addUser(tenant, person('u1', 'Mara Lindt', { admin: true }))
  addUser(tenant, person('u4', 'Tom Keller', { language: 'en' }))
  // No later pass replaces custom1 in this tenant, so the badge number stays as given.
  const guest = addUser(tenant, person('u9', 'Eva Novak', { ...invitedByMail, custom1: '4711' }))
  addRegistration(tenant, guest, 'TWOFA1')
  addPortraits(tenant)
}
