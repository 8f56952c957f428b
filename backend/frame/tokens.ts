import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { getCookie, setCookie } from 'hono/cookie'
import type { Id } from '@/shell/records'
import type { User } from '@/user/data/User'
import { noteAct } from './acts'
import type { Call } from './call'
import { claimsOf, isHere, type Claims } from './rights'
import { LargeMap } from './store/large'
import { now, ownRecords, type Tenant } from './tenant'

const DAY = 24 * 3600 * 1000
const LIFETIME = 60 * DAY
/** Tokens that are older than this are replaced with the next answer, so that nobody who uses the app is signed out. */
const RENEWAL = 7 * DAY
/** What was sent just before the sign-out still arrives. */
const UNDER_WAY = 10_000

interface Payload {
  /** The claims, as JSON of its own. */
  user: string
  tenant: string
  issuedAt: number
  serial: number
  /** The serial of the token with which the user has signed in; absent in that one. */
  session?: number
}

/** How one tenant signs its tokens, and what tests have changed about them. */
const issuerOf = ownRecords('tokens', () => ({
  key: randomBytes(32),
  lastSerial: 0,
  /** Tokens up to this serial have ended, by user. */
  endedUpTo: new Map<Id, number>(),
  /** When users have signed out, by the sessions that this has ended. */
  signedOut: new LargeMap<number>(),
  /** The one of them that goes on, by user. */
  spared: new Map<Id, number>(),
  /** Tokens up to this serial are replaced with the next answer. */
  renewUpTo: new Map<Id, number>(),
  /** Claims that differ from the user's real ones. */
  otherClaims: new Map<Id, Partial<Claims>>(),
}))

/** What rights may take: browsers refuse an answer when all of its headers together are larger than 256 KB. */
const ROOM = 240 * 1024

/** The last of these rights, as many as a token has room for. */
function fitting(permissions: string[]) {
  let room = ROOM
  // Each stands in quotation marks, in JSON inside of JSON, of which three characters become four.
  const lastLeftOut = permissions.findLastIndex(({ length }) => (room -= ((length + 5) * 4) / 3) < 0)
  return permissions.slice(lastLeftOut + 1)
}

function claimsText(tenant: Tenant, user: User) {
  const claims = { ...claimsOf(tenant, user), ...issuerOf(tenant).otherClaims.get(user.id) }
  return JSON.stringify({ ...claims, permissions: fitting(claims.permissions) })
}

const encode = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url')
const head = encode({ alg: 'HS256', typ: 'JWT' })
const sign = (tenant: Tenant, text: string) => createHmac('sha256', issuerOf(tenant).key).update(text).digest()

/** Goes by the time, so that no token of an earlier run has a higher one, even when the last of them were not kept. */
function nextSerial(tenant: Tenant) {
  const issuer = issuerOf(tenant)
  return (issuer.lastSerial = Math.max(now(), issuer.lastSerial + 1))
}

/** A new token with what the user may do now, for a session that goes on with it or a new one. */
export function issueToken(tenant: Tenant, user: User, session?: number) {
  const payload: Payload = {
    user: claimsText(tenant, user),
    tenant: tenant.properties.tenantKey,
    issuedAt: now(),
    serial: nextSerial(tenant),
    session,
  }
  const text = `${head}.${encode(payload)}`
  return `${text}.${sign(tenant, text).toString('base64url')}`
}

const COOKIE = 'signed-in-before'
const YEAR = 365 * 24 * 3600
const cookieOf = (tenant: Tenant, userId: Id) =>
  `${userId}.${sign(tenant, `${COOKIE} ${userId}`).toString('base64url')}`

/** The answer to a sign-in: the token travels in its header. The browser stays known when it has ended. */
export function answerSignedIn(call: Call, tenant: Tenant, user: User) {
  call.header('X-AUTH-TOKEN', issueToken(tenant, user))
  const options = { path: '/service', maxAge: YEAR, httpOnly: true, sameSite: 'Strict' } as const
  setCookie(call, COOKIE, cookieOf(tenant, user.id), options)
  noteAct(tenant, user.id)
  return call.body(null, 204)
}

