import type { Id, Iso } from '../records'
import { UserService } from '../session/UserService'
import { additions } from './additions'
import { get, post, put } from './answers'
import { isDrawnHere } from './newCmId'
import { ServerErrorService } from './ServerErrorService'

/** Something new, with the number that it got when it was first sent: that begins with the time. */
interface Numbered {
  cmId?: string
}
/** What servers say of a record: who has made it, and when. */
interface Made {
  id?: Id
  commentId?: Id
  userId?: Id
  createdAt?: Iso
  createdBy?: Id
  authorUserId?: Id
}

const DAY = 24 * 3600 * 1000
const drawnAt = (cmId: string) => Number(cmId.slice(0, 13))

/** What was sent in this run, by its number. */
const tried = new Map<string, object>()

/** The numbers of what was sent and answered in this run, by the ids of the records that came of it. */
const numbers = new Map<Id, string>()
const idOf = ({ id, commentId, userId }: Made) => id ?? commentId ?? userId

/** What servers write themselves. */
const GIVEN = ['id', 'createdAt', 'lastModified']

/**
 * Whether a record says what was sent: all texts, and the same lists. The server can have taken blanks around a text away, and put
 * its maker among the people.
 */
function says(made: unknown, sent: unknown): boolean {
  if (typeof sent === 'string') return (typeof made === 'string' ? made : '').trim() === sent.trim()
  if (Array.isArray(sent)) {
    const list = Array.isArray(made) ? made : []
    const others = list.filter((entry) => sent.includes(entry) || entry !== UserService.getUserId())
    return others.length === sent.length && sent.every((entry) => list.some((other) => says(other, entry)))
  }
  if (typeof sent !== 'object' || !sent || typeof made !== 'object' || !made) return true
  return Object.entries(sent).every(([name, value]) => {
    return GIVEN.includes(name) || !(name in made) || says((made as Record<string, unknown>)[name], value)
  })
}

/** Where the server knows the number, a request that got stuck in a tunnel can go again at once. */
export const mayComeTwice = ({ cmId }: Numbered) => ({ zvMayRepeat: Boolean(cmId && additions.areTaken) })

/** Finds what a first try has left on the server. */
async function sentBefore<T extends object, New extends Numbered>(record: New, load: () => Promise<T[]>) {
  const { cmId } = record
  if (!cmId || additions.areTaken) return undefined
  const first = tried.get(cmId) ?? record
  const isRepeated = tried.has(cmId) || !isDrawnHere(cmId)
  tried.set(cmId, first)
  if (!isRepeated) return undefined
  const myId = UserService.getUserId()
  const isOwn = ({ createdBy = myId!, authorUserId = createdBy, createdAt }: Made) =>
    authorUserId === myId && (!createdAt || Date.parse(createdAt) > drawnAt(cmId) - DAY)
  /** People also say the same twice. */
  const isAnother = (made: Made) => (numbers.get(idOf(made) ?? '') ?? cmId) !== cmId
  return (await load()).findLast((made) => isOwn(made) && !isAnother(made) && says(made, first))
}

/**
 * Sends something new, and at once again when its answer is lost. `send` gets what a first try has left on the server then, or when
 * the app has ended before the answer came. Servers that know the numbers recognise it themselves; for all others the app looks
 * into the list first.
 */
export async function sendOnce<T extends object, New extends Numbered, Result extends object>(
  record: New,
  load: () => Promise<T[]>,
  send: (made?: T) => Promise<Result>,
) {
  async function attempt() {
    const answer = await send(await sentBefore(record, load))
    const id = idOf(answer)
    if (id && record.cmId) numbers.set(id, record.cmId)
    return answer
  }
  return attempt().catch((error: unknown) => {
    if (!record.cmId || !ServerErrorService.probablyOffline(error)) throw error
    return attempt()
  })
}

/**
 * Sends something new to the address of its kind. What a first try has left there is changed in its place: `lists` are the addresses
 * where that would stand.
 */
export function sendNew<Result extends { id: Id }>(address: string, record: Numbered, lists = [`${address}/admin`]) {
  const load = async () => (await Promise.all(lists.map((list) => get<Result[]>(list)))).flat()
  return sendOnce(record, load, (made) =>
    made
      ? put<Result>(`${address}/${encodeURIComponent(made.id)}`, { ...record, id: made.id })
      : post<Result>(address, record, mayComeTwice(record)),
  )
}
