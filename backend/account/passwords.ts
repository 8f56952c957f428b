import { randomBytes, scryptSync, timingSafeEqual } from 'node:crypto'
import type { Id, Ms } from '@/shell/records'
import type { User } from '@/user/data/User'
import { refuse } from '../frame/call'
import { now, ownRecords, type Tenant } from '../frame/tenant'

const ATTEMPTS = 5
const LOCK_MINUTES = 15
const MINUTE = 60_000

const passwordsOf = ownRecords('passwords', () => ({
  hashes: new Map<Id, string>(),
  failures: new Map<Id, number>(),
  lockedUntil: new Map<Id, Ms>(),
}))

const derive = (password: string, salt: Buffer) => scryptSync(password, salt, 32, { N: 4096 })

/** Salt and hash; the password itself is kept nowhere. */
export function hashPassword(password: string) {
  const salt = randomBytes(16)
  return `${salt.toString('hex')}:${derive(password, salt).toString('hex')}`
}

export const setPasswordHash = (tenant: Tenant, userId: Id, hash: string) =>
  void passwordsOf(tenant).hashes.set(userId, hash)

export function lockSignIn(tenant: Tenant, userId: Id, until = now() + LOCK_MINUTES * MINUTE) {
  passwordsOf(tenant).lockedUntil.set(userId, until)
  passwordsOf(tenant).failures.delete(userId)
}

export function isPassword(tenant: Tenant, userId: Id, password: string) {
  const [salt = '', hash = ''] = (passwordsOf(tenant).hashes.get(userId) ?? '').split(':')
  return hash !== '' && timingSafeEqual(derive(password, Buffer.from(salt, 'hex')), Buffer.from(hash, 'hex'))
}

/** Ends the call unless the password is right: 401, or 403 while too many wrong ones lock the account. */
export function checkPassword(tenant: Tenant, userId: Id, password: string) {
  const { failures } = passwordsOf(tenant)
  refuseLocked(tenant, userId)
  if (isPassword(tenant, userId, password)) {
    failures.delete(userId)
    return
  }
  const failed = (failures.get(userId) ?? 0) + 1
  failures.set(userId, failed)
  if (failed >= ATTEMPTS) lockSignIn(tenant, userId)
  refuseLocked(tenant, userId)
  refuse(401, 'wrong name or password')
}

function refuseLocked(tenant: Tenant, userId: Id) {
  const minutes = Math.ceil(((passwordsOf(tenant).lockedUntil.get(userId) ?? 0) - now()) / MINUTE)
  if (minutes <= 0) return
  refuse(403, 'account locked', { lockedInMinutes: Math.min(minutes, LOCK_MINUTES), maxAttemptsAllowed: ATTEMPTS })
}

const wellKnown = new Set(
  'password password1 passwort passwort1 passw0rd 12345678 123456789 1234567890 11111111 qwertyui qwertz123 qwerty123 iloveyou football baseball sunshine princess superman letmein1 welcome1 hallo123 abcd1234 abc12345'.split(
    ' ',
  ),
)
const strong = [/[A-Z]/, /[a-z]/, /\d/, /[!@#$%^&*\-=?_+]/]

/** Takes a user's new password, or ends the call when it breaks the tenant's rules. */
export function setPassword(tenant: Tenant, user: User, password: string) {
  if (wellKnown.has(password.toLowerCase())) refuse(400, 'password refused', { password: 'TOO_COMMON' })
  const classes = tenant.properties.strongerPasswordPolicyEnabled ? strong : []
  if (password.length < 8 || classes.some((characters) => !characters.test(password)))
    refuse(400, 'password refused', { password: 'TOO_WEAK' })
  setPasswordHash(tenant, user.id, hashPassword(password))
  passwordsOf(tenant).lockedUntil.delete(user.id)
}
