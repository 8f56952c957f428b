export interface FileInfo {
  filename: string
  mimeType: string
  /** The app can show and crop it. */
  isImage: boolean
}

const mimeTypes: Record<string, string> = {
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  png: 'image/png',
  gif: 'image/gif',
}

/** What a path or file name says about a file. */
function lookupFileInfo(path: string): FileInfo {
  const filename = path.replace(/\?.*/, '').replace(/.*\//, '')
  const mimeType = mimeTypes[filename.replace(/.*\./, '').toLowerCase()]
  return { filename, mimeType: mimeType ?? 'application/octet-stream', isImage: mimeType !== undefined }
}

export const MimeTypeService = { lookupFileInfo }
