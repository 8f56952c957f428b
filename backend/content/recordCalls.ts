import { Hono } from 'hono'
import type { Id, Whole } from '@/shell/records'
import type { User } from '@/user/data/User'
import type { ContentRecord } from '@/content/ContentRecord'
import {
  bodyOf,
  byLanguage,
  nameFrom,
  refuse,
  signedIn,
  signedInAdmin,
  textOf,
  type Call,
  type CallEnv,
  type Sent,
} from '../frame/call'
import { edit, NEVER } from '../frame/edits'
import { isMember, isOwner, isOwnerOrAllowedAuthor } from '../frame/membership'
import { rolesFrom, type Roles, type Shared } from '../frame/rights'
import { choose, newId, ownRecords, type Tenant } from '../frame/tenant'
import { createdByClients } from '../frame/sentBefore'

interface Kind<T> {
  /** As their records are called where they are kept. */
  kind: string
  /** The beginning of new ids. */
  prefix: string
  /** Reads what the kind has of its own from what a client has sent. */
  read(body: Sent, before: T | undefined, roles: Roles, call: Call): Whole<Omit<T, keyof ContentRecord>>
  /** Adds what a record shows to one user, or to a visitor. */
  complete?(tenant: Tenant, record: T, user: User | undefined, call: Call): T
  /** Leaves some records out, by who asks. */
  isFor?(record: T, call: Call): boolean
  /** Keeps some records from visitors, whatever their areas are. */
  isInternal?(record: T): boolean
}

const nobody = { userIds: [], userGroupIds: [] }

/** The names of a record or of what belongs to it. */
export const namesFrom = (value: unknown) => byLanguage(value, textOf)
export function neededNames(value: unknown) {
  const names = Object.entries(namesFrom(value))
  const isComplete = names.length && names.every(([, name]) => nameFrom(name))
  return isComplete ? Object.fromEntries(names) : refuse(400, 'a name is missing')
}

/** The calls for one kind of the organisation's records, such as its calendars, and the records that they stand on. */
export function recordCalls<T extends ContentRecord & Shared>({
  kind,
  prefix,
  read,
  complete = (_tenant, record) => record,
  isFor = () => true,
  isInternal = () => false,
}: Kind<T>) {
  const recordsOf = ownRecords(kind, () => new Map<Id, T>())
  /** The favourites of users, as "user record". */
  const favoritesOf = ownRecords(`${kind} favorites`, () => new Set<string>())
  const created = createdByClients(kind)
  const calls = new Hono<CallEnv>()

  /** The record as one user sees it, or a visitor. Whom it doesn't name sees what visitors see, and not who may do what. */
  function recordFor(call: Call, tenant: Tenant, record: T, user?: User): T {
    const reader = user && (user.admin || isMember(tenant, record, user)) ? user : undefined
    return {
      lastModified: NEVER,
      ...complete(tenant, record, reader, call),
      ...(reader ? undefined : { readerRestriction: nobody, authorRestriction: nobody, ownerRestriction: nobody }),
      favorite: favoritesOf(tenant).has(`${user?.id} ${record.id}`),
    }
  }
  const all = (tenant: Tenant) => [...recordsOf(tenant).values()]
  const isPublic = (record: T) => record.activeInPublicArea && !isInternal(record)
  /** Users see what names them, which administrators need as well, and at least what visitors see. */
  const isSeenBy = (tenant: Tenant, record: T, user: User) =>
    record.activeInInternalArea && (isPublic(record) || isMember(tenant, record, user))
  const ofUser = (tenant: Tenant, user: User) => all(tenant).filter((record) => isSeenBy(tenant, record, user))

  /** The record that a call's address names; 404 for everybody who doesn't see it. */
  function recordOfCall(call: Call) {
    const { tenant, me } = signedIn(call)
    const record = recordsOf(tenant).get(call.req.param('id') ?? '')
    if (!record || !(me.admin || isSeenBy(tenant, record, me))) return refuse(404, 'no such record')
    return { tenant, me, record, answer: () => call.json(recordFor(call, tenant, record, me)) }
  }

  /** The record of a call that only authors, owners and administrators may make. */
  function writableRecordOfCall(call: Call) {
    const found = recordOfCall(call)
    const { tenant, me, record } = found
    return me.admin || isOwnerOrAllowedAuthor(tenant, record, me, true) ? found : refuse(400, 'for authors only')
  }

  /** The record of a call that only owners and administrators may make. */
  function ownRecordOfCall(call: Call) {
    const found = recordOfCall(call)
    return found.me.admin || isOwner(found.tenant, found.record, found.me) ? found : refuse(400, 'for owners only')
  }

  function fieldsFrom(call: Call, body: Sent, before?: T) {
    const { tenant, me } = signedIn(call)
    const roles = rolesFrom(tenant, me, body, before)
    const common: Whole<Omit<ContentRecord, 'id' | 'favorite' | 'lastModified'>> = {
      names: neededNames(body.names),
      activeInInternalArea: body.activeInInternalArea === true,
      activeInPublicArea: body.activeInPublicArea === true,
      readerRestriction: roles.readerRestriction,
    }
    return { ...common, ...read(body, before, roles, call) }
  }

  calls.get('/', (call) => {
    const { tenant, me } = signedIn(call)
    const records = ofUser(tenant, me).filter((record) => isFor(record, call))
    return call.json(records.map((record) => recordFor(call, tenant, record, me)))
  })

  calls.get('/public', (call) => {
    const tenant = call.get('tenant')
    const records = all(tenant).filter((record) => isPublic(record) && isFor(record, call))
    return call.json(records.map((record) => recordFor(call, tenant, record)))
  })

  calls.get('/admin', (call) => {
    const { tenant, me } = signedInAdmin(call)
    return call.json(all(tenant).map((record) => recordFor(call, tenant, record, me)))
  })

  calls.post('/', async (call) => {
    const body = await bodyOf(call)
    const { tenant, me } = signedInAdmin(call)
    const before = recordsOf(tenant).get(created.find(tenant, me, body.cmId) ?? '')
    if (before && created.isEdited(tenant, me, body.cmId, before)) return call.json(recordFor(call, tenant, before, me))
    const fields = fieldsFrom(call, body, before)
    const record = { id: before?.id ?? newId(prefix), favorite: false, ...fields } as unknown as T
    recordsOf(tenant).set(record.id, record)
    created.note(tenant, me, body.cmId, record.id, record)
    return call.json(recordFor(call, tenant, record, me))
  })

  calls.put('/:id', async (call) => {
    const body = await bodyOf(call)
    const { record, answer } = ownRecordOfCall(call)
    edit(record, body, () => Object.assign(record, fieldsFrom(call, body, record)))
    return answer()
  })

  calls.delete('/:id', (call) => {
    const { tenant, record } = ownRecordOfCall(call)
    recordsOf(tenant).delete(record.id)
    return call.body(null, 204)
  })

  calls.put('/:id/favorite', async (call) => {
    const { favorite } = await bodyOf(call)
    const { tenant, me, record, answer } = recordOfCall(call)
    choose(favoritesOf(tenant), `${me.id} ${record.id}`, favorite === true)
    return answer()
  })

  return { calls, recordsOf, ofUser, writableRecordOfCall }
}