/** Who was the last to sign in with this browser. It proves no more than that. */
export function whoSignedInHere(call: Call): Id | undefined {
  const cookie = getCookie(call, COOKIE) ?? ''
  const [userId = ''] = cookie.split('.')
  const expected = cookieOf(call.get('tenant'), userId)
  return isSame(Buffer.from(cookie), Buffer.from(expected)) ? userId : undefined
}

const isSame = (given: Buffer, expected: Buffer) => given.length === expected.length && timingSafeEqual(given, expected)

export interface Session {
  user: User
  serial: number
  /** What all tokens of one sign-in have in common. */
  id: number
  /** The token that the next answer must bring when this one has become outdated. */
  renewed(): string | undefined
}

/**
 * Tells who sent a token, as often as it is asked: nobody when it is forged, too old, of another tenant or of somebody who
 * has to stay out by then.
 */
export function sessionReader(tenant: Tenant, token: string | undefined): () => Session | undefined {
  const [, body = '', signature = ''] = token?.split('.') ?? []
  if (!isSame(Buffer.from(signature, 'base64url'), sign(tenant, `${head}.${body}`))) return () => undefined
  const payload = JSON.parse(Buffer.from(body, 'base64url').toString()) as Payload
  const { id } = JSON.parse(payload.user) as Claims
  const session = payload.session ?? payload.serial
  return () => {
    const user = tenant.users.get(id)
    if (!isHere(user)) return undefined
    if (payload.tenant !== tenant.properties.tenantKey || now() > payload.issuedAt + LIFETIME) return undefined
    const { endedUpTo, spared, signedOut } = issuerOf(tenant)
    if (now() > (signedOut.get(String(session)) ?? Infinity) + UNDER_WAY) return undefined
    if (payload.serial <= (endedUpTo.get(id) ?? 0) && payload.serial !== spared.get(id)) return undefined
    const outdated = () =>
      payload.user !== claimsText(tenant, user) ||
      now() > payload.issuedAt + RENEWAL ||
      payload.serial <= (issuerOf(tenant).renewUpTo.get(id) ?? 0)
    const renewed = () => (outdated() ? issueToken(tenant, user, session) : undefined)
    return { user, serial: payload.serial, id: session, renewed }
  }
}
export const readToken = (tenant: Tenant, token: string | undefined) => sessionReader(tenant, token)()

/** Ends all tokens that the user holds now, but for one of them. */
export function endTokens(tenant: Tenant, userId: Id, but?: string) {
  const session = readToken(tenant, but)
  const { endedUpTo, spared } = issuerOf(tenant)
  endedUpTo.set(userId, nextSerial(tenant))
  if (session?.user.id === userId) spared.set(userId, session.serial)
  else spared.delete(userId)
}

/** Ends one session, whoever holds which of its tokens. */
export function signOut(tenant: Tenant, token: string | undefined) {
  const session = readToken(tenant, token)
  const { signedOut } = issuerOf(tenant)
  for (const [id, time] of signedOut) if (now() > time + LIFETIME + UNDER_WAY) signedOut.delete(id)
  if (session && !signedOut.has(String(session.id))) signedOut.set(String(session.id), now())
}

/** Makes the next answer bring a new token, with other claims than the records say if some are given. */
export function renewTokens(tenant: Tenant, userId: Id, claims: Partial<Claims>) {
  const issuer = issuerOf(tenant)
  issuer.renewUpTo.set(userId, nextSerial(tenant))
  issuer.otherClaims.set(userId, claims)
}

/** Gives new records of a tenant the old ones' key, so that its users stay signed in. */
export const keepKey = (old: Tenant, fresh: Tenant) => void (issuerOf(fresh).key = issuerOf(old).key)
