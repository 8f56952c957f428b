/*
 * Tests how pictures are fetched, cached, shown and read, and how avatar addresses, initials and
 * colours are made. Most picture cases replace the answers of one spy on the HTTP client and count
 * its calls, which tells a kept picture from a new request. The cache is shared by the tests, so
 * each one begins with a sign-out and a new sign-in.
 */
import { effectScope } from 'vue'
import { beforeEach, expect, it, test, vi } from 'vitest'
import { BaseUrl } from '@/shell/config'
import { appEvents } from '@/shell/events'
import { FailedResponse } from '@/shell/http/FailedResponse'
import { http } from '@/shell/http/http'
import { authToken } from '@/shell/session/testToken'
import { UserService } from '@/shell/session/UserService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { useImage } from '@/ui/image/useImage'
import { ImageInMemoryCacheService } from '@/ui/image/ImageInMemoryCacheService'
import { ImageUrlService } from '@/tenant/ImageUrlService'
import { calmColor, initialsOf } from '@/user/avatar/initials'
import { readImage } from './pictureActions'
import { later } from '@/testing/later'
import { answerWith } from '@/testing/answerWith'

const { cacheInMemory, isInMemoryCache } = ImageInMemoryCacheService
/**
 * By default the text is the requested address, so the resulting data URL tells which address was
 * asked for.
 */
const picture = (text: string) => answerWith(new Blob([text], { type: 'image/png' }))
const failure = (status: number) => new FailedResponse(status, { method: 'GET', url: '', headers: {} })
const get = vi.spyOn(http, 'get')

ZvUpdateService.start()
ImageInMemoryCacheService.start()
beforeEach(() => {
  appEvents.send('user:signout')
  UserService.signIn(authToken({ id: 'u1' }))
  // The reset also drops the counted calls and unused one-time answers of the test before.
  get.mockReset().mockImplementation(async (url) => picture(url))
})

it('loads each picture once and keeps the last hundred', async () => {
  // The second call comes before the first is answered and has to share its request.
  const [first, second] = await Promise.all([cacheInMemory('0'), cacheInMemory('0')])
  expect(first).toBe(`data:image/png;base64,${btoa('0')}`)
  expect(second).toBe(first)
  expect(get).toHaveBeenCalledTimes(1)

  // With "0" this makes exactly 100 pictures, loaded one after the other so that their age is
  // certain. "100" is one too many and pushes out "0", the oldest, though it was looked at just
  // before.
  for (let n = 1; n < 100; n++) await cacheInMemory(String(n))
  await cacheInMemory('0') // a new look doesn't make it younger
  expect(isInMemoryCache('0')).toBe(true)
  await cacheInMemory('100')
  expect([isInMemoryCache('0'), isInMemoryCache('1')]).toEqual([false, true])
})

// The last column counts the requests for two looks: 1 when the empty result is remembered, 2 when
// it is asked for again.
it.each([
  ['a missing picture of a dated address', '/a?last_modified=1', failure(404), 1],
  ['a missing picture without a date', '/a?last_modified=unknown', failure(404), 2],
  ['an answer that is no picture', '/b?last_modified=1', answerWith(new Blob(['{}'], { type: 'application/json' })), 1],
])('%s shows nothing', async (_case, url, answer, requests) => {
  // The rejection is made only when asked for, so none lies about unhandled before.
  get.mockImplementation(() => (answer instanceof Error ? Promise.reject(answer) : Promise.resolve(answer)))
  expect(await cacheInMemory(url)).toBeUndefined()
  expect(await cacheInMemory(url)).toBeUndefined()
  expect(get).toHaveBeenCalledTimes(requests)
})

it('asks for a missing picture once a week, however often the app starts', async () => {
  get.mockRejectedValue(failure(404))
  // Plays a start of the app: fresh modules have an empty memory, and only the storage is carried
  // over. The fresh HTTP client needs its own spy, since the outer one belongs to the old module.
  const start = async () => {
    vi.resetModules()
    const { zvStorage } = await import('@/shell/storage/zvStorage')
    Object.assign(zvStorage.p, stored)
    const { http: client } = await import('@/shell/http/http')
    const asked = vi.spyOn(client, 'get').mockRejectedValue(failure(404))
    await (
      await import('@/ui/image/ImageInMemoryCacheService')
    ).ImageInMemoryCacheService.cacheInMemory('/a?last_modified=1')
    stored = { ...zvStorage.p }
    return asked.mock.calls.length
  }
  let stored = {}
  expect(await start()).toBe(1)
  expect(await start()).toBe(0)
  // Eight days are past the week. Without fake timers this changes only the date, so promises and
  // timers run on as usual.
  vi.setSystemTime(Date.now() + 8 * 24 * 60 * 60 * 1000)
  expect(await start()).toBe(1)
  vi.useRealTimers()
})

