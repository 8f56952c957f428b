import { zvRemoteLogger } from '@/shell/remoteLogger'
import type { FileCategory } from './DocumentMetadata'
import { fileTypes } from './fileTypes'

export interface FileInfo {
  /** The extension in capitals, for lists. */
  fileType: string
  category: FileCategory
  filename: string
  filenameWithoutExtension: string
  mimeType: string
  /** The app can show and crop it. */
  isImage: boolean
}

const UNKNOWN_TYPE = 'application/octet-stream'
const isImage = (mimeType: string) => ['image/jpeg', 'image/png', 'image/gif'].includes(mimeType)
const isGiven = (path: string | undefined): path is string => {
  if (!path) zvRemoteLogger.error('File path is empty', new Error('File path is empty'))
  return Boolean(path)
}

const extensionOf = (path: string) => path.split('.').at(-1)!.replace(/\?.*/s, '').toLowerCase()
const categoryOf = (extension: string) => fileTypes.get(extension)?.category ?? 'doc'

/** What a path or a file name tells about a file. The extension always comes from the path. */
function lookupFileInfo(path: string, name?: string): FileInfo {
  if (!isGiven(path)) return { fileType: 'DOC', category: 'doc', mimeType: UNKNOWN_TYPE } as FileInfo
  const extension = extensionOf(path)
  const mimeType = fileTypes.get(extension)?.mimeType ?? UNKNOWN_TYPE
  // Macs write "ü" as two signs: the server finds people by the names of their documents, and equal names are compared.
  const filename = (name || path.slice(path.lastIndexOf('/') + 1)).normalize()
  return {
    fileType: extension.toUpperCase() || 'DOC',
    category: categoryOf(extension),
    filename,
    filenameWithoutExtension: filename.replace(/\.[^.]*$/, ''),
    mimeType,
    isImage: isImage(mimeType),
  }
}

/** The one place that knows file extensions and their MIME types. */
export const MimeTypeService = {
  lookupFileInfo,
  getFileCategory: (path: string) => (isGiven(path) ? categoryOf(extensionOf(path)) : 'doc'),
}
