import { deviceFiles } from '@/device/files'
import { Config, zvHelper } from '@/shell/config'
import { http } from '@/shell/http/http'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { toDataUrl } from '@/ui/utilities/blobs'

const isDevice = zvHelper.isNativeShellPresent
const hasScheme = (path: string) => /^[a-z][a-z\d+.-]*:/i.test(path)

/** Addresses can carry the sign-in token for elements that send no headers; no log may hold it. */
const withoutToken = (url: string) => url.replace(/(X-AUTH-TOKEN=)[^&#]*/gi, '$1<removed>')

/** The native address of a path, of a file address or of one that the page can load. */
function fileAddress(path: string) {
  if (hasScheme(path)) return deviceFiles.fromPageAddress(path)
  const encoded = encodeURI(path).replace(/[?#]/g, encodeURIComponent)
  return `file://${path.startsWith('/') ? '' : '/'}${encoded}`
}

/** An address from which the page's requests can read a file, for uploads. */
function getInternalUrl(path: string) {
  if (!isDevice() || deviceFiles.isPageAddress(path)) return path
  if (path.startsWith('images/')) return new URL(path, location.href).href
  return deviceFiles.toPageAddress(fileAddress(path))
}

/** The address by which other apps and device services know a file; fails when there is none. */
const convertCdvToNativePath = async (path: string) => (await deviceFiles.find(fileAddress(path))).uri

/** Letters, digits, dots, "_" and "-" pass; everything else becomes "_". */
const makeFilenameSafe = (name: string) => name.replace(/[^a-zA-Z\d._-]/g, '_')

/** No two copies get the same name. */
const copyName = (name: string) => `${Math.floor(Math.random() * 1_000_001)}_${makeFilenameSafe(name)}`
const nameIn = (path: string) => decodeURIComponent(path.split('/').at(-1)!)

const ensureFolder = (path: string) =>
  deviceFiles.ensureFolder(path).catch((error) => {
    zvRemoteLogger.error(`ZvFileSystemService: Error creating directory: ${JSON.stringify(error)}`)
    throw error
  })

/** Copies a file to where other apps may read it, until the next start or sign-out. */
async function copyFileToExternalDir(path: string) {
  const source = await convertCdvToNativePath(path).catch((error) => {
    zvRemoteLogger.error('ZvFileSystemService: Error getting file url', error)
    throw error
  })
  const { externalCache } = await deviceFiles.folders()
  if (!externalCache) {
    const message = `ZvFileSystemService: Error opening or creating destination directory ${externalCache}`
    zvRemoteLogger.error(message)
    throw new Error(message)
  }
  const target = `${externalCache}zamvel`
  await ensureFolder(target)
  return deviceFiles.copy(source, `${target}/${copyName(nameIn(source))}`).catch((error) => {
    zvRemoteLogger.error(`ZvFileSystemService: Error copying file ${JSON.stringify(error)}`)
    throw error
  })
}

/** Fails for texts that aren't base64, a data URL of another type among them. */
function convertBase64ToBlob(dataUrl: string, mimeType = '') {
  const prefix = `data:${mimeType};base64,`
  const content = atob(dataUrl.startsWith(prefix) ? dataUrl.slice(prefix.length) : dataUrl)
  const bytes = new Uint8Array(content.length)
  // `Uint8Array.from` takes twenty times as long, and photos come by the hundred.
  for (let index = 0; index < bytes.length; index++) bytes[index] = content.charCodeAt(index)
  return new Blob([bytes], { type: mimeType })
}

/** Downloads anything as a data URL; nothing when it doesn't exist. Only our own back end gets the app's headers. */
async function toDataURL(url: string, dropJsonOrEmpty = false): Promise<string | undefined> {
  if (!url || url.startsWith('data:')) return url || undefined
  try {
    const { data } = await http.get<Blob>(url, { responseType: 'blob' })
    const isNothing = dropJsonOrEmpty && (!data.size || data.type.startsWith('application/json'))
    return isNothing ? undefined : await toDataUrl(data)
  } catch (error) {
    const status = ServerErrorService.getStatusCode(error)
    if (status === 404) return undefined
    if (status === undefined) throw error
    if (status <= 0) throw status
    if (status !== 521) await logFailure(url, status, error as { headers?: Record<string, unknown>; data?: unknown })
    throw `error, status code ${status}`
  }
}

async function logFailure(url: string, status: number, failure: { headers?: Record<string, unknown>; data?: unknown }) {
  const answer = failure.data instanceof Blob ? await failure.data.text() : ''
  const type = String(failure.headers?.['content-type'] ?? '')
  const details = `server content type: ${type}, response: ${answer}, url ${withoutToken(url)}, status ${status}`
  zvRemoteLogger.error(`ZvFileSystemService: Error loading file, ${details}`)
}

const toDataURLServerImage = (url: string) => toDataURL(url, true)

/** How JPEG and PNG pictures begin, as base64 text. */
const imageTypes: Record<string, string> = { '/9j/': 'image/jpeg', iVBO: 'image/png' }

/** The device names no type for files without an ending, as it keeps pictures. */
async function fileToBase64(path: string) {
  const dataUrl = await toDataURL(getInternalUrl(path))
  const content = dataUrl?.slice(dataUrl.indexOf(',') + 1) ?? ''
  const type = imageTypes[content.slice(0, 4)]
  return type ? `data:${type};base64,${content}` : dataUrl
}

function toBase64(url: string) {
  if (/^https?:/.test(url)) return toDataURLServerImage(url)
  return url.startsWith('file://') ? fileToBase64(url) : toDataURL(url)
}

/** The natural size of a picture. */
async function getImageDimension(urlOrPath: string) {
  const isFile = !/^(https?|data|blob):/.test(urlOrPath)
  const content = await (isFile ? fileToBase64(urlOrPath) : toDataURL(urlOrPath))
  const image = new Image()
  image.src = content ?? ''
  await image.decode().catch(() => {
    throw 'There was an error reading or processing this file.'
  })
  return { width: image.naturalWidth, height: image.naturalHeight }
}

/** Other Android apps can't look into our cache folder, so they get a copy. */
const shareablePath = async (path: string) =>
  convertCdvToNativePath(Config.OS.isAndroid ? await copyFileToExternalDir(path) : path)

/** Writes a PDF file for other apps, and gives the path by which they know it. */
async function writePdf(pdf: Blob, name: string) {
  // In our own folder, which is emptied when the user leaves.
  const path = `${(await deviceFiles.folders()).cache}zamvel/${makeFilenameSafe(name)}.pdf`
  await deviceFiles.write(path, await pdf.arrayBuffer())
  return shareablePath(path)
}

/** Small helpers around files, on devices and in browsers. */
export const ZvFileSystemService = {
  /** The bytes of a file that lies on the device. */
  readFile: async (path: string) => (await http.get<Blob>(getInternalUrl(path), { responseType: 'blob' })).data,
  shareablePath,
  writePdf,
  getFileSize: async (path: string) => (await deviceFiles.find(fileAddress(path))).size,
  makeFilenameSafe,
  getImageDimension,
  toBase64,
  toDataURL,
  toDataURLServerImage,
  convertBase64ToBlob,
}
