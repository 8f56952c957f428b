/*
 * Runs the file cache against a device whose disk is a map from file address to size, and against
 * a spied `http.get` whose calls show what was downloaded. `startOn` loads the service anew for a
 * device or, without a platform, for a browser, and lays out the files that an earlier run has
 * left. The tests then ask the service for pictures and documents and compare the paths it gives,
 * the files in the map and the number of requests. The user, the logger and the spies are shared
 * between the tests, so `beforeEach` puts them back in order.
 */
import { flushPromises } from '@vue/test-utils'
import { afterAll, beforeEach, expect, it, onTestFinished, test, vi } from 'vitest'
import { deviceFiles, FILE_NOT_FOUND } from '@/device/files'
import { BASE_CONFIG, BaseUrl, ENV } from '@/shell/config'
import { FailedResponse } from '@/shell/http/FailedResponse'
import { http, type Answer } from '@/shell/http/http'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { authToken } from '@/shell/session/testToken'
import { UserService } from '@/shell/session/UserService'
import { ImageUrlService } from '@/tenant/ImageUrlService'
import { answerWith } from '@/testing/answerWith'
import { later } from '@/testing/later'

const roots = { data: 'file:///data/', cache: 'file:///cache/', externalCache: 'file:///external/' }
const OPENED = 'file:///external/zamvel/7_payslip.pdf'
/** What lies on the device. */
const files = new Map<string, number>()
/**
 * `startOn` leaves this flag alone, so a test that sets it has to take it back.
 */
let isFull = false
let isWriting = false
/**
 * While this promise is open, a write has begun but its file doesn't lie on the device yet;
 * undefined lets writes through.
 */
let roomForWriting: Promise<unknown> | undefined
const get = vi.spyOn(http, 'get')
const failure = (status: number) => new FailedResponse(status, { method: 'GET', url: '', headers: {} })
const native = { isNativePlatform: () => true, convertFileSrc: (url: string) => url.replace('file://', 'page:') }

let service: (typeof import('./ZvFileCacheService'))['ZvFileCacheService']

async function startOn(platform?: object) {
  Object.assign(globalThis, { Capacitor: platform })
  // The service keeps its folders and its requests in module variables. A fresh import begins
  // without them, as a start of the app does.
  vi.resetModules()
  isWriting = false
  roomForWriting = undefined
  files.clear()
  // A document, a picture and an opened file of the last run: a start on a device removes the
  // first and the third, and keeps the second.
  files.set('file:///cache/zamvel/doc/group/g1/old', 1)
  files.set('file:///data/zamvel/img/profile/u1/avatar_5', 1)
  files.set(OPENED, 1)
  vi.doMock('@/device/files', () => ({
    FILE_NOT_FOUND,
    deviceFiles: {
      ...deviceFiles,
      folders: () => new Promise((resolve) => setTimeout(resolve, 0, roots)), // as a device, not at once
      async find(uri: string) {
        if (!files.has(uri)) throw { code: FILE_NOT_FOUND, message: '' }
        return { uri, size: files.get(uri)! }
      },
      async write(path: string, content: ArrayBuffer) {
        if (isFull) throw { message: 'No space left on device' }
        // Set before the wait, so that a test can tell that a write is under way.
        isWriting = true
        await roomForWriting
        files.set(path, content.byteLength)
      },
      ensureFolder: async () => undefined,
      removePhotos: async () => undefined,
      async removeFolder(path: string) {
        for (const file of files.keys()) if (file.startsWith(path)) files.delete(file)
      },
    },
  }))
  // The reset would give the service its own copies of these modules. Handing over the ones
  // imported above lets it meet the same spies and the same signed-in user as the tests.
  vi.doMock('@/shell/http/http', () => ({ http }))
  vi.doMock('@/shell/session/UserService', () => ({ UserService }))
  vi.doMock('@/shell/remoteLogger', () => ({ zvRemoteLogger }))
  service = (await import('./ZvFileCacheService')).ZvFileCacheService
  // On a device this settles once the folders are found, which can be before the old documents are
  // gone. A request for a file waits for that too.
  await service.start()
}

beforeEach(() => {
  vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
  if (!UserService.signedIn()) UserService.signIn(authToken({ id: 'u1' }))
  // The three bytes come back as the size 3 in the map.
  get.mockReset().mockResolvedValue(answerWith(new ArrayBuffer(3)))
})
afterAll(() => void Object.assign(globalThis, { Capacitor: undefined }))

