/*
 * Checks how failures of requests are sorted into those that are dealt with here and those left to
 * the caller, and what the user and the log get to see of them. Online state, notice and remote
 * log are replaced by spies, so each case depends on its status, the line and `silent` alone.
 * Hand-made failures carry one token in the request's headers and another in the answer's, to show
 * that neither is logged.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { zvRemoteLogger } from '../remoteLogger'
import { ZvUpdateService } from '../update/ZvUpdateService'
import { upperLayers } from '../upperLayers'
import { FailedResponse } from './FailedResponse'
import { ServerErrorService } from './ServerErrorService'

const popup = vi.spyOn(upperLayers, 'showError').mockReturnValue()
const log = vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
beforeEach(() => vi.clearAllMocks())

const failure = (status: number, data?: unknown) =>
  new FailedResponse(
    status,
    { method: 'GET', url: 'https://x', headers: { 'X-AUTH-TOKEN': 'token-1' } },
    { 'x-auth-token': 'token-2' },
    data,
  )

// The line matters only for 0 and -1: offline, 0 is handled with a notice; online and silent, it
// goes back to the caller. A silent -1 is handled either way.
it.each([
  // status, online, silent: handled, popups
  [401, true, false, true, 0],
  [403, true, false, true, 0],
  [521, true, false, true, 0],
  [0, false, false, true, 1],
  [-1, false, false, true, 1],
  [-1, false, true, true, 0],
  [0, true, true, false, 0],
  [-1, true, true, true, 0],
  [-1, true, false, false, 0],
  [413, true, false, true, 1],
  [413, true, true, false, 0],
  [503, true, false, true, 1],
  [503, false, true, true, 0],
  [400, true, false, false, 0],
  [500, false, false, false, 0],
])('status %i, online %s, silent %s: handled %s with %i popups', (status, online, silent, handled, popups) => {
  vi.spyOn(ZvUpdateService, 'isOnline').mockReturnValue(online)
  expect(ServerErrorService.handleError(failure(status), silent)).toBe(handled)
  expect(popup).toHaveBeenCalledTimes(popups)
  // A 503 is logged even when `silent` holds back the notice.
  expect(log).toHaveBeenCalledTimes(status === 503 ? 1 : 0)
})

it('leaves an error that is no answer to the caller', () => {
  expect(ServerErrorService.handleError(new TypeError('x'))).toBe(false)
  expect(ServerErrorService.handleError(undefined)).toBe(false)
})

it('keeps both tokens out of the log, and the whole request when only data is wanted', () => {
  ServerErrorService.handleError(failure(503, { message: 'down' }), true)
  ServerErrorService.handleError(failure(503, { message: 'down' }), true, true)
  const [whole, short] = log.mock.calls.map(([text]) => text)
  expect(whole).not.toMatch(/token-\d/)
  // One replacement for the request's token and one for the answer's, although their header names
  // differ in case.
  expect(whole!.match(/<removed_in_server_error_service>/g)).toHaveLength(2)
  expect(short).toContain('error status code: 503, data: {\n  "message": "down"\n}')
  expect(short).not.toContain('https://x')
})

it('reads the details of a refusal', () => {
  const weak = failure(400, { status: { details: { password: 'TOO_WEAK' } } })
  expect(ServerErrorService.isViolated(weak, 'password', 'TOO_WEAK')).toBe(true)
  expect(ServerErrorService.isViolated(weak, 'password', 'TOO_COMMON')).toBe(false)
  // Bodies without details, `null` and plain text among them, must give no value instead of
  // throwing.
  for (const data of [undefined, null, 'text', {}, { status: null }]) {
    expect(ServerErrorService.isViolated(failure(400, data), 'password', 'TOO_WEAK')).toBe(false)
    expect(ServerErrorService.getDetailValue(failure(400, data), 'password')).toBeUndefined()
  }
})
