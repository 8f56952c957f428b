import { fileAddress } from '@/device/fileAddress'
import { deviceFiles, FILE_NOT_FOUND, type DeviceFileError, type DeviceFolders } from '@/device/files'
import { BaseUrl, zvHelper } from '@/shell/config'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'
import { writtenWords } from '@/shell/session/writtenWords'
import { zvStorage } from '@/shell/storage/zvStorage'
import { succeeds } from '@/shell/succeeds'
import { zvPlatformReady } from '@/shell/update/zvPlatformReady'
import { ZvTaskPoolService } from '@/shell/update/ZvTaskPoolService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { caches } from '@/shell/caches'
import { ImageUrlService } from '@/tenant/ImageUrlService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import type { TenantProperties } from '@/tenant/TenantProperties'
import { ImageInMemoryCacheService } from '@/ui/image/ImageInMemoryCacheService'
import type { Id } from '@/shell/records'
import type { DocumentRefId } from './DocumentMetadata'
import { getDocumentUrl } from './documentUrls'
import { downloadFile, NOT_KEPT, writesAreOver } from './downloadFile'
import { attributePath, documentPath, groupDocuments, imagePath } from './fileCachePaths'

/** Where files lie: pictures stay until the sign-out, documents and what other apps may read until the next start, too. */
type Root = 'data' | 'cache' | 'externalCache'

interface Wanted {
  root?: 'data' | 'cache'
  /** Gives the server's address when the file isn't here. */
  noDownload?: boolean
  /** Gives the server's address when the phone has no room for the file. */
  canStayAway?: boolean
  forPublicArea?: boolean
}

/** The folders of the device, known once it is ready. */
let roots: DeviceFolders | undefined
let found: Promise<DeviceFolders> | undefined
let ready: Promise<DeviceFolders> | undefined

/** The requests by their path: those that run, and those that have succeeded. */
const requests = new Map<string, Promise<string>>()

const isDevice = zvHelper.isNativeShellPresent

/** Where a file lies on this device, relative to its root; downloaded if need be. A browser keeps none: the address. */
function get(url: string, path: string, wanted: Wanted = {}): Promise<string> {
  if (!isDevice()) return Promise.resolve(url)
  const known = requests.get(path)
  if (known) return known
  const request = findOrDownload(url, path, wanted)
  requests.set(path, request)
  request.catch(() => {
    if (requests.get(path) === request) requests.delete(path)
  })
  return request
}

const placeOf = (url: string) => url.slice(BaseUrl.image.length)
const getImage = (url: string, wanted?: Wanted) => get(url, imagePath(placeOf(url)), wanted)
/** A phone without room shows pictures from the server, as a browser does. */
const getPicture = (url: string, wanted?: Wanted) => getImage(url, { ...wanted, canStayAway: true })

async function findOrDownload(url: string, path: string, wanted: Wanted) {
  const { root = 'data', noDownload, canStayAway, forPublicArea } = wanted
  const target = (await rootsWhenReady())[root] + path
  if (await succeeds(deviceFiles.find(target))) return path
  if (noDownload) return url
  const download = () =>
    downloadFile(url, target, { isPicture: root === 'data', forPublicArea }).then(
      () => path,
      (error: { code?: string }) => {
        if (canStayAway && error.code === NOT_KEPT) return url // from now on: each try would download all of it
        throw error
      },
    )
  if (forPublicArea) return ZvTaskPoolService.runWithLowPrioWithoutSignInCheck('file_download_public', download)
  const downloaded = await ZvTaskPoolService.runWithLowPrio('file_download', download)
  if (!downloaded) throw new Error('The user has signed out')
  return downloaded
}

const rootsWhenFound = () => (found ??= findFolders())
const rootsWhenReady = () => (ready ??= prepareFolders())

async function findFolders() {
  await zvPlatformReady()
  roots = await deviceFiles.folders()
  fileAddress.setFolder(roots.data)
  return roots
}

/** Empties the folders of documents: those of the last run are fetched anew when somebody opens them. */
async function prepareFolders() {
  const folders = await rootsWhenFound()
  await Promise.all([removeFolder('cache', 'zamvel/'), removeFolder('externalCache', 'zamvel/')])
  await deviceFiles
    .ensureFolder(`${folders.cache}zamvel/doc/group`)
    .catch((error) => zvRemoteLogger.error("ZvFileCacheService: Error creating 'zamvel' directory ", error))
  return folders
}

async function removeFolder(root: Root, folder: string) {
  requests.clear()
  if (!roots![root]) return
  const path = roots![root] + folder
  await deviceFiles.removeFolder(path).catch((error: DeviceFileError) => {
    if (error.code === FILE_NOT_FOUND) return
    zvRemoteLogger.error(`ZvFileCacheService: Error occurred removing directory ${path}`, error)
  })
  requests.clear()
}

async function clear(root: Root, folder: string) {
  if (!isDevice()) return
  await rootsWhenReady()
  await removeFolder(root, folder)
}