it('a device downloads each picture once, and keeps documents only until the next start', async () => {
  await startOn(native)
  // The first screen has the paths that were stored before.
  expect(service.completeUrl('zamvel/img/profile/u1/avatar_5')).toBe('page:/data/zamvel/img/profile/u1/avatar_5')
  expect(await service.getPicture(ImageUrlService.profileAvatar('u1', 5))).toBe('zamvel/img/profile/u1/avatar_5')
  expect(get).not.toHaveBeenCalled()
  expect([...files.keys()]).toEqual(['file:///data/zamvel/img/profile/u1/avatar_5'])

  // The second call comes while the first still runs and gets the same promise, hence one download
  // for two results.
  const both = [
    service.getPicture(ImageUrlService.profileAvatar('u1', 6)),
    service.getPicture(ImageUrlService.profileAvatar('u1', 6)),
  ]
  expect(await Promise.all(both)).toEqual(Array(2).fill('zamvel/img/profile/u1/avatar_6'))
  expect(get).toHaveBeenCalledTimes(1)
  await service.clearProfileCache('u1')
  expect(files.size).toBe(0)
  // Clearing forgets the finished requests along with the files. Otherwise this call would return
  // the remembered path of a file that is gone.
  await service.getPicture(ImageUrlService.profileAvatar('u1', 6))
  expect(get).toHaveBeenCalledTimes(2)

  const remote = `${BaseUrl.image}group/g1/gallery/p1/preview`
  expect(await service.getGalleryPreviewUrl('g1', 'p1', true)).toBe(remote)
})

// These paths must stay as they are: with another path the service would miss the file on the
// device and download it again. A group named `..` becomes `_` and so can't lead out of its
// folder. The event's time turns into milliseconds, 1767225600000 for the start of 2026 in UTC.
it('finds each picture where an earlier version of the app has put it', async () => {
  await startOn(native)
  expect(
    await Promise.all([
      service.getPicture(ImageUrlService.groupPreview('..')),
      service.getPicture(ImageUrlService.eventPreview('g1', 'e1', '2026-01-01T00:00:00Z')),
      service.getPicture(ImageUrlService.gallerySmallPreview('g1', 'p1')),
      service.getPicture(ImageUrlService.channelArticlePreviewForPublicArea('c1', 'a1', 5)),
    ]),
  ).toEqual([
    'zamvel/img/group/_/preview',
    'zamvel/img/group/g1/event/e1/preview_1767225600000',
    'zamvel/img/group/g1/gallery/p1/small',
    'zamvel/img/channel/c1/article/a1/public_5',
  ])
})

it('leaves no file of a user behind, also none that was under way, and keeps what visitors see', async () => {
  await startOn(native)
  await service.getPicture(ImageUrlService.profileAvatar('u1', 5))
  expect(files.has(OPENED)).toBe(false) // from the last run
  files.set(OPENED, 1)
  // Imported only now, because the instance that the service has registered with exists since the
  // reset in `startOn`.
  const { ZvUpdateService } = await import('@/shell/update/ZvUpdateService')
  ZvUpdateService.start()
  const { appEvents } = await import('@/shell/events')
  const showStart = () => appEvents.send('user:signout')

  // Two downloads are caught at different points by the sign-out: `late` still waits for the
  // server, `slow` has its answer and is writing.
  const [answer, room] = [later<Answer>(), later()]
  get.mockReturnValueOnce(answer.promise)
  const late = service.downloadOrGetDocumentUrlInLocalFileSystem('g1', 'd1', 'payslip.pdf', '')
  roomForWriting = room.promise
  const slow = service.getPicture(ImageUrlService.profileAvatar('u2', 5))
  await vi.waitFor(() => expect(isWriting).toBe(true))
  await UserService.signOut()
  showStart()
  answer.resolve(answerWith(new ArrayBuffer(3)))
  await expect(late).rejects.toThrow('signed out')
  // `forgetUser` waits for running writes before it removes the folders. If it didn't, this file
  // would land after the removal and stay.
  room.resolve()
  await slow
  await vi.waitFor(() => expect([...files.keys()]).toEqual([]))

  await service.getPicture(ImageUrlService.channelArticlePreviewForPublicArea('c1', 'a1', 5), { forPublicArea: true })
  // The first clearing has noted that the files here are those of visitors, so this second opening
  // of the start screen removes nothing.
  showStart()
  await flushPromises()
  expect([...files.keys()]).toEqual(['file:///data/zamvel/img/channel/c1/article/a1/public_5'])
})

// Characters such as `ü` and `ß` each become one `_`, so `Grüße.pdf` ends as `Gr__e.pdf`. Slashes
// in an id are replaced as well: `a/../b` stays a single folder name, `a_.._b`.
test.each([
  ['', 'g1', 'zamvel/doc/group/g1/d1_Gr__e.pdf'],
  ['event', '..', 'zamvel/doc/group/_/d1_Gr__e.pdf'],
  ['article', 'a/../b', 'zamvel/doc/channel/a_.._b/d1_Gr__e.pdf'],
  ['survey', { templateId: 't', formId: 'f' }, 'zamvel/doc/form/t_f_/d1_Gr__e.pdf'],
  ['dispatch_mapping', 'dd1', 'zamvel/doc/dispatch/dd1/d1_Gr__e.pdf'],
])('a document of the type "%s" of %o', async (type, refId, path) => {
  await startOn(native)
  expect(await service.downloadOrGetDocumentUrlInLocalFileSystem(refId, 'd1', 'Grüße.pdf', type)).toBe(path)
  expect(files.get(roots.cache + path)).toBe(3)
})

const downloadErrors = () =>
  vi.mocked(zvRemoteLogger.error).mock.calls.filter(([text]) => text.startsWith('ZvFileCacheService'))

