import { BaseUrl, Config, ENV, isBackendUrl } from '../config'
import { watchSession } from '../session/sameSession'
import { tokenAuthInterceptor } from '../session/tokenAuthInterceptor'
import { UserService } from '../session/UserService'
import { lifecycle } from '../update/lifecycle'
import { serverNews } from '../update/serverNews'
import { bodyFor } from './additions'
import { appHeaders } from './appHeaders'
import { errorInterceptor } from './errorInterceptor'
import { FailedResponse } from './FailedResponse'
import { isNoAnswer } from './isNoAnswer'
import { readRecord } from './readRecord'
import { sendUnlessStuck } from './sendUnlessStuck'
import { serverClock } from './serverClock'
import { timeoutHttpIntercept } from './timeoutHttpIntercept'
import { transport, type Reply, type Sending } from './transport'

export interface RequestOptions extends Partial<
  Pick<Sending, 'headers' | 'responseType' | 'signal' | 'onUploadProgress'>
> {
  /** Leaves the sign-in token out. */
  zvRemoveAuthToken?: boolean
  /** Sets something off each time that it comes, such as a mail: it is never sent a second time by itself. */
  zvSetsOff?: boolean
  /** Though it is a POST, twice is the same as once: a new portrait takes the place of the first. */
  zvMayRepeat?: boolean
  /** What is asked for is a file that can be a web page itself. */
  zvTakesPage?: boolean
}
interface RequestConfig extends RequestOptions {
  method: string
  url: string
  /** A record or a form with files. */
  data?: unknown
}
type Request = RequestOptions & Sending

export interface Answer<T = unknown> extends Reply {
  data: T
  config: Request
}

/** Answers are records, but for files and a few words. */
function read(data: unknown, { responseType }: Request) {
  if (typeof data !== 'string' || responseType) return data
  try {
    return readRecord(data)
  } catch {
    return data
  }
}

/** What a page that forbids something stands for: outside of the company's network not even visitors are answered. */
async function meaningOfForbidden({ method }: Request) {
  const visit = prepare({ method: 'GET', url: `${BaseUrl.tenant}config/app/search`, zvRemoveAuthToken: true })
  if ([-1, 0, 403].includes((await transport.send(visit)).status)) return 0 // as without a line: nobody has kept or sent anything
  return method === 'GET' ? 403 : 406 // a firewall forbids these very words, or this file: they would wait for ever
}

async function send(request: Request): Promise<Answer> {
  const reply = await sendUnlessStuck(request, mayRepeat(request), () => noteTry(request))
  const answer = { ...reply, data: read(reply.data, request), config: request }
  if (isNoAnswer(answer))
    throw new FailedResponse(reply.status === 403 ? await meaningOfForbidden(request) : 0, request)
  if (reply.status < 200 || reply.status >= 300)
    throw new FailedResponse(reply.status, request, reply.headers, answer.data)
  return answer
}

/** Everything up to `send` runs at once: a caller may remove the token right after the call. */
async function exchange<T = unknown>(config: RequestConfig): Promise<Answer<T>> {
  const isOver = watchSession()
  const begun = Date.now()
  const request = prepare(config)
  // The browser lets the next user's request for the same address wait for one that still runs.
  const isReading = request.method === 'GET' && !config.signal
  const signal = isReading ? UserService.getReadingSignal() : config.signal
  const isHopeless = isReading && lifecycle.isLineGone()
  const ask = () => send({ ...request, signal })
  const askAgainIfLost = (error: unknown) => {
    if (!isLost(error)) throw error
    noteTry(request)
    if (!mayRepeat(request) || isHopeless) throw error
    return ask()
  }
  // Nobody needs to notice a lost answer, nor on a bad line a second one; without a line there is no other one to come. What
  // isn't the same when it comes twice is for its caller to repeat.
  const answered = ask()
    .catch(askAgainIfLost)
    .catch(askAgainIfLost)
    .catch((error: unknown) => confirmDeletion(error, request))
  const response = await answered.catch(async (error: unknown) => {
    const failure = isReading && signal?.aborted ? leftBehind(request) : error
    if (isBackendUrl(request.url) && mayRepeat(request) && isLost(failure)) lifecycle.noteAnswer(false)
    if (isReading && !isRefused(failure)) serverNews.missed()
    if (failure instanceof FailedResponse) {
      // An answer to the last user must not sign out the next one.
      if (!isOver()) await tokenAuthInterceptor.responseError(failure)
      errorInterceptor.responseError(failure)
    }
    throw failure
  })
  if (!isOver()) await tokenAuthInterceptor.response(response)
  if (isBackendUrl(request.url)) {
    serverClock.note(response.headers, begun)
    lifecycle.noteAnswer(true)
  }
  return response as Answer<T>
}

