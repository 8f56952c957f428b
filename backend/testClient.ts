import type { ServerDate } from '@/shell/records'
import { startServer, type ServerOptions } from './server'

export const PASSWORD = 'Sunny-Harbour-7'

/** What the clocks of a time zone show in some minutes. */
export function clockIn(timeZone: string, minutes: number): ServerDate {
  const [year, month, day, hour, minute] = new Date(Date.now() + minutes * 60_000)
    .toLocaleString('sv-SE', { timeZone })
    .split(/\D/)
    .map(Number) as [number, number, number, number, number]
  return { year, month: month - 1, day, hour, minute }
}

type Cause =
  | 'fail'
  | 'delay'
  | 'hold'
  | 'lose'
  | `held/${number}`
  | `release/${number}`
  | 'socket'
  | 'token'
  | 'act'
  | 'clock'
  | 'reset'

interface Asked {
  method?: string
  body?: unknown
  token?: string
  headers?: Record<string, string>
}

/** A running back end for tests, and requests as the app sends them. */
export async function startTestServer(options: ServerOptions = {}) {
  const server = await startServer(0, { password: PASSWORD, folder: 'public', ...options })
  const origin = `http://127.0.0.1:${server.port}`

  async function ask(path: string, { method = 'GET', body, token, headers }: Asked = {}) {
    const response = await fetch(origin + path, {
      method,
      headers: {
        'X-TENANT-KEY': 'tellimora',
        ...(token ? { 'X-AUTH-TOKEN': token } : {}),
        ...(body ? { 'Content-Type': 'application/json' } : {}),
        ...headers,
      },
      body: body ? JSON.stringify(body) : undefined,
    })
    const text = await response.text()
    const data = response.headers.get('Content-Type')?.startsWith('application/json') ? JSON.parse(text) : text
    return { status: response.status, headers: response.headers, token: response.headers.get('X-AUTH-TOKEN'), data }
  }

  /** The token of a demo user. */
  async function signIn(username: string, password = PASSWORD) {
    const body = { username: `${username}@demo.example`, password, rememberMe: true }
    const { token, status } = await ask('/service/authentication/v1/login', { method: 'POST', body })
    if (!token) throw new Error(`Sign-in of ${username} failed with ${status}`)
    return token
  }

  /** Uses one of the back end's test switches, with which tests cause what otherwise happens by chance. */
  async function cause(what: Cause, body: object = {}) {
    const { status, data } = await ask(`/test/${what}`, { method: 'POST', body })
    if (status >= 400) throw new Error(`"${what}" failed with ${status}: ${JSON.stringify(data)}`)
    return data
  }

  /**
   * Holds the answer back to the next call whose "METHOD path" contains a text, with what the server had when it was
   * asked: `asked` waits for the call, `release` lets the answer go.
   */
  async function hold(match: string) {
    const { id } = await cause('hold', { match })
    return { asked: () => cause(`held/${id}`), release: () => cause(`release/${id}`) }
  }

  return {
    ...server,
    origin,
    ask,
    signIn,
    cause,
    hold,
    /** The data of the demo organisation, as it is now. */
    tenant: () => server.tenants.get('tellimora')!,
  }
}

/** What the app reads out of a token. */
export const claimsIn = (token: string | null) =>
  JSON.parse(JSON.parse(Buffer.from(token!.split('.')[1]!, 'base64url').toString()).user) as {
    id: string
    roles: string[]
    permissions: string[]
  }
