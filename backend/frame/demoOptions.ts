import { randomInt } from 'node:crypto'
import { DataProblem } from './store/store'

export interface DemoOptions {
  /** One password for all demo users. */
  password?: string
  /** Passwords of single users, by id. */
  passwords?: Record<string, string>
  /** How many users, groups, events and posts of a channel there are at least, to try long lists. */
  users?: number
  groups?: number
  events?: number
  posts?: number
  /** An organisation of one's own, with nothing in it but its first administrator and a channel for everybody. */
  isEmpty?: boolean
}

const SHORTEST_PASSWORD = 8

/** The settings EMPTY, DEMO_PASSWORD, DEMO_PASSWORD_{user id}, DEMO_USERS, DEMO_GROUPS, DEMO_EVENTS and DEMO_POSTS. */
export function demoSettings(env = process.env): DemoOptions {
  const own = Object.entries(env).flatMap(([name, value]) => {
    const id = /^DEMO_PASSWORD_(\w+)$/.exec(name)?.[1]
    return id && value ? [[id.toLowerCase(), value]] : []
  })
  function count(name: string) {
    const number = Number(env[name] || 0)
    if (Number.isInteger(number) && number >= 0) return number
    throw new DataProblem(`${name}=${env[name]} is no number.`)
  }
  const chosen = [env.DEMO_PASSWORD, ...own.map(([, password]) => password)]
  if (chosen.some((password) => password && password.length < SHORTEST_PASSWORD))
    throw new DataProblem(`DEMO_PASSWORD needs ${SHORTEST_PASSWORD} characters: the app's form takes no shorter one.`)
  return {
    password: env.DEMO_PASSWORD || randomPassword(),
    passwords: Object.fromEntries(own),
    users: count('DEMO_USERS'),
    groups: count('DEMO_GROUPS'),
    events: count('DEMO_EVENTS'),
    posts: count('DEMO_POSTS'),
    isEmpty: Boolean(env.EMPTY),
  }
}

/** A password that is easy to read and to type: "Tamo-Rike-4821". */
function randomPassword() {
  const pick = (letters: string) => letters[randomInt(letters.length)]
  const syllables = () => `${pick('BDFGKLMNPRSTVZ')}${pick('aeiou')}${pick('bdfgklmnprstvz')}${pick('aeiou')}`
  return `${syllables()}-${syllables()}-${randomInt(1000, 10000)}`
}
