import type { HttpBindings } from '@hono/node-server'
import type { Context } from 'hono'
import { HTTPException } from 'hono/http-exception'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import type { Multilingual, Restriction } from '@/shell/records'
import type { User } from '@/user/data/User'
import { givenText } from '@/ui/utilities/visibleText'
import { isUsual, limitsOf } from './limits'
import type { Bytes, KeptBytes } from './store/keptBytes'
import type { Tenant } from './tenant'

/** What the common steps of `server.ts` have found out before a service's handler runs. */
export type CallEnv = {
  Bindings: HttpBindings
  Variables: {
    tenant: Tenant
    me?: User
    tenants: Map<string, Tenant>
    /** Gives what a record is to hold of an upload. Ends the call when there is no room for it; absent when nothing is kept. */
    keepUpload?: (bytes: Bytes) => Promise<Bytes | KeptBytes>
    /**
     * Said by a reading call that changes something, too. Its answer waits for that to be kept, and is refused without it where it
     * would be wrong.
     */
    alsoChanges?: 'what it tells' | 'who has read it'
  }
}
export type Call = Context<CallEnv>

/** As "METHOD service/path". */
export const nameOf = ({ req }: Call) =>
  `${req.method} ${req.path.replace(/^\/service\/(\w+)\/v1/, '$1').replace(/\/$/, '')}`

/** Long questions have a body. */
export const onlyAsks = (call: Call) =>
  /^(GET|HEAD|OPTIONS) |\/(search|metadata|visibility)(\/public)?$/.test(nameOf(call))

/** Ends a call with an error answer in the form that the clients read. */
export function refuse(
  status: ContentfulStatusCode,
  message = '',
  details: Record<string, unknown> = {},
  headers?: Record<string, string>,
): never {
  throw new HTTPException(status, { res: Response.json({ status: { details }, message }, { status, headers }) })
}

/** The organisation and the signed-in user of a call; 401 when nobody is signed in. */
export function signedIn(call: Call) {
  const me = call.get('me')
  return me ? { tenant: call.get('tenant'), me } : refuse(401)
}

/** The caller of an address that names the user: it must be the signed-in one. */
export function signedInAs(call: Call, userId: string | undefined) {
  const caller = signedIn(call)
  return caller.me.id === userId ? caller : refuse(400, 'not your own record')
}

/** The caller of what only administrators may do. */
export function signedInAdmin(call: Call) {
  const caller = signedIn(call)
  return caller.me.admin ? caller : refuse(400, 'administrators only')
}

/** A record from a client. Its fields may hold anything: clients send what they like. */
export type Sent = Record<string, unknown>

/** The record in a request's body. */
export async function bodyOf(call: Call): Promise<Sent> {
  const body = parsed(Buffer.from(await call.req.arrayBuffer()))
  if (!isRecord(body)) refuse(400, 'a record is expected')
  return isUsual(body, limitsOf(nameOf(call))) ? body : refuse(413, 'too large')
}

/** The reader that comes with requests copies large ones several times. */
function parsed(json: Buffer): unknown {
  try {
    return JSON.parse(json.toString())
  } catch {
    return undefined
  }
}

export const isRecord = (value: unknown): value is Sent =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
export const recordOf = (value: unknown): Sent => (isRecord(value) ? value : {})
export const recordsIn = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : [])
/** What a client has sent for each language. */
export const byLanguage = <T>(value: unknown, read: (entry: unknown, language: string) => T): Record<string, T> =>
  Object.fromEntries(
    Object.entries(recordOf(value))
      .filter(([language]) => /^[a-z]{2}$/.test(language))
      .map(([language, entry]) => [language, read(entry, language)]),
  )
/** What stands in a record under a name that a client has chosen: every object has a "constructor", too. */
export const partOf = <T>(record: Record<string, T>, name: string): T | undefined =>
  Object.hasOwn(record, name) ? record[name] : undefined
export const textOf = (value: unknown) => (typeof value === 'string' ? value : '')
/** For names: one in which nothing can be seen is none. */
export const nameFrom = (value: unknown) => givenText(textOf(value))
/** Ids, words or choices: each counts once. */
export const textsOf = (value: unknown) =>
  Array.isArray(value) ? [...new Set(value)].filter((entry): entry is string => typeof entry === 'string') : []
/** Reads a protection list, which holds one name at most. */
export const protectionOf = (value: unknown) => textsOf(value).filter((role) => role === 'ADMIN' || role === 'SUPERIOR')
/** Reads lists of ids by the field that they belong to. */
export const idListsOf = (value: unknown) =>
  isRecord(value) ? Object.fromEntries(Object.entries(value).map(([field, ids]) => [field, textsOf(ids)])) : undefined
/** Reads whom a rule reaches: the options of profile fields, by the number or the name of the field. */
export const ruleOf = (value: unknown) =>
  isRecord(value)
    ? idListsOf(Object.fromEntries(Object.entries(value).filter(([field]) => /^(custom)?(\d|10)$/.test(field))))
    : undefined

export const textsByLanguage = (value: unknown): Multilingual =>
  Object.fromEntries(Object.entries(recordOf(value)).filter(([, text]) => typeof text === 'string')) as Multilingual
export const flagsOf = <Key extends string>(value: unknown, keys: readonly Key[]) =>
  Object.fromEntries(keys.map((key) => [key, recordOf(value)[key] === true])) as Record<Key, boolean>
/** The number of one of the organisation's colours; -1 stands for none. */
export const colorIn = (options: unknown) => {
  const color = String(recordOf(options).color)
  return /^[0-6]$/.test(color) ? color : '-1'
}
export const restrictionOf = (value: unknown): Restriction => {
  const { userIds, userGroupIds, emails } = recordOf(value)
  return {
    userIds: textsOf(userIds),
    userGroupIds: textsOf(userGroupIds),
    ...(emails ? { emails: textsOf(emails) } : {}),
  }
}