test('failed downloads', async () => {
  await startOn(native)
  const load = () => service.downloadOrGetDocumentUrlInLocalFileSystem('g1', 'd1', 'a.pdf', '')
  // The path is worked out before there is a promise, so an unknown type throws at once instead of
  // rejecting.
  expect(() => service.downloadOrGetDocumentUrlInLocalFileSystem('g1', 'd1', 'a.pdf', 'x')).toThrow('type x')

  // Just this one answer fails. A second try would succeed, so the rejection shows that a 404
  // isn't tried again.
  get.mockRejectedValueOnce(failure(404))
  await expect(load()).rejects.toMatchObject({ status: 404 })
  expect(downloadErrors()).toEqual([])

  vi.useFakeTimers()
  get.mockClear().mockRejectedValue(failure(0))
  const failed = load().catch((error) => error)
  // After 999 ms there has been one try; by 3000 ms all three are through.
  await vi.advanceTimersByTimeAsync(999)
  expect(get).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(2001)
  expect(await failed).toBe('Error during download: Connection error')
  expect(get).toHaveBeenCalledTimes(3)
  expect(downloadErrors()).toHaveLength(4)

  // Refused without a user, it would lead whoever signs in next back to the start page.
  get.mockClear()
  const leftBehind = load().catch((error) => error)
  await vi.advanceTimersByTimeAsync(999)
  await UserService.signOut()
  await vi.advanceTimersByTimeAsync(9000)
  // The sign-out falls into the pause before the second try: the first failure is passed on, and
  // no further request follows.
  expect(await leftBehind).toMatchObject({ status: 0 })
  expect(get).toHaveBeenCalledTimes(1)
  vi.useRealTimers()
  UserService.signIn(authToken({ id: 'u1' }))

  get.mockResolvedValue(answerWith(new ArrayBuffer(3)))
  expect(await load()).toBe('zamvel/doc/group/g1/d1_a.pdf')
})

it('a phone without room shows pictures from the server, and says so of documents', async () => {
  await startOn(native)
  isFull = true
  onTestFinished(() => void (isFull = false))
  // The first view downloads the picture, can't keep it and settles for the server's address. That
  // result stays among the requests, so the second view gets it without a download.
  for (let view = 0; view < 2; view++)
    expect(await service.getGalleryPreviewUrl('g1', 'p1')).toBe(ImageUrlService.galleryPreview('g1', 'p1'))
  expect(get).toHaveBeenCalledTimes(1) // it won't be kept the next time either
  await expect(service.downloadOrGetDocumentUrlInLocalFileSystem('g1', 'd1', 'a.pdf', '')).rejects.toThrow('No space')
})

it('a browser loads from the server', async () => {
  await startOn()
  expect(await service.getPicture(ImageUrlService.profileAvatar('u1', 5))).toBe(
    `${BaseUrl.image}user/u1/avatar?last_modified=5`,
  )
  expect(await service.downloadOrGetDocumentUrlInLocalFileSystem('g1', 'd1', 'a.pdf', 'event')).toBe(
    `${BaseUrl.document}group/g1/gallery/d1/event/stream`,
  )
  await service.clearCompleteCache()
  // In a browser clearing leaves the device alone: the three files from `startOn` are still there.
  expect(files.size).toBe(3)
})

test('only our own back end gets token and key in an address', async () => {
  await startOn()
  const { searchParams } = new URL(service.completeUrl(`${ENV.baseurl}/service/document/v1/a?size=1`))
  expect(searchParams.get('size')).toBe('1')
  expect(searchParams.get('X-TENANT-KEY')).toBe(BASE_CONFIG.settings.serverTenantKey)
  expect(searchParams.get('X-AUTH-TOKEN')).toBe(UserService.getToken())
  // The second address has our back end only in its query, so finding it somewhere in the text
  // must not be enough to add the token.
  const others = [
    'https://other.example/service/a',
    `https://other.example/?u=${ENV.baseurl}/service/`,
    'images/logo.png',
    'data:,a',
  ]
  for (const other of others) expect(service.completeUrl(other)).toBe(other)
  expect(service.completeUrl(undefined)).toBe('')
})

// Each row has a path, its address for the device and its address for the page. Paths below
// `zamvel/` belong to the data folder, those with a leading slash are complete but for the scheme,
// and the app's own images and data addresses stay unchanged.
test.each([
  ['zamvel/img/a', 'file:///data/zamvel/img/a', 'page:/data/zamvel/img/a'],
  ['/var/a', 'file:///var/a', 'page:/var/a'],
  ['file:///x/a', 'file:///x/a', 'page:/x/a'],
  ['images/logo.png', 'images/logo.png', 'images/logo.png'],
  ['data:image/png;base64,aa', 'data:image/png;base64,aa', 'data:image/png;base64,aa'],
])('a device shows %s', async (path, absolute, shown) => {
  await startOn(native)
  await service.getPicture(ImageUrlService.profileAvatar('u1', 5)) // the folders are known then
  expect([service.completeAbsoluteUrl(path), service.completeUrl(path)]).toEqual([absolute, shown])
})
