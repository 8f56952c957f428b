/*
 * Runs `unlessLeft` through staying or leaving, each with a load that succeeds or fails.
 */
import { expect, it } from 'vitest'
import { appEvents } from '@/shell/events'
import { later } from '@/testing/later'
import { unlessLeft } from './unlessLeft'

it.each([
  ['opens for whoever has waited', false, 'chat', { loaded: 'chat' }],
  ['tells whoever has waited of a failure', false, undefined, 'failed'],
  ['leaves alone whoever is busy elsewhere', true, 'chat', undefined],
  ['tells nobody else of a failure', true, undefined, undefined],
])('%s', async (_what, hasLeft, answer, outcome) => {
  const loading = later<string>()
  const opening = unlessLeft(loading.promise).catch(() => 'failed')
  // `unlessLeft` has subscribed by now, and the load is still pending; once that settles, the
  // listener is removed.
  if (hasLeft) appEvents.send('spinner:left')
  if (answer) loading.resolve(answer)
  else loading.reject(new Error('lost'))
  expect(await opening).toEqual(outcome)
})
