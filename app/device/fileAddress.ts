import { isBackendUrl, zvHelper } from '@/shell/config'
import { completeUrl as addRequestValues } from '@/shell/http/completeUrl'
import { deviceFiles } from './files'

/** Where the files lie whose paths are stored; known once the device is ready. */
let folder = ''

/** The plain address of a stored path, for device services and requests; it carries no sign-in. */
function completeAbsoluteUrl(pathOrUrl: string | undefined): string {
  if (!pathOrUrl) return ''
  const isAddress = /^[a-z][a-z\d+.-]*:/i.test(pathOrUrl) || pathOrUrl.startsWith('images/')
  if (!zvHelper.isNativeShellPresent() || isAddress) return pathOrUrl
  return /^\/(var|Users)\//.test(pathOrUrl) ? `file://${pathOrUrl}` : folder + pathOrUrl
}

/** The form that image, audio and video elements can load: they send no headers to our back end. */
function completeUrl(pathOrUrl: string | undefined): string {
  const address = completeAbsoluteUrl(pathOrUrl)
  if (isBackendUrl(address)) return addRequestValues(address)
  return address.startsWith('file://') ? deviceFiles.toPageAddress(address) : address
}

/** Addresses of files, whether the device keeps them or a server sends them. */
export const fileAddress = { setFolder: (path: string) => void (folder = path), completeUrl, completeAbsoluteUrl }
