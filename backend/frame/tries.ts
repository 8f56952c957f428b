import type { Id, Ms } from '@/shell/records'
import { refuse, type Call } from './call'
import { now, ownParts, type Tenant } from './tenant'
import { whoSignedInHere } from './tokens'

/** What can be guessed or asked for too often: how many one sender, and how many all strangers together have at once. */
const kinds = {
  signIn: { each: 5, all: 50, status: 403 },
  secondFactor: { each: 5, all: 50, status: 429 },
  /** Codes name no account, so an organisation has them in common. */
  code: { each: 50, all: 1000, status: 429 },
  /** Messages with a code. */
  message: { each: 5, all: 20, status: 429 },
} as const

/** An address has so many in all. Everybody in an office shares one, and only wrong tries count. */
const OF_ADDRESS = 500
/** Who has had them all gets one more after each pause. */
const PAUSE = 30_000
/** An address that was wrong so seldom within a day needn't wait for others, or they could keep everybody out. */
const SELDOM = 3
const DAY = 24 * 3600_000
const MANY = 10_000

interface Limit {
  name: string
  most: number
  pause?: Ms
}

/** When nothing of what was tried counts any more, by who tried what. */
const countedUntil = ownParts(() => new Map<string, Ms>())

const nameOf = (kind: keyof typeof kinds, account = '') => `${kind} ${account}`

/** For a secret that has been replaced: what was guessed of the old one, wherever, says nothing of the new one. */
export function forgetTries(tenant: Tenant, kind: keyof typeof kinds, account: Id) {
  const counted = countedUntil(tenant)
  const what = nameOf(kind, account)
  for (const name of counted.keys()) if (name === what || name.startsWith(`${what} `)) counted.delete(name)
}

/**
 * Refuses a try while there were too many; what it returns counts one, for those that turn out wrong. Whoever has signed in
 * with this browser before has tries of their own for the own account: nobody else can use them up.
 */
export function admitTry(call: Call, kind: keyof typeof kinds, account?: Id) {
  const counted = countedUntil(call.get('tenant'))
  const { each, all, status } = kinds[kind]
  const what = nameOf(kind, account)
  const person = call.get('me')?.id ?? whoSignedInHere(call)
  const address = call.env.incoming.socket.remoteAddress
  const seldom = { name: `${what} today from ${address}`, most: SELDOM, pause: DAY / SELDOM }
  /** One limit of each list must let the try pass. */
  const limits: Limit[][] =
    person && (!account || person === account)
      ? [[{ name: `${what} by ${person}`, most: each }]]
      : [
          [{ name: `${what} from ${address}`, most: each }],
          [{ name: `from ${address}`, most: OF_ADDRESS }],
          // Messages disturb those who get them, whoever has asked.
          [{ name: what, most: all }, ...(kind === 'message' ? [] : [seldom])],
        ]

  const waitFor = ({ name, most, pause = PAUSE }: Limit) => (counted.get(name) ?? 0) - (most - 1) * pause - now()
  const wait = Math.max(...limits.map((list) => Math.min(...list.map(waitFor))))
  if (wait > 0) {
    const details = { lockedInMinutes: Math.ceil(wait / 60_000), maxAttemptsAllowed: each }
    refuse(status, 'too many tries', details, { 'Retry-After': String(Math.ceil(wait / 1000)) })
  }
  return () => {
    for (const { name, most, pause = PAUSE } of limits.flat()) {
      counted.set(name, Math.min(Math.max(counted.get(name) ?? 0, now()) + pause, now() + most * pause))
      if (counted.size % MANY === 0) for (const [old, until] of counted) if (until <= now()) counted.delete(old)
    }
  }
}
