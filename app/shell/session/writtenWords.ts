import { BASE_CONFIG } from '../config'
import type { Id } from '../records'
import { Database } from '../storage/Database'
import { isWritten, LAST_HERE, LOSSES, OTHER_OWNERS, OWNED, WRITTEN_FILES } from '../storage/keys'
import { zvStorage } from '../storage/zvStorage'

/** The key of the organisation of the last session. */
const PLACE = 'writtenIn'

const MONTH = 30 * 24 * 60 * 60_000

/** Nothing when it is damaged. */
function place() {
  const name = zvStorage.p[PLACE]
  return typeof name === 'string' ? name : undefined
}

/** At the start of the app the organisation isn't known yet: it is the last one. */
const present = () => BASE_CONFIG.settings.serverTenantKey || place()

/** A session goes on in its own organisation after a restart, also in a build for another one. */
const returnToPlace = () => {
  const { settings } = BASE_CONFIG
  settings.serverTenantKey = place() ?? settings.serverTenantKey
}

/** Another organisation has its own groups under the same ids, and perhaps its own id for the same person. */
const ownerOf = (userId: Id, tenantKey = '') =>
  `${OWNED}${encodeURIComponent(tenantKey)}/${encodeURIComponent(userId)}/`

/** What is left here waits for its owner from now on. */
const wait = () => zvStorage.set(LAST_HERE, Date.now())

/** Whoever is signed in finds the own words again, and never those of somebody else. */
function belongTo(userId: Id) {
  const tenantKey = present()
  if ('writtenBy' in zvStorage.p) nameOwners(userId)
  choose(userId, tenantKey)
  zvStorage.set(PLACE, tenantKey)
}

function choose(userId: Id, tenantKey?: string) {
  const owner = ownerOf(userId, tenantKey)
  if (owner !== zvStorage.owner()) zvStorage.belongTo(owner)
  wait()
}

/** Older versions have named the owner beside the words, and kept those of other organisations as texts. */
function nameOwners(userId: Id) {
  const { writtenBy, writtenElsewhere = {} } = zvStorage.p
  choose(typeof writtenBy === 'string' ? writtenBy : userId, place() ?? present())
  for (const [tenantKey, text] of Object.entries(writtenElsewhere as Record<string, string>)) {
    const { writtenBy: owner = userId, ...words } = parse(text)
    choose(owner, tenantKey)
    for (const [key, value] of Object.entries(words)) zvStorage.set(key, value)
  }
  for (const key of ['writtenBy', 'writtenElsewhere']) zvStorage.set(key, undefined)
}

function parse(text: string): { writtenBy?: Id } {
  try {
    return JSON.parse(text) as object
  } catch {
    return {} // nobody can read it
  }
}

/** What the user has written, or somebody else, by its names in the map. */
const namesOf = (owner: string) =>
  Object.keys(zvStorage.p).filter((name) => (owner === zvStorage.owner() ? isWritten(name) : name.startsWith(owner)))

/** Whether something stands in it: of a draft, a chosen quote alone says nothing. */
const hasWords = (entry: unknown) => {
  const { quoteMessage: _quote, cmId: _number, rapid: _kind, ...words } = Object(entry) as Record<string, unknown>
  return Object.values(words).some((word) => word && (!Array.isArray(word) || word.length))
}

const owners = () => [...new Set([zvStorage.owner(), ...((zvStorage.p[OTHER_OWNERS] ?? []) as string[])])]

/** What a user who leaves would lose, here and in other organisations, also before the chat has started. */
function losses() {
  const written = owners().flatMap((owner) =>
    namesOf(owner).flatMap((name) => (hasWords(zvStorage.p[name]) ? [name.replace(owner, '')] : [])),
  )
  return Object.entries(LOSSES).flatMap(([beginning, what]) =>
    written.some((key) => key.startsWith(beginning)) ? [what] : [],
  )
}

/** Deletes what somebody has written, with the files that wait with it. */
function remove(owner: string) {
  for (const name of namesOf(owner)) zvStorage.set(name, undefined)
  if (!owner) return
  const files = Database.getKeys(WRITTEN_FILES + owner).then((keys) => Promise.all(keys.map(Database.remove)))
  files.catch(() => undefined) // those that stay go with the next start that can use the database
}

/** Deletes what nobody has come for in a month, and what another tab has still stored when its user had signed out. */
function forgetOld() {
  const names = Object.keys(zvStorage.p).filter((name) => name.startsWith(OWNED))
  for (const owner of new Set(names.map((name) => `${name.split('/', 3).join('/')}/`)))
    if (!(Number(zvStorage.p[owner + LAST_HERE]) > Date.now() - MONTH)) remove(owner)
}

/** What a user has written and not sent. It outlives a session that has ended by itself. */
export const writtenWords = {
  returnToPlace,
  belongTo,
  owners,
  losses,
  wait,
  forget: () => owners().forEach(remove),
  forgetOld,
  /** The organisation of the session, whichever a tab without a user has looked at since. */
  place,
  /** Whether the words belong to the organisation of this page: another tab can have left it. */
  areOfThisPlace: () => zvStorage.newestWritten(PLACE) === present(),
  /** Whether anybody's words are still here, and with them the photos that they need. */
  areAwaited: () => Object.keys(zvStorage.p).some((name) => name.endsWith(LAST_HERE) || name === 'writtenBy'),
  /** False from a sign-out that the user chose until the next sign-in: what comes late then is stored no more. */
  areKept: () => LAST_HERE in zvStorage.p,
}
