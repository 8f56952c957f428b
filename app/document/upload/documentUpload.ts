import { reactive, toRaw } from 'vue'
import { FailedResponse } from '@/shell/http/FailedResponse'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { watchSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { succeeds } from '@/shell/succeeds'
import { attachProfiles } from '../data/documentDisplay'
import { DocumentDataService } from '../data/DocumentDataService'
import type { DocumentMetadata, FormDocumentRef, ServerDocument } from '../data/DocumentMetadata'
import type { FileInfo } from '../data/MimeTypeService'
import { ZvFileSystemService } from '../data/ZvFileSystemService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { ImageInMemoryCacheService } from '@/ui/image/ImageInMemoryCacheService'
import { newCmId } from '@/shell/http/newCmId'
import { askBeforeReload } from '@/ui/utilities/leaveWarning'
import { prepareInTurn } from './BrowserUploadService'
import { askDetails, type DetailsQuestion, type DocumentDetailsResult } from './askDetails'
import * as keptFiles from './keptFiles'
import * as unfinishedUploads from './unfinishedUploads'
import { isPassing, showFailedAnswer, showUnknownFailure, showUploadFailure, UnfitFile } from './uploadFailures'
import { UploadService, type UploadOptions } from './UploadService'

/** The answer to an upload: of the document service, or of the service for the pictures of chats. */
export interface UploadAnswer {
  documentMetadata?: ServerDocument
  imageMetadata?: { galleryId: string; width?: number; height?: number }[]
}

export interface UploadPlan {
  fileInfo: FileInfo
  /** A file in memory, or the path of one on the device. */
  file: Blob | string
  /** It is a picture that is still to be made smaller. */
  isAsChosen?: boolean
  /** Becomes the record of the upload. One with `keptAs` waits when there is no line, and nobody is told. */
  record?: DocumentMetadata
  /** Fails when the owner of the document isn't known. */
  url(): string
  /** The question of a form that it answers. */
  form?: FormDocumentRef
  /** What is asked about the document; without it, it goes without details. */
  question?: DetailsQuestion
  hideError?: boolean
  /** The largest file, where it isn't the organisation's setting that counts. */
  maxMb?: number
  /** Makes the record of the upload a record of the stored document. */
  finish(record: DocumentMetadata, answer: UploadAnswer, file: Blob | string): unknown
  /** Takes the document back: the user has cancelled when the server had it already. */
  withdraw?(answer: UploadAnswer): unknown
}

export interface DocumentUpload {
  /**
   * Live, and made for lists, which show how the file travels. Afterwards it is the record of the stored document, or
   * marked with `uploadError`, which lists don't show.
   */
  record: DocumentMetadata
  /** Resolves with the record, or with nothing when the user has cancelled. Of a failure the user has been told. */
  done: Promise<DocumentMetadata | undefined>
}

/** The largest file in groups and chats; the server has no setting for it. */
export const MAX_MB_IN_CHATS = 50
const MB = 1024 * 1024

const cancelling = new WeakMap<DocumentMetadata, AbortController>()

/** So long, in milliseconds, the others wait for a document that doesn't move: a line can hang for half an hour. */
const PATIENCE = 20_000

/** Documents travel one at a time, in this order. Each tells whenever it moves. */
let last: Promise<unknown> = Promise.resolve()
function inTurn<T>(work: (moved: () => void) => Promise<T>): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined
  let letPass = () => {}
  const hangs = new Promise<void>((resolve) => (letPass = resolve))
  function moved() {
    clearTimeout(timer)
    timer = setTimeout(letPass, PATIENCE)
  }
  const turn = last.then(() => {
    moved()
    return work(moved)
  })
  const ended = turn.catch(() => undefined).then(() => clearTimeout(timer))
  last = Promise.race([ended, hangs])
  return turn
}

