import { BASE_CONFIG } from '../config'
import type { Id } from '../records'
import { Database } from '../storage/Database'
import { isWritten, LOSSES, WRITTEN_FILES } from '../storage/keys'
import { zvStorage } from '../storage/zvStorage'

const OWNER = 'writtenBy'
/** The key of the organisation in which the words were written. */
const PLACE = 'writtenIn'
/** What was written in other organisations, by their keys: as text, since the words themselves go on changing. */
const ELSEWHERE = 'writtenElsewhere'

/** Whose words these are, or from where; nothing when that is damaged, which takes no words along. */
function read(key: typeof OWNER | typeof PLACE) {
  const name = zvStorage.p[key]
  return typeof name === 'string' ? name : undefined
}

const keys = () => Object.keys(zvStorage.p).filter((key) => isWritten(key) && key !== ELSEWHERE)

const remove = (names: string[]) => names.forEach((key) => zvStorage.set(key, undefined))

/** Whether something stands in it: of a draft, a chosen quote alone says nothing. */
const hasWords = (entry: unknown) => {
  const { quoteMessage: _quote, cmId: _number, rapid: _kind, ...words } = Object(entry) as Record<string, unknown>
  return Object.values(words).some((word) => word && (!Array.isArray(word) || word.length))
}

const writtenHere = () => keys().map((key) => [key, zvStorage.p[key]] as const)

/** What a user who leaves would lose, here and in other organisations, also before the chat has started. */
function losses() {
  const elsewhere = Object.values((zvStorage.p[ELSEWHERE] ?? {}) as Record<string, string>)
  return lossesAmong([...writtenHere(), ...elsewhere.flatMap((text) => Object.entries(parse(text)))])
}

function lossesAmong(entries: (readonly [string, unknown])[]) {
  const written = entries.filter(([, entry]) => hasWords(entry))
  return Object.entries(LOSSES).flatMap(([beginning, what]) =>
    written.some(([key]) => key.startsWith(beginning)) ? [what] : [],
  )
}

/** Deletes what was written here, with the files that wait with it. */
function forget() {
  remove([...keys(), ELSEWHERE])
  void removeFiles().catch(() => undefined) // those that stay go with the next start that can use the database
}

async function removeFiles() {
  await Promise.all((await Database.getKeys(WRITTEN_FILES)).map(Database.remove))
}

/** Another organisation has its own groups under the same ids, and perhaps its own id for the same person. */
function moveTo(place: string) {
  const { [place]: back, ...others } = (zvStorage.p[ELSEWHERE] ?? {}) as Record<string, string>
  const names = keys()
  const left = JSON.stringify(Object.fromEntries(names.map((key) => [key, zvStorage.p[key]])))
  zvStorage.set(ELSEWHERE, { ...others, [read(PLACE)!]: left })
  remove(names)
  for (const [key, value] of Object.entries(parse(back))) zvStorage.set(key, value)
}

/** Words that can't be read mustn't keep anybody from writing new ones. */
function parse(text = '{}') {
  try {
    return JSON.parse(text) as object
  } catch {
    return {}
  }
}

/** At the start of the app the organisation isn't known yet: it is the last one. */
const present = () => BASE_CONFIG.settings.serverTenantKey || read(PLACE)

/** A session goes on in its own organisation after a restart, also in a build for another one. */
const returnToPlace = () => {
  const { settings } = BASE_CONFIG
  settings.serverTenantKey = read(PLACE) ?? settings.serverTenantKey
}

/** Whoever is signed in finds the own words again, and never those of somebody else. */
function belongTo(userId: Id) {
  const place = present()
  if (read(PLACE) && read(PLACE) !== place) moveTo(place!)
  const owner = read(OWNER)
  if (owner && owner !== userId) remove(keys()) // those of other organisations have owners of their own
  if (owner !== userId) zvStorage.set(OWNER, userId)
  if (read(PLACE) !== place) zvStorage.set(PLACE, place)
}

/** What `belongTo` will remove of somebody else's: the words of another organisation still wait beside those of this one. */
function lossesThrough(userId?: Id) {
  const place = present()
  const elsewhere = (zvStorage.p[ELSEWHERE] ?? {}) as Record<string, string>
  const isHere = !read(PLACE) || read(PLACE) === place
  const entries = isHere ? writtenHere() : Object.entries(parse(elsewhere[place!]))
  const owner = entries.find(([key]) => key === OWNER)?.[1]
  return owner && owner !== userId ? lossesAmong(entries) : []
}

/** What a user has written and not sent. It outlives a session that has ended by itself. */
export const writtenWords = {
  returnToPlace,
  belongTo,
  losses,
  /** What the user would lose as soon as somebody else signs in. */
  lossesToOthers: () => lossesAmong(writtenHere()),
  lossesThrough,
  forget,
  /** The organisation of the session, whichever a tab without a user has looked at since. */
  place: () => read(PLACE),
  /** The user in this organisation; nobody from a sign-out that the user chose until the next sign-in. */
  owner: () => (OWNER in zvStorage.p ? `${String(zvStorage.p[PLACE])}/${String(zvStorage.p[OWNER])}` : undefined),
  /** Whether the words belong to the organisation of this page: another tab can have left it. */
  areOfThisPlace: () => zvStorage.newestWritten(PLACE) === present(),
  /** False from a sign-out that the user chose until the next sign-in: what comes late then is stored no more. */
  areKept: () => OWNER in zvStorage.p,
}