/** The one way to the server. A request that fails rejects with a `FailedResponse`. */
export const http = {
  request: exchange,
  get: <T>(url: string, options?: RequestOptions) => http.request<T>({ ...options, method: 'GET', url }),
  delete: <T>(url: string, options?: RequestOptions) => http.request<T>({ ...options, method: 'DELETE', url }),
  post: <T>(url: string, data?: unknown, options?: RequestOptions) =>
    http.request<T>({ ...options, method: 'POST', url, data }),
  put: <T>(url: string, data?: unknown, options?: RequestOptions) =>
    http.request<T>({ ...options, method: 'PUT', url, data }),
}

/** Twice is the same as once for what only reads, says how something is to be, or deletes it. */
const mayRepeat = ({ method, zvMayRepeat, zvSetsOff }: Request) =>
  (method !== 'POST' || Boolean(zvMayRepeat)) && !zvSetsOff

/** Deletions whose answer was lost: the server can have done them. */
const unconfirmed = new Set<string>()
const nameOf = ({ method, url }: Request) => `${method} ${url}`
const isDeletion = ({ method, url }: Request) => method === 'DELETE' || (method === 'PUT' && url.endsWith('/trash'))
const noteTry = (request: Request) => void (isDeletion(request) && unconfirmed.add(nameOf(request)))

/** What is gone when it is to be deleted again has been deleted by the first try. */
function confirmDeletion(error: unknown, request: Request): Answer {
  if (!(error instanceof FailedResponse) || error.status !== 404 || !unconfirmed.has(nameOf(request))) throw error
  return { status: 200, headers: error.headers as Reply['headers'], data: undefined, config: request }
}

/** Asking again would bring the same. */
const isRefused = (error: unknown) => error instanceof FailedResponse && error.status >= 400 && error.status < 500

const isLost = (error: unknown) => error instanceof FailedResponse && error.status === 0

/** Everybody keeps quiet about a request whose session has ended. */
const leftBehind = (request: Request) => new FailedResponse(401, request)

/** Parts like "..", which an id from a link can be, would lead a signed request to another address. */
const leavesItsPath = (url: string) => /\/\.\.?(\/|$)/.test(url.replace(/[?#].*/, ''))

function prepare({ data, ...config }: RequestConfig): Request {
  const { url } = config
  const isOurs = isBackendUrl(url)
  if (isOurs && leavesItsPath(url)) throw new Error(`Refused to send a request to ${url}`)
  const sent = isOurs ? bodyFor(data) : data
  const isRecord = sent !== undefined && !(sent instanceof FormData)
  const request = timeoutHttpIntercept.request({
    ...config,
    method: config.method.toUpperCase(),
    body: isRecord ? JSON.stringify(sent) : sent,
    headers: {
      Accept: 'application/json, text/plain, */*',
      ...(isRecord && { 'Content-Type': 'application/json' }),
      ...config.headers,
      ...(isOurs && appHeaders()),
    },
  })
  return tokenAuthInterceptor.request(request)
}

/** Fails without the settings by which the back end sees a request and takes it. */
export function startHttp() {
  if (!/^https?:/.test(ENV.baseurl) || !URL.canParse(ENV.baseurl))
    throw new Error(`the setting "baseurl" must be an address such as https://api.example.com, and is "${ENV.baseurl}"`)
  if (!Config.OS.platformName) throw new Error('AppConfig, tenant config: platform name not set')
}
