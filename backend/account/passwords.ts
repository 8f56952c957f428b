import { randomBytes, scryptSync, timingSafeEqual } from 'node:crypto'
import type { Id } from '@/shell/records'
import type { User } from '@/user/data/User'
import { refuse, type Call } from '../frame/call'
import { endSessions } from '../frame/socket'
import { LargeMap } from '../frame/store/large'
import { ownRecords, type Tenant } from '../frame/tenant'
import { admitTry, forgetTries } from '../frame/tries'

interface Passwords {
  hashes: LargeMap<string>
  locked: Set<Id>
  /** Of people who have chosen none, and come in with the company account that they got with the invitation. */
  first?: string
}

const passwordsOf = ownRecords('passwords', (): Passwords => ({ hashes: new LargeMap(), locked: new Set() }))

const derive = (password: string, salt: Buffer) => scryptSync(password, salt, 32, { N: 4096 })

/** Salt and hash; the password itself is kept nowhere. */
export function hashPassword(password: string) {
  const salt = randomBytes(16)
  return `${salt.toString('hex')}:${derive(password, salt).toString('hex')}`
}

export const setPasswordHash = (tenant: Tenant, userId: Id, hash: string) =>
  void passwordsOf(tenant).hashes.set(userId, hash)

export const setFirstPasswordHash = (tenant: Tenant, hash: string) => void (passwordsOf(tenant).first = hash)

/** Keeps somebody out until there is a new password. */
export const lockSignIn = (tenant: Tenant, userId: Id) => void passwordsOf(tenant).locked.add(userId)

export function isPassword(tenant: Tenant, userId: Id, password: string) {
  const { hashes, first = '' } = passwordsOf(tenant)
  const [salt = '', hash = ''] = (hashes.get(userId) ?? first).split(':')
  return hash !== '' && timingSafeEqual(derive(password, Buffer.from(salt, 'hex')), Buffer.from(hash, 'hex'))
}

let turn = Promise.resolve()
/** A hash takes ten milliseconds. When many sign in at once, everybody else gets answers in between. */
const ownTurn = () => (turn = turn.then(() => new Promise(setImmediate)))

/** Ends the call unless the password is right: 401, or 403 when there were too many wrong ones. */
export async function checkPassword(call: Call, userId: Id, password: string) {
  await ownTurn()
  const tenant = call.get('tenant')
  if (passwordsOf(tenant).locked.has(userId))
    refuse(403, 'account locked', { lockedInMinutes: 15, maxAttemptsAllowed: 5 })
  const countWrong = admitTry(call, 'signIn', userId)
  if (isPassword(tenant, userId, password)) return
  countWrong()
  admitTry(call, 'signIn', userId) // the last one tells how long to wait
  refuse(401, 'wrong name or password')
}

const wellKnown = new Set(
  'password password1 passwort passwort1 passw0rd 12345678 123456789 1234567890 11111111 qwertyui qwertz123 qwerty123 iloveyou football baseball sunshine princess superman letmein1 welcome1 hallo123 abcd1234 abc12345'.split(
    ' ',
  ),
)
const strong = [/[A-Z]/, /[a-z]/, /\d/, /[!@#$%^&*\-=?_+]/]

/**
 * Takes a user's new password, or ends the call when it breaks the tenant's rules. Whoever else was signed in with the old
 * one is no longer.
 */
export function setPassword(call: Call, user: User, password: string) {
  const tenant = call.get('tenant')
  if (wellKnown.has(password.toLowerCase())) refuse(400, 'password refused', { password: 'TOO_COMMON' })
  const classes = tenant.properties.strongerPasswordPolicyEnabled ? strong : []
  if (password.length < 8 || classes.some((characters) => !characters.test(password)))
    refuse(400, 'password refused', { password: 'TOO_WEAK' })
  setPasswordHash(tenant, user.id, hashPassword(password))
  passwordsOf(tenant).locked.delete(user.id)
  forgetTries(tenant, 'signIn', user.id)
  endSessions(tenant, user.id, call.req.header('X-AUTH-TOKEN'))
}
