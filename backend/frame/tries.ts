import { isIPv6 } from 'node:net'
import type { Id, Ms } from '@/shell/records'
import { refuse, type Call } from './call'
import { toldByProxy } from './ownAddress'
import { now, ownParts, type Tenant } from './tenant'
import { whoSignedInHere } from './tokens'

/** What can be guessed or asked for too often: how many one sender, and how many all strangers together have at once. */
const kinds = {
  signIn: { each: 5, all: 50, status: 403 },
  secondFactor: { each: 5, all: 50, status: 429 },
  /** Codes name no account, so an organisation has them in common. */
  code: { each: 200, all: 1000, status: 429 },
  /** Messages with a code. */
  message: { each: 5, all: 20, status: 429 },
  /** Addresses of which somebody learns whether they are taken: people type each, and correct some. */
  lookup: { each: 300, all: 300, status: 429 },
  /** Groups and chats are in the lists of all who are in them. */
  newGroup: { each: 200, all: 200, status: 429 },
} as const

/** An address has so many of each kind. Everybody in an office shares one, and only wrong tries count. */
const OF_ADDRESS = 500
/** A whole school gets its codes on one morning. */
const MESSAGES_OF_ADDRESS = 2000
/** Who has had them all gets one more after each pause. */
const PAUSE = 30_000
/**
 * Whoever was wrong so seldom at an account needn't wait for others, or they could keep everybody out: within an hour for
 * those at the same address, within a day for those at many.
 */
const SELDOM = 3
const HOUR = 3600_000
const DAY = 24 * HOUR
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

/** Where a call comes from. */
export const senderOf = (call: Call) =>
  networkOf(toldByProxy(call, 'X-Forwarded-For') || call.env.incoming.socket.remoteAddress || '')

/** One sender has a whole network of the long addresses, the first half of their groups. Some proxies add the port. */
function networkOf(sender: string) {
  const address = sender.replace(/^\[(.*)\](:\d+)?$|^([\d.]+):\d+$/, '$1$3').replace(/^::ffff:(?=.*\.)/i, '')
  if (!isIPv6(address)) return address
  const [start = '', end = ''] = new URL(`http://[${address.replace(/%.*/, '')}]`).hostname.slice(1, -1).split('::')
  const [first, last] = [start, end].map((part) => part.split(':').filter(Boolean)) as [string[], string[]]
  const left = Array<string>(8 - first.length - last.length).fill('0')
  return [...first, ...left, ...last].slice(0, 4).join(':')
}

/** One limit of each list must let a try pass. */
function limitsFor(call: Call, kind: keyof typeof kinds, account?: Id): Limit[][] {
  const { each, all } = kinds[kind]
  const what = nameOf(kind, account)
  const person = call.get('me')?.id ?? whoSignedInHere(call)
  if (person && (!account || person === account)) return [[{ name: `${what} by ${person}`, most: each }]]
  const sender = senderOf(call)
  const most = kind === 'message' ? MESSAGES_OF_ADDRESS : OF_ADDRESS
  const seldomWithin = (period: Ms) => ({
    name: `${what} within ${period} from ${sender}`,
    most: SELDOM,
    pause: period / SELDOM,
  })
  const isUser = account !== undefined && call.get('tenant').users.has(account)
  return [
    [{ name: `${what} from ${sender}`, most: each }],
    [{ name: `every ${kind} from ${sender}`, most }, ...(isUser ? [seldomWithin(HOUR)] : [])],
    // Messages disturb those who get them, whoever has asked.
    [{ name: what, most: all }, ...(kind === 'message' ? [] : [seldomWithin(DAY)])],
  ]
}

function waitFor(tenant: Tenant, limits: Limit[][]) {
  const counted = countedUntil(tenant)
  const waitOf = ({ name, most, pause = PAUSE }: Limit) => (counted.get(name) ?? 0) - (most - 1) * pause - now()
  return Math.max(...limits.map((list) => Math.min(...list.map(waitOf))))
}

/** Whether `admitTry` would refuse. */
export const isTooOften = (call: Call, kind: keyof typeof kinds, account?: Id) =>
  waitFor(call.get('tenant'), limitsFor(call, kind, account)) > 0

/**
 * Refuses a try while there were too many; what it returns counts one, for those that turn out wrong. Whoever has signed in
 * with this browser before has tries of their own for the own account: nobody else can use them up.
 */
export function admitTry(call: Call, kind: keyof typeof kinds, account?: Id) {
  const limits = limitsFor(call, kind, account)
  const wait = waitFor(call.get('tenant'), limits)
  if (wait > 0) {
    const { each, status } = kinds[kind]
    const details = { lockedInMinutes: Math.ceil(wait / 60_000), maxAttemptsAllowed: each }
    refuse(status, 'too many tries', details, { 'Retry-After': String(Math.ceil(wait / 1000)) })
  }
  return () => {
    const counted = countedUntil(call.get('tenant'))
    for (const { name, most, pause = PAUSE } of limits.flat()) {
      counted.set(name, Math.min(Math.max(counted.get(name) ?? 0, now()) + pause, now() + most * pause))
      if (counted.size % MANY === 0) for (const [old, until] of counted) if (until <= now()) counted.delete(old)
    }
  }
}
