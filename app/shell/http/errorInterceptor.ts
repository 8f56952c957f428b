import * as errorReporter from '../errorReporter'
import { appEvents } from '../events'
import type { FailedResponse } from './FailedResponse'

const MAINTENANCE = 521
/** Cancelled, refused, not found, conflict, too many tries: others deal with these. */
const EXPECTED = [-1, 401, 403, 404, 409, 429, MAINTENANCE]

/** Reports failures that nobody expects, and tells the app when the back end is in maintenance. */
export const errorInterceptor = {
  responseError(failure: FailedResponse) {
    if (!EXPECTED.includes(failure.status)) errorReporter.captureException(failure)
    if (failure.status === MAINTENANCE) appEvents.send('error:maintenance')
  },
}