export function startUpload(plan: UploadPlan): DocumentUpload {
  const { mimeType, fileType, category, filename, filenameWithoutExtension, isImage } = plan.fileInfo
  const facts: DocumentMetadata = {
    galleryId: '',
    mimeType,
    fileType,
    category,
    filename,
    filenameWithoutExtension,
    isImage,
    active: true,
    uploadAt: new Date().toISOString(),
    uploadByUserId: UserService.getUserId() || undefined,
  }
  const record = reactive(plan.record ?? facts)
  if (!record.uploadAt) Object.assign(record, facts) // else it is the next try, and the user has told the details
  Object.assign(record, { uploadInProgress: true, uploadProgressInPercent: 0 })
  if (UserService.signedIn()) attachProfiles([record])
  const controller = new AbortController()
  cancelling.set(toRaw(record), controller)
  const done = settle(plan, record, controller.signal)
  done.catch(() => undefined) // a caller that only shows the record needs no more than its marks
  return { record, done }
}

async function settle(plan: UploadPlan, record: DocumentMetadata, signal: AbortSignal) {
  const cancelled = new Promise<undefined>((resolve) => signal.addEventListener('abort', () => resolve(undefined)))
  const endWarning = askBeforeReload(undefined, () => !record.keptAs)
  const note = (file?: Blob | string) =>
    record.keptAs ? undefined : unfinishedUploads.note({ filename: record.filename, file, form: plan.form })
  let forgetNote = note(plan.question ? undefined : plan.file) // nobody could tell any more what is asked about it
  function told() {
    const forgetFirst = forgetNote
    forgetNote = note(plan.file)
    forgetFirst?.()
  }
  let finished: DocumentMetadata | undefined
  let failure: unknown
  try {
    finished = await Promise.race([cancelled, upload(plan, record, signal, told)])
    return finished
  } catch (error) {
    failure = error
    zvRemoteLogger.error('UploadDocumentService: Error uploading the file', error)
    const isTold = error instanceof FailedResponse || error instanceof UnfitFile || plan.hideError
    if (!isTold) void showUnknownFailure(record.filename)
    throw error
  } finally {
    endWarning()
    forgetNote?.(failure)
    cancelling.delete(toRaw(record))
    delete record.uploadInProgress
    delete record.uploadProgressInPercent
    if (!finished && !record.keptAs) record.uploadError = true
  }
}

async function upload(plan: UploadPlan, record: DocumentMetadata, signal: AbortSignal, told: () => void) {
  const hasLeft = watchSession()
  if (plan.question) {
    const title = record.filenameWithoutExtension!
    const details = await askDetails(title, plan.question, signal).catch((error: unknown) => {
      if (!record.keptAs) throw error
      return { title } // the dialog's code can't be loaded without a line, and the file waits for one
    })
    if (!details) return undefined
    takeDetails(record, details)
    told()
  }
  if (plan.isAsChosen) {
    const picture = await prepareInTurn(plan.file as File, () => !signal.aborted)
    // Words go without one that can't be read; a form waits, and a file that it was to replace stays.
    if (!picture && !signal.aborted && !record.keptAs) throw new UnfitFile(`${record.filename} is no picture`)
    if (!picture) return undefined
    plan.file = picture
    if (record.keptAs) keptFiles.replace(record.keptAs, picture)
    delete record.isUnprepared
  }
  const { file } = plan
  record.contentSize = typeof file === 'string' ? await ZvFileSystemService.getFileSize(file) : file.size
  checkSize(record, plan.maxMb ?? tenantLimit())
  const url = plan.url()
  // Other callers look after that themselves; nobody tells visitors of a line that is back.
  const waitsHere = !record.keptAs && !plan.hideError && UserService.signedIn()
  const keptAs = waitsHere ? newCmId() : record.keptAs
  // Pictures show themselves while they travel. One with `keptAs` does so by that.
  const preview = typeof file === 'string' ? file : URL.createObjectURL(file)
  if (record.isImage && !record.keptAs) record.imageUrl = preview
  return inTurn(async (moved) => {
    for (let wasRefused = false; ;) {
      if (signal.aborted) return undefined
      if (hasLeft()) throw new UnfitFile('The user has signed out')
      try {
        const { serverResponse } = await send(url, plan, record, signal, moved, keptAs)
        return await finish(plan, record, signal, serverResponse)
      } catch (error) {
        if (!waitsHere || !isPassing(error)) throw error
        delete record.uploadProgressInPercent // it waits
        if (await hasWaitedForLine()) continue
        if (wasRefused && ServerErrorService.unanswered(error)) {
          void showFailedAnswer(ServerErrorService.getStatusCode(error), record.filename)
          throw error
        }
        if (wasRefused) await unfinishedUploads.nextTry() // only what takes the files is out of order
        wasRefused = true
      }
    }
  }).finally(() => URL.revokeObjectURL(preview))
}