async function clearCompleteCache() {
  await Promise.all([clear('cache', 'zamvel/'), clear('data', 'zamvel/')])
  if (!isDevice()) return
  ImageInMemoryCacheService.clear()
  keepIcon(TenantConfigurationService.getTenantProperties())
}

/** Drops the pictures of one thing: it was deleted, or has new ones. `place` is their common part of the address. */
async function clearImages(place: string) {
  ImageInMemoryCacheService.forget(`${BaseUrl.image}${place}/`)
  await clear('data', imagePath(place))
}

/** Key in the storage: the files that lie here are those of visitors. */
const OF_VISITORS = 'filesOfVisitors'
const noteUser = () => zvStorage.set(OF_VISITORS, undefined)

/** The start screen calls this each time that it opens: what visitors see stays, also for a start without a line. */
async function forgetUser() {
  if (zvStorage.p[OF_VISITORS]) return
  await writesAreOver()
  await Promise.all([clear('externalCache', 'zamvel/'), clearCompleteCache()])
  // Whoever signs in again goes on with the photos of what they were writing.
  if (isDevice() && !writtenWords.areAwaited()) await succeeds(deviceFiles.removePhotos())
  if (!UserService.signedIn()) zvStorage.set(OF_VISITORS, true)
}

/** A document's path relative to the cache folder; in a browser its address. */
function downloadOrGetDocumentUrlInLocalFileSystem(
  refId: DocumentRefId,
  galleryId: Id,
  filename: string,
  type: string,
  forPublicArea = false,
): Promise<string> {
  const path = documentPath(refId, galleryId, filename, type)
  const url = getDocumentUrl(refId, galleryId, type, true, true, forPublicArea)!
  return get(url, path, { root: 'cache', forPublicArea })
}

const VERSIONED = /^(user|group)\/[^/?]+\/(event\/[^/?]+\/)?(avatar|preview)\?last_modified=\d+$/

/** The file of a picture that belongs to a person, a group, an event or the organisation, by the picture's address. */
function findPicture(url: string): Promise<string> | undefined {
  if (!url.startsWith(BaseUrl.image)) return undefined
  const place = placeOf(url)
  if (place.startsWith('app/')) return ZvFileCacheService.getMultiAttributeImageUrl(place, 'all', url)
  return VERSIONED.test(place) ? getImage(url) : undefined
}

/** The organisation's icon stands on nearly every screen, also without a line. */
function keepIcon({ iconURL }: TenantProperties) {
  if (!iconURL) return
  findPicture(iconURL)?.then(
    (path) => ImageUrlService.setKeptIcon(iconURL, fileAddress.completeUrl(path)),
    () => undefined, // it shows as in a browser
  )
}

/** Settles when the stored paths of pictures lead to them. */
async function start() {
  caches.ZvFileCacheService = ZvFileCacheService
  if (!isDevice()) return
  if (UserService.signedIn()) noteUser()
  ZvUpdateService.onSignInAndSignOut('files', noteUser, forgetUser)
  ImageInMemoryCacheService.findFilesBy(findPicture)
  TenantConfigurationService.getAndNotifyTenantProperties('kept-icon', keepIcon)
  rootsWhenReady().catch((error) => zvRemoteLogger.error('ZvFileCacheService: No device files', error))
  await rootsWhenFound().catch(() => undefined)
}

/** Files that the device keeps, so that each is downloaded once. A browser keeps none and loads from the server. */
export const ZvFileCacheService = {
  start,
  downloadOrGetDocumentUrlInLocalFileSystem,
  /** The device has removed the file: the next request looks again. */
  forget: (path: string) => void requests.delete(path),

  /** A picture by its address on the server. */
  getPicture,
  getGalleryPreviewUrl: (groupId: Id, galleryId: Id, noDownload = false) =>
    getPicture(ImageUrlService.galleryPreview(groupId, galleryId), { noDownload }),
  getMultiAttributeImageUrl: (attributeId: Id, language: string, remoteUrl: string) =>
    get(remoteUrl, attributePath(attributeId, language), { forPublicArea: true }),

  completeUrl: fileAddress.completeUrl,
  completeAbsoluteUrl: fileAddress.completeAbsoluteUrl,

  clearCompleteCache,
  clearGroupCacheForImages: (groupId: Id) => clearImages(`group/${groupId}`),
  clearGroupCacheForDocuments: (groupId: Id) => clear('cache', groupDocuments(groupId)),
  clearGalleryImageCache: (groupId: Id, galleryId: Id) => clearImages(`group/${groupId}/gallery/${galleryId}`),
  clearEventCache: (groupId: Id, eventId: Id) => clearImages(`group/${groupId}/event/${eventId}`),
  clearProfileCache: (userId: Id) => clearImages(`user/${userId}`),
  clearChannelArticleCache: (channelId: Id, articleId: Id) => clearImages(`channel/${channelId}/article/${articleId}`),
}
