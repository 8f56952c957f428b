/*
 * Checks that a message with search parameters and a token reaches the console with only the
 * secret values replaced, while role and limit stay readable.
 */
import { expect, test, vi } from 'vitest'
import { Config } from './config'
import * as errorReporter from './errorReporter'

test('a report names neither the token nor the people who were looked for', () => {
  // Without this flag `captureMessage` returns before it logs anything.
  Config.errorReportingInitialized = true
  const log = vi.spyOn(console, 'error').mockReturnValue()
  errorReporter.captureMessage(
    'GET 500 /search?role=ADMIN&lastname=Berg&custom10=P-7&limit=21 "/ws?X-AUTH-TOKEN=ey.J"',
    'error',
  )
  expect(log).toHaveBeenCalledWith(
    'GET 500 /search?role=ADMIN&lastname=<removed>&custom10=<removed>&limit=21 "/ws?X-AUTH-TOKEN=<removed>"',
  )
})
