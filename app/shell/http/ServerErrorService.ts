import { t } from '../languages/texts'
import { removeToken, zvRemoteLogger } from '../remoteLogger'
import { ZvUpdateService } from '../update/ZvUpdateService'
import { upperLayers } from '../upperLayers'
import type { FailedResponse } from './FailedResponse'

/** What `catch` hands over: as a rule a `FailedResponse`, but also any other error. */
type Failure = unknown

interface ErrorBody {
  status?: { details?: Record<string, unknown> }
}

const getStatusCode = (response: Failure) => (response as Partial<FailedResponse> | undefined)?.status
const hasStatus =
  (...statuses: number[]) =>
  (response: Failure) =>
    statuses.includes(getStatusCode(response) ?? NaN)

/** The server doesn't know the user any more, and the HTTP layer has ended the session, or is about to. */
const endsSession = (response: Failure) => [401, 403].includes(getStatusCode(response) ?? 0)

/**
 * True when the user already knows about the failure, or needn't; the caller then shows and logs nothing.
 * `silent` shows no notice here either. `logDataOnly` keeps the request out of the log.
 */
function handleError(response: Failure, silent = false, logDataOnly = false): boolean {
  const status = getStatusCode(response)
  if (endsSession(response) || status === 521) return true // the HTTP layer has told everybody
  if (!ZvUpdateService.isOnline() && (status === 0 || status === -1)) {
    if (!silent) showPopup('offline')
    return true
  }
  if (status === -1 && silent) return true
  // Files of any size have a message of their own.
  if (status === 413 && !silent) {
    showPopup('too_long')
    return true
  }
  if (status !== 503) return false
  const details = describe(response as FailedResponse, logDataOnly)
  zvRemoteLogger.error(`ServerErrorService: The service is not available: error - ${details}`)
  if (!silent) showPopup('status_503')
  return true
}

function showPopup(kind: 'offline' | 'status_503' | 'too_long') {
  upperLayers.showError(
    t(`common.servererror.notification.body.${kind}`),
    t(`common.servererror.notification.title.${kind}`),
  )
}

function describe({ status, data, headers, config }: FailedResponse, logDataOnly: boolean) {
  if (logDataOnly) return `error status code: ${status}, data: ${JSON.stringify(data, undefined, 2)}`
  const { method, url } = config
  const shown = { status, data, headers: { ...headers }, config: { method, url, headers: { ...config.headers } } }
  removeToken(shown.headers, '<removed_in_server_error_service>')
  removeToken(shown.config.headers, '<removed_in_server_error_service>')
  return `error: ${JSON.stringify(shown, undefined, 2)}`
}

/** One of the details that the back end gives about a refusal. */
function getDetailValue(response: Failure, key: string): unknown {
  return ((response as Partial<FailedResponse> | undefined)?.data as ErrorBody | undefined)?.status?.details?.[key]
}

/** When a record was changed that somebody has saved without having seen that: `saveMerged` merges both then. */
const changedSince = (response: Failure) =>
  getStatusCode(response) === 409 ? getDetailValue(response, 'lastModified') : undefined

/**
 * The line broke, a server on the way gave up waiting, or a public network wants its own sign-in first: what was asked for can have
 * happened all the same.
 */
const unanswered = hasStatus(-1, 0, 502, 504, 511)

const isViolated = (response: Failure, key: string, value: unknown) =>
  value !== undefined && getDetailValue(response, key) === value

export const ServerErrorService = {
  handleError,
  getStatusCode,
  endsSession,
  getDetailValue,
  changedSince,
  isViolated,
  requestTimeout: hasStatus(-1),
  probablyOffline: hasStatus(0),
  unanswered,
  /** There was no line, or no server behind it that works now. */
  isPassing: (response: Failure) => unanswered(response) || hasStatus(503, 521)(response),
  badRequest: hasStatus(400),
  unauthorized: hasStatus(401),
  notFound: hasStatus(404),
  conflict: hasStatus(409),
}
