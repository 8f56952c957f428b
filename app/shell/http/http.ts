import axios, { Axios, isAxiosError, mergeConfig, type AxiosRequestConfig, type AxiosResponse } from 'axios'
import { Config, ENV, isBackendUrl } from '../config'
import { watchSession } from '../session/sameSession'
import { tokenAuthInterceptor } from '../session/tokenAuthInterceptor'
import { UserService } from '../session/UserService'
import { lifecycle } from '../update/lifecycle'
import { bodyFor } from './additions'
import { appHeaders } from './appHeaders'
import { errorInterceptor } from './errorInterceptor'
import { FailedResponse, toFailedResponse, type RequestRecord } from './FailedResponse'
import { isNoAnswer } from './isNoAnswer'
import { readRecord } from './readRecord'
import { timeoutHttpIntercept } from './timeoutHttpIntercept'

declare module 'axios' {
  interface AxiosRequestConfig {
    /** Leaves the sign-in token out. */
    zvRemoveAuthToken?: boolean
    /** Sets something off each time that it comes, such as a mail: it is never sent a second time by itself. */
    zvSetsOff?: boolean
  }
}

/** The one way to the server. A request that fails rejects with a `FailedResponse`. */
export const http = new Axios(mergeConfig(axios.defaults as AxiosRequestConfig, {}))

http.defaults.transformResponse = function (answer: unknown) {
  if (typeof answer !== 'string' || this.responseType) return answer
  try {
    return readRecord(answer)
  } catch {
    return answer
  }
}

const send = http.request.bind(http)

/** Everything up to `send` runs at once: a caller may remove the token right after the call. */
http.request = async (config: AxiosRequestConfig): Promise<never> => {
  const isOver = watchSession()
  const request = prepare(config)
  // The browser lets the next user's request for the same address wait for one that still runs.
  const isReading = request.method === 'GET' && !config.signal
  const signal = isReading ? UserService.getReadingSignal() : config.signal
  const ask = async () => {
    const answer: AxiosResponse = await send({ ...request, signal })
    if (isNoAnswer(answer)) throw new FailedResponse(0, request) // as without a line: nobody has kept or sent anything
    return answer
  }
  const askAgainIfLost = (error: unknown) => {
    if (!isLost(error, request)) throw error
    if (isDeletion(request)) unconfirmed.add(nameOf(request))
    if (!mayRepeat(request)) throw error
    return ask()
  }
  // Nobody needs to notice one lost answer. What isn't the same when it comes twice is for its caller to repeat.
  const answered = ask()
    .catch(askAgainIfLost)
    .catch((error: unknown) => confirmDeletion(error, request))
  const response = await answered.catch(async (error: unknown) => {
    const failure = isReading && signal?.aborted ? leftBehind(request) : toFailedResponse(error, request)
    if (isBackendUrl(request.url) && mayRepeat(request) && isLost(failure, request)) lifecycle.noteAnswer(false)
    if (failure instanceof FailedResponse) {
      // An answer to the last user must not sign out the next one.
      if (!isOver()) await tokenAuthInterceptor.responseError(failure)
      errorInterceptor.responseError(failure)
    }
    throw failure
  })
  if (!isOver()) await tokenAuthInterceptor.response(response)
  if (isBackendUrl(request.url)) lifecycle.noteAnswer(true)
  return response as never
}

/** Twice is the same as once for what only reads, says how something is to be, or deletes it. */
const mayRepeat = ({ method, zvSetsOff }: AxiosRequestConfig) => method !== 'POST' && !zvSetsOff

/** Deletions whose answer was lost: the server can have done them. */
const unconfirmed = new Set<string>()
const nameOf = ({ method, url }: RequestRecord) => `${method} ${url}`
const isDeletion = ({ method, url }: RequestRecord) =>
  method === 'DELETE' || (method === 'PUT' && url.endsWith('/trash'))

/** What is gone when it is to be deleted again has been deleted by the first try. */
function confirmDeletion(error: unknown, request: RequestRecord) {
  const response = isAxiosError(error) ? error.response : undefined
  if (response?.status !== 404 || !unconfirmed.has(nameOf(request))) throw error
  return { ...response, data: undefined }
}

function isLost(error: unknown, request: RequestRecord) {
  const failure = toFailedResponse(error, request)
  return failure instanceof FailedResponse && failure.status === 0
}

/** Everybody keeps quiet about a request whose session has ended. */
const leftBehind = (request: RequestRecord) => new FailedResponse(401, request)

/** Parts like "..", which an id from a link can be, would lead a signed request to another address. */
const leavesItsPath = (url: string) => /\/\.\.?(\/|$)/.test(url.replace(/[?#].*/, ''))

function prepare(config: AxiosRequestConfig) {
  const url = http.getUri(config)
  if (isBackendUrl(url) && leavesItsPath(url)) throw new Error(`Refused to send a request to ${url}`)
  const request = timeoutHttpIntercept.request({
    ...config,
    url,
    params: undefined, // part of the address now
    method: (config.method ?? 'GET').toUpperCase(),
    data: isBackendUrl(url) ? bodyFor(config.data) : config.data,
    headers: { ...config.headers, ...(isBackendUrl(url) && appHeaders()) } as Record<string, string>,
  })
  return tokenAuthInterceptor.request(request)
}

/** Fails without the settings by which the back end sees a request and takes it. */
export function startHttp() {
  if (!/^https?:/.test(ENV.baseurl) || !URL.canParse(ENV.baseurl))
    throw new Error(`the setting "baseurl" must be an address such as https://api.example.com, and is "${ENV.baseurl}"`)
  if (!Config.OS.platformName) throw new Error('AppConfig, tenant config: platform name not set')
}
