import { additions } from '@/shell/http/additions'
import { http } from '@/shell/http/http'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { askBeforeReload } from '@/ui/utilities/leaveWarning'
import type { DocumentMetadata } from '../data/DocumentMetadata'
import { ZvFileSystemService } from '../data/ZvFileSystemService'
import type { DocumentForUploadResult } from './DocumentForUploadResult'
import { withoutMetadata } from './metadata/withoutMetadata'
import { preparePicture, type PictureSize } from './preparePicture'
import { isKnownCause, isPassing, showFailedAnswer } from './uploadFailures'

export interface UploadOptions {
  /** For callers that tell of failures themselves. */
  hideError?: boolean
  /**
   * The name under which the file waits to be sent again when there is a line: only other failures are told. By it the
   * server recognises a file that it has already, and whose answer was lost.
   */
  keptAs?: string
  onProgress?(percent: number): void
  signal?: AbortSignal
}
interface UploadResult<Answer = unknown> {
  serverResponse?: Answer
  locationHeader?: string
}
/** What the server learns of a document beside its bytes. */
type UploadRecord = Partial<
  Pick<DocumentMetadata, 'filename' | 'mimeType' | 'comment' | 'important' | 'dueDate' | 'reminders'>
> & { message?: boolean; voice?: boolean }

/**
 * What is attached to something counts only once that names it, and the address of a message has its number: both may come twice.
 * Other documents are there at once, and again with each copy unless the server knows their number.
 */
const mayComeTwice = (url: string, keptAs?: string) =>
  /\/multipart(\/public)?$|\/cm\/[^/]+\/document$/.test(url) || Boolean(keptAs && additions.areTaken)

const blobOf = async (url: string) => (await http.get<Blob>(url, { responseType: 'blob' })).data

/** The picture as a file: the page's security policy doesn't let requests read data URLs. */
function contentOf(image: string | Blob) {
  if (typeof image !== 'string') return image
  const type = /^data:([^;,]*);base64,/.exec(image)?.[1]
  return type === undefined ? blobOf(image) : ZvFileSystemService.convertBase64ToBlob(image, type)
}

async function post<Answer>(
  url: string,
  file: Blob,
  filename: string,
  meta?: object,
  { onProgress, signal, keptAs }: UploadOptions = {},
): Promise<UploadResult<Answer>> {
  const form = new FormData()
  form.append('file', await withoutMetadata(file), encodeURIComponent(filename))
  if (meta) form.append('meta', JSON.stringify(meta))
  if (keptAs) form.append('cmId', keptAs)
  const isPicture = !meta // a document is kept with its message, or its own upload says that it isn't
  const endWarning = askBeforeReload(undefined, () => isPicture)
  try {
    const { data, headers } = await http.post<Answer>(url, form, {
      signal,
      zvMayRepeat: isPicture || mayComeTwice(url, keptAs),
      onUploadProgress: ({ loaded, total }) => onProgress?.(total ? Math.trunc((loaded / total) * 100) : 1),
    })
    return { serverResponse: data || undefined, locationHeader: headers.location as string | undefined }
  } finally {
    endWarning()
  }
}

/** Tells why an upload has failed. Resolves when the user has closed the message. */
async function tellFailure(error: unknown, { hideError, keptAs, signal }: UploadOptions, filename?: string) {
  if (signal?.aborted || ServerErrorService.endsSession(error) || (keptAs && isPassing(error))) return
  const status = ServerErrorService.getStatusCode(error) ?? 0
  if (!isKnownCause(status)) zvRemoteLogger.error('UploadService: Error uploading browser file', error)
  if (!hideError) await showFailedAnswer(status, filename)
}

/**
 * Sends a picture: a file, a data URL, or any address that the app can read. Fails when the user has read why, since
 * whatever the caller opens next would cover the message.
 */
async function uploadImage(
  url: string,
  image: string | Blob,
  picked?: Pick<DocumentForUploadResult, 'fileInfo'>,
  largest?: PictureSize,
) {
  try {
    const content = await contentOf(image)
    const filename = picked?.fileInfo.filename ?? `Image.${content.type.replace(/.*\//, '')}`
    const file = new File([content], filename, { type: content.type })
    return await post(url, largest ? await preparePicture(file, largest) : file, filename)
  } catch (error) {
    await tellFailure(error, {}, picked?.fileInfo.filename)
    throw error
  }
}

/** Sends a file that the app holds in memory, or one of the device by its path. */
async function uploadDocument<Answer>(
  url: string,
  from: Blob | string,
  { filename = 'Document', mimeType, ...details }: UploadRecord,
  options: UploadOptions = {},
) {
  const { comment, important, dueDate, reminders, message, voice } = details
  const meta = { comment, important, dueDate, reminders, message, voice }
  try {
    const file = typeof from === 'string' ? await ZvFileSystemService.readFile(from) : from
    const content = !mimeType || file.type === mimeType ? file : file.slice(0, file.size, mimeType)
    return await post<Answer>(url, content, filename, meta, options)
  } catch (error) {
    void tellFailure(error, options, filename)
    throw error
  }
}

/** Enough for whoever opens the picture of a person or group. Lists load hundreds of them. */
const PORTRAIT: PictureSize = { width: 640, height: 640 }

/** Sends files to the back end and tells why one has failed. Uploads of documents go through `UploadDocumentService`. */
export const UploadService = {
  uploadImage,
  /** The same for a picture that waits to be sent: failures are left to the caller. */
  uploadKeptImage: (url: string, file: File) => post(url, file, file.name),
  /** The same for the picture of a person or group. */
  uploadPortrait: (url: string, image: string | Blob, picked?: Pick<DocumentForUploadResult, 'fileInfo'>) =>
    uploadImage(url, image, picked, PORTRAIT),
  uploadDocument,
}
