/*
 * Checks that scripts wait for the end of start-up, load once for each name and can be asked for
 * again after a failure. The order of the tests matters: the first needs a start-up that is still
 * going on, the second marks it as complete. They use different names because the loader remembers
 * those it has loaded.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { Config } from '../config'
import { appEvents } from '../events'
import { LazyJsInitializer } from './LazyJsInitializer'

const { loadScript, isAlreadyLoaded } = LazyJsInitializer
const { settings } = (window as unknown as { happyDOM: { settings: { handleDisabledFileLoadingAsSuccess: boolean } } })
  .happyDOM
const elements = (id: string) => document.querySelectorAll<HTMLScriptElement>(`[id="${id}"]`)

beforeEach(() => {
  vi.useFakeTimers()
  // The test page loads nothing; it only tells scripts that they are loaded or failed.
  settings.handleDisabledFileLoadingAsSuccess = true
})
afterEach(() => vi.useRealTimers())

it('waits for the end of start-up and loads a script once for all who ask', async () => {
  const first = loadScript('guide', 'https://guide.example/a.js', true, true)
  // The name alone decides: the second address is ignored and the same promise comes back.
  expect(loadScript('guide', 'https://guide.example/b.js')).toBe(first)
  await vi.advanceTimersByTimeAsync(1000)
  expect(elements('guide')).toHaveLength(0)
  expect(isAlreadyLoaded('guide')).toBe(true)

  appEvents.send('update-service:after-startup')
  await vi.advanceTimersByTimeAsync(10)
  await first
  expect([...elements('guide')].map((script) => script.src)).toEqual(['https://guide.example/a.js'])
})

it('tells of a failed load and tries again at the next call', async () => {
  Config.startupCompleted = true
  settings.handleDisabledFileLoadingAsSuccess = false
  // The load can't end until the faked clock moves, so awaiting it alone would hang here.
  const [failed] = await Promise.all([
    loadScript('help', 'https://help.example/a.js').catch(String),
    vi.advanceTimersByTimeAsync(10),
  ])
  expect(failed).toContain('could not be loaded')

  settings.handleDisabledFileLoadingAsSuccess = true
  const second = loadScript('help', 'https://help.example/a.js')
  await vi.advanceTimersByTimeAsync(10)
  await second
  // The retry removes the failed element with this id before it adds its own.
  expect(elements('async-script-help')).toHaveLength(1)
})
