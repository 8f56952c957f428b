import type { FileInfo } from './MimeTypeService'

/** A file that the user has picked. */
export interface DocumentForUploadResult {
  fileInfo: FileInfo
  /** Picked on a device: an address under which the app can read it. */
  uri?: string
  /** Picked in a browser: a picture as a data URL. */
  file?: string
}
