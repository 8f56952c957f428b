/** Files that go with something that people write. Each belongs to the words, whether these are sent before it or after it. */
import { reactive, toRaw } from 'vue'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import type { Id } from '@/shell/records'
import { watchSession } from '@/shell/session/sameSession'
import { singleFlight } from '@/shell/singleFlight'
import { reportFailure } from '@/ui/modal/reportFailure'
import { DocumentDataService } from '../data/DocumentDataService'
import type { DocumentMetadata } from '../data/DocumentMetadata'
import { ZvDocumentCacheService } from '../data/ZvDocumentCacheService'
import { ZvFileSystemService } from '../data/ZvFileSystemService'
import type { DetailsQuestion } from './askDetails'
import { fileOf, isUnprepared, type DocumentForUploadResult } from './DocumentForUploadResult'
import * as keptFiles from './keptFiles'
import { UploadDocumentService } from './UploadDocumentService'
import { isPassing } from './uploadFailures'

/** Where the files go: to a group's chat or to the comments of a channel. */
export interface AttachedTo {
  groupId?: Id
  channelId?: Id
}

function contentOf(picked: DocumentForUploadResult): File | Promise<File> {
  const { filename, mimeType: type } = picked.fileInfo
  return picked.file
    ? fileOf(picked)
    : ZvFileSystemService.readFile(picked.uri!).then((content) => new File([content], filename, { type }))
}

/** Gives the record of a picked file. The file is kept from now on: what was written with it can be sent at any moment. */
export function attach(picked: DocumentForUploadResult): DocumentMetadata {
  const { filename, filenameWithoutExtension, category, fileType, isImage } = picked.fileInfo
  const content = contentOf(picked)
  return {
    galleryId: '',
    filename,
    filenameWithoutExtension,
    category,
    fileType,
    isImage,
    contentSize: content instanceof File ? content.size : undefined,
    keptAs: keptFiles.keep(content),
    isUnprepared: isUnprepared(picked) || undefined,
  }
}

/** Those that the user doesn't want any more. */
const withdrawn = new WeakSet<DocumentMetadata>()

const uploads = singleFlight(
  async (isOver, record: DocumentMetadata, { groupId, channelId }: AttachedTo, question?: DetailsQuestion) => {
    const live = reactive(record)
    Object.assign(live, { uploadInProgress: true, uploadProgressInPercent: 0 })
    try {
      const file = await keptFiles.get(record)
      if (isOver()) throw new Error('The user has signed out')
      if (withdrawn.has(record)) return undefined
      const upload = groupId
        ? UploadDocumentService.addGroupMessageDocumentOnBrowser(groupId, file, question, live)
        : UploadDocumentService.addChannelDocumentOnBrowser(channelId!, file, Boolean(question), live)
      return await upload.done
    } finally {
      delete live.uploadInProgress
    }
  },
)

/**
 * Uploads a file while its words are still written. Without a line, or when the session ends, it waits and goes with them. False
 * when nothing comes of it: its user has thought better of it, or has been told.
 */
export async function uploadAhead(record: DocumentMetadata, place: AttachedTo, question?: DetailsQuestion) {
  const isOver = watchSession()
  const waits = await uploads.join(toRaw(record), place, question).then(
    (stored) => !stored && isOver(), // nobody was there to tell the details
    (error) => isOver() || isPassing(error) || ServerErrorService.endsSession(error),
  )
  return Boolean(record.galleryId) || waits
}

/** Stops the upload at any moment, also while the file is being prepared. */
export function cancel(file: DocumentMetadata) {
  withdrawn.add(toRaw(file))
  UploadDocumentService.cancelUpload(file)
}

/** The server needn't keep the file, and some show it in the group since the upload. */
export function withdraw(file: DocumentMetadata, { groupId }: AttachedTo) {
  cancel(file)
  const { galleryId, isImage } = file
  if (!groupId || !galleryId || isImage) return
  DocumentDataService.deleteDocument(groupId, galleryId).then(
    () => ZvDocumentCacheService.removeDocumentFromCache(groupId, galleryId),
    (error) => reportFailure(error, 'UploadDocumentService: Error withdrawing a file'),
  )
}

/** Pictures show themselves while they travel. */
export const previewOf = ({ keptAs, isUnprepared, imageUrl }: Partial<DocumentMetadata>) =>
  isUnprepared ? undefined : ((keptAs && keptFiles.addressOf(keptAs)) ?? imageUrl)

/** A file as it stands with what was written: until the server has it, from what this device has of it. */
export function shown(file: DocumentMetadata): DocumentMetadata {
  const { keptAs, galleryId } = file
  if (!keptAs || galleryId) return file
  const address = previewOf(file)
  return { ...file, galleryId: keptAs, uploadInProgress: false, imageUrl: address, streamingDocumentUrl: address }
}

/**
 * Brings the file to the server; whoever asks while it is on its way waits for the same upload. Resolves with nothing when
 * the user has thought better of it. Of a failure the user has been told, unless there is no line.
 */
export const upload = (file: DocumentMetadata, place: AttachedTo, question?: DetailsQuestion) =>
  uploads.join(toRaw(file), place, question)