/**
 * Waits until a file that got no answer can be sent again: a photo that was just taken is nowhere else. False when the server
 * answers all the same: then the file itself may be refused on its way, as by a firewall.
 */
async function hasWaitedForLine() {
  const nextTry = unfinishedUploads.nextTry() // the line can be back before the answer fails
  if (await succeeds(DocumentDataService.loadImportantUnreadDocuments())) return false
  await nextTry
  return true
}

async function finish(
  plan: UploadPlan,
  record: DocumentMetadata,
  signal: AbortSignal,
  answer: UploadAnswer | undefined,
) {
  if (!answer) throw new Error('UploadDocumentService: serverResponse is empty')
  if (signal.aborted) await plan.withdraw?.(answer)
  else {
    await plan.finish(record, answer, plan.file)
    const { isImage, imageUrl } = record
    if (isImage && imageUrl && typeof plan.file !== 'string') ImageInMemoryCacheService.holdFile(imageUrl, plan.file)
  }
  return record
}

function takeDetails(record: DocumentMetadata, { title, ...details }: DocumentDetailsResult) {
  const extension = /\.[^.]*$/.exec(record.filename!)?.[0] ?? ''
  Object.assign(record, details, { filenameWithoutExtension: title, filename: title + extension })
}

function tenantLimit() {
  const { maxDocumentUploadSizeInMb } = TenantConfigurationService.getTenantProperties()
  if (typeof maxDocumentUploadSizeInMb === 'number') return maxDocumentUploadSizeInMb
  zvRemoteLogger.error(`Tenant property maxDocumentUploadSizeInMb is not a number: ${maxDocumentUploadSizeInMb}`)
  return MAX_MB_IN_CHATS
}

function checkSize({ contentSize = 0, filename }: DocumentMetadata, limit: number) {
  const size = contentSize / MB
  if (size <= limit) return
  const digits = { minimumFractionDigits: 2, maximumFractionDigits: 2 }
  const body = t('documents.notification.body.file_greater_than_allowed', {
    max_mb_allowed: limit,
    file_size_in_mb: size.toLocaleString(ZvLanguageService.getLanguage(), digits),
  })
  void showUploadFailure(t('documents.notification.title.file_greater_than_allowed'), body, filename)
  throw new UnfitFile('file_greater_than_allowed')
}

function send(
  url: string,
  { file, hideError }: UploadPlan,
  record: DocumentMetadata,
  signal: AbortSignal,
  moved: () => void,
  keptAs?: string,
) {
  const transfer = new AbortController()
  let percent = 0
  // Once the server has the whole file, only its answer tells which document to withdraw.
  signal.addEventListener('abort', () => {
    options.hideError = true
    if (percent < 100) transfer.abort()
  })
  const options: UploadOptions = {
    hideError,
    keptAs,
    signal: transfer.signal,
    onProgress(value) {
      moved()
      percent = value
      if (!signal.aborted) record.uploadProgressInPercent = value
    },
  }
  return UploadService.uploadDocument<UploadAnswer>(url, file, record, options)
}

/** Cancels an upload at any moment until the document is stored; does nothing afterwards. */
export const cancelUpload = (record: DocumentMetadata) => cancelling.get(toRaw(record))?.abort()
