/*
 * Checks when the lock falls due, what happens when the user leaves during a question, and when
 * the settings offer a delay. Tenant rules, the sign-in and the biometric question are stubbed,
 * while settings go into the shared `zvStorage.p` and the device's events are dispatched on
 * `document`. Time is faked, so an absence lasts exactly as long as a test says.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { biometrics } from '@/device/biometrics'
import { rootEvents } from '@/shell/events'
import { UserService } from '@/shell/session/UserService'
import { zvStorage } from '@/shell/storage/zvStorage'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import type { TenantProperties } from '@/tenant/TenantProperties'
import * as lockSettings from './lockSettings'
import { screenLock } from './screenLock'
import ScreenLockSettings from './ScreenLockSettings.vue'

/**
 * Without `mandatoryAfter` the longest delay is the four hours of `lockSettings`, so 900 seconds
 * count in full.
 */
const rules = { mandatoryEnabled: false, backupWithCodeEnabled: true }
const organisation = (biometricLock?: TenantProperties['biometricLock']) =>
  vi
    .spyOn(TenantConfigurationService, 'getTenantProperties')
    .mockReturnValue({ biometricLock } as ReturnType<typeof TenantConfigurationService.getTenantProperties>)

beforeEach(() => void vi.useFakeTimers({ now: 1_000_000_000 }))
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

// After the name come the tenant's rules, the stored settings, the seconds since the user was last
// seen and whether the lock is due. Exactly 900 of 900 allowed seconds is still in time; with
// `mandatoryAfter` 60 the lower of 900 and 60 applies, so 61 is too late.
test.each([
  ['nobody has set anything', undefined, {}, 9999, false],
  ['the user wants it', undefined, { screenLockEnabled: true }, 0, true],
  ['the organisation proposes it', rules, {}, 0, true],
  ['the user refuses the proposal', rules, { screenLockEnabled: false }, 9999, false],
  [
    'it is laid down',
    { ...rules, mandatoryEnabled: true },
    { screenLockEnabled: false, screenLockDuration: 900 },
    1,
    true,
  ],
  ['just in time', rules, { screenLockDuration: 900 }, 900, false],
  ['just too late', rules, { screenLockDuration: 900 }, 900.001, true],
  ['longer than the organisation allows', { ...rules, mandatoryAfter: 60 }, { screenLockDuration: 900 }, 61, true],
  ['the clock was turned back', rules, { screenLockDuration: 900 }, -5, true],
  ['never seen before', rules, { screenLockDuration: 900 }, undefined, true],
])('%s', (_, biometricLock, settings, secondsAway, isDue) => {
  organisation(biometricLock)
  const screenLockLastCheckTimestamp = secondsAway === undefined ? undefined : Date.now() - secondsAway * 1000
  // `zvStorage.p` outlives a row, so both settings are cleared first; otherwise a refusal stored
  // by one row would decide the next.
  Object.assign(zvStorage.p, { screenLockEnabled: undefined, screenLockDuration: undefined }, settings, {
    screenLockLastCheckTimestamp,
  })
  expect(lockSettings.isDue()).toBe(isDue)
})

test('whoever is recognised after the user has gone opens nothing, and until then the app is still away', async () => {
  organisation(rules)
  Object.assign(zvStorage.p, { screenLockEnabled: true, screenLockDuration: 0 })
  vi.spyOn(UserService, 'signedIn').mockReturnValue(true)
  const answers: ((isRecognised: boolean) => void)[] = []
  vi.spyOn(biometrics, 'recognise').mockImplementation(() => new Promise((resolve) => answers.push(resolve)))
  const tell = (name: string) => document.dispatchEvent(new Event(name))
  ZvUpdateService.start()
  await screenLock.start()
  expect(screenLock.state.isCovered).toBe(true)
  // Keeps what `isPaused` says at the moment the callback runs: false proves that it ran only
  // after the unlocking.
  const back = vi.fn<() => boolean>(ZvUpdateService.isPaused)
  ZvUpdateService.onResumeOrOnline('test', back)
  rootEvents.send('zv-startup-completed')

  // The question itself hides the app for a moment.
  tell('pause')
  // Recognised while away and back after 300 ms, which is below the 2000 of `ASKING_TAKES`, so the
  // lock opens.
  answers[0]!(true)
  await vi.advanceTimersByTimeAsync(300)
  tell('resume')
  await vi.advanceTimersByTimeAsync(0)
  expect(screenLock.state.isCovered).toBe(false)
  expect(back.mock.results).toEqual([{ type: 'return', value: false }])

  tell('pause')
  expect(screenLock.state.isCovered).toBe(true)
  // With a duration of 0 any return is due, so this puts the second question, and the user leaves
  // again while it is open.
  tell('resume')
  tell('pause')
  answers[1]!(true)
  // A minute is over the limit, so this recognition is dropped and a third question follows, while
  // the callback isn't called again.
  await vi.advanceTimersByTimeAsync(60_000)
  tell('resume')
  await vi.advanceTimersByTimeAsync(0)
  expect(screenLock.state.isCovered).toBe(true)
  expect(answers).toHaveLength(3)
  expect([ZvUpdateService.isPaused(), back.mock.calls.length]).toEqual([true, 1])
})

test.each([
  [false, true],
  [true, false],
])('delays are offered where they do something: laid down %s', async (mandatoryEnabled, isOffered) => {
  organisation({ ...rules, mandatoryEnabled })
  Object.assign(zvStorage.p, { screenLockEnabled: true })
  vi.spyOn(biometrics, 'kind').mockResolvedValue('face')
  const settings = mount(ScreenLockSettings, { global: { plugins: [Quasar] }, attachTo: document.body })
  await flushPromises()
  // `get` throws when the element is missing, so the group exists in both cases and only its
  // visibility differs. Under a mandatory lock `isDue` ignores the stored delay.
  expect(settings.get('[role=radiogroup]').isVisible()).toBe(isOffered)
  settings.unmount()
})
