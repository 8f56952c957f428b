import type { FileInfo } from '../data/MimeTypeService'

/** A file that the user has picked. */
export interface DocumentForUploadResult {
  fileInfo: FileInfo
  /** Picked on a device: an address under which the app can read it. */
  uri?: string
  /** Held in memory: a picture as a data URL, any other file as it is. */
  file?: File | string
}

/** What an image element can show of a picked picture, and what `uploadImage` takes. */
export const pictureOf = ({ uri, file }: DocumentForUploadResult) => (uri ?? file) as string