it('tries again after a failure', async () => {
  get.mockRejectedValueOnce(failure(500))
  // The failure itself has an empty address, so "/x" in the message must have been added on the
  // way through the cache.
  await expect(cacheInMemory('/x')).rejects.toThrow('/x')
  expect(await cacheInMemory('/x')).toContain('data:')
})

it('shows by itself what a broken line has kept back', async () => {
  get.mockRejectedValueOnce(failure(0))
  // Outside a component the scope owns the watchers of useImage, and stopping it ends them.
  const scope = effectScope()
  const { url } = scope.run(() => useImage(() => `${BaseUrl.image}user/1/preview`))!
  // dispatchEvent returns true here, so the address is the result. Each poll reports the line as
  // back again, yet only one more request may follow.
  const backOnline = () => window.dispatchEvent(new Event('online')) && url.value
  await expect.poll(backOnline).toContain('data:')
  expect(get).toHaveBeenCalledTimes(2)
  scope.stop()
})

it('asks nothing for a user who has left, and keeps nothing', async () => {
  // Holds back all the answers until the user has signed out, so that they arrive too late.
  const answer = later()
  get.mockImplementation((url) => answer.promise.then(() => picture(url)))
  // Downloads of a user who has left may end either way; a rejection must not fail the test.
  const downloads = Promise.allSettled(['1', '2', '3', '4', '5', '6'].map(cacheInMemory))
  expect(get).toHaveBeenCalledTimes(5) // the sixth waits
  void UserService.signOut()
  appEvents.send('user:signout')
  answer.resolve()
  await downloads
  expect(get).toHaveBeenCalledTimes(5)
  expect(isInMemoryCache('1')).toBe(false)
})

test('pictures that the device keeps are shown and read by the address that its pages can load', async () => {
  const convertFileSrc = (url: string) => url.replace('file://', 'page:')
  vi.stubGlobal('Capacitor', { isNativePlatform: () => true, convertFileSrc })
  // Read at once, without waiting: these addresses have to be there without a download.
  const shown = (src: string) => effectScope().run(() => useImage(() => src))!.url.value
  expect(shown('file:///data/a')).toBe('page:/data/a')
  expect(shown('images/logo.png')).toBe('images/logo.png')
  expect(await readImage('file:///data/a')).toBe(`data:image/png;base64,${btoa('page:/data/a')}`)
  // With neither an ending nor a type, only the bytes can tell what the picture is.
  get.mockResolvedValue(answerWith(new Blob([Uint8Array.of(0xff, 0xd8, 0xff, 0xe0)]))) // no ending, no type
  expect(await readImage('file:///data/a')).toMatch(/^data:image\/jpeg;base64,/)
  vi.unstubAllGlobals()
})

// One second after the start of 1970 is 1000 milliseconds, so the date and the number give the
// same address. Text that is no date is kept but encoded: the slash becomes %2F and each quotation
// mark %22.
test('addresses change with the picture', () => {
  const base = `${BaseUrl.image}user/17/avatar?last_modified=`
  expect(ImageUrlService.profileAvatar('17')).toBe(`${base}unknown`)
  expect(ImageUrlService.profileAvatar('17', '1970-01-01T00:00:01Z')).toBe(`${base}1000`)
  expect(ImageUrlService.profileAvatar('17', 1000)).toBe(`${base}1000`)
  expect(ImageUrlService.profileAvatar('17', 'W/"4"')).toBe(`${base}W%2F%224%22`)
})

// Both orders of a name give the same initials: the comma marks the surname first, and "van der"
// doesn't count. Without any letters the result is empty.
test.each([
  ['Anna-Lena van der Berg', 'AB'],
  ['van der Berg, Anna-Lena', 'AB'],
  ['  élodie (Vertrieb) ', 'ÉV'],
  ['李 小龙', '李小'],
  ['Jo', 'J'],
  ['🎉 !', ''],
  ['', ''],
])('initials of %s', (name, initials) => expect(initialsOf(name)).toBe(initials))

test('a name keeps its colour', () => {
  expect(calmColor('Jo')).toBe(calmColor('Jo'))
  // At least four colours for five names: one pair may coincide.
  expect(new Set(['Jo', 'Ada', 'Kim', 'Lou', 'Max'].map(calmColor)).size).toBeGreaterThan(3)
})
