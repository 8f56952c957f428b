import type { FileInfo } from '../data/MimeTypeService'
import { ZvFileSystemService } from '../data/ZvFileSystemService'

/** A file that the user has picked. */
export interface DocumentForUploadResult {
  fileInfo: FileInfo
  /** Picked on a device: an address under which the app can read it. */
  uri?: string
  /** Held in memory: a picture as a data URL, any other file as it is, and a picture that is still as it was chosen. */
  file?: File | string
}

/** A picture as it was chosen: it is made smaller when it is its turn to leave. */
export const isUnprepared = ({ file, fileInfo: { isImage } }: DocumentForUploadResult) =>
  isImage && file instanceof File

/** What an image element can show of a picked picture, and what `uploadImage` takes. */
export const pictureOf = ({ uri, file }: DocumentForUploadResult) => (uri ?? file) as string

/** The file itself, which a picture can hold as a data URL. It has to be in memory. */
export function fileOf({ file, fileInfo: { filename, mimeType } }: DocumentForUploadResult) {
  if (file instanceof File) return file
  const content = ZvFileSystemService.convertBase64ToBlob(file!.replace(/^data:[^,]*,/, ''), mimeType)
  return new File([content], filename, { type: mimeType })
}
