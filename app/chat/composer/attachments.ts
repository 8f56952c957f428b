import { toRaw } from 'vue'
import { DocumentDataService } from '@/document/data/DocumentDataService'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { MimeTypeService } from '@/document/data/MimeTypeService'
import { ZvDocumentCacheService } from '@/document/data/ZvDocumentCacheService'
import { ZvFileSystemService } from '@/document/data/ZvFileSystemService'
import { openDialog } from '@/ui/modal/openDialog'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import type { Id } from '@/shell/records'
import { BrowserUploadService } from '@/document/upload/BrowserUploadService'
import { DocumentActionSheetUploadService } from '@/document/upload/DocumentActionSheetUploadService'
import type { DocumentForUploadResult } from '@/document/upload/DocumentForUploadResult'
import { keptFiles } from '@/document/upload/keptFiles'
import { unfinishedUploads } from '@/document/upload/unfinishedUploads'
import { UploadDocumentService } from '@/document/upload/UploadDocumentService'
import { isPassing } from '@/document/upload/uploadFailures'
import { Config } from '@/shell/config'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { watchSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { writtenWords } from '@/shell/session/writtenWords'
import type { GroupWrapper } from '@/group/GroupWrapper'
import { messageDrafts, type MessageDraft } from './messageDrafts'
import { reportFailure } from '@/ui/modal/reportFailure'

/** Where the files go: to a group's chat or to the comments of a channel. */
interface Place {
  groupWrapper?: GroupWrapper
  channelId?: Id
}

/** Keys for the list on screen: a record's id changes when it is stored. */
const keys = new WeakMap<DocumentMetadata, number>()
let lastKey = 0
function keyOf(record: DocumentMetadata) {
  const raw = toRaw(record)
  if (!keys.has(raw)) keys.set(raw, ++lastKey)
  return keys.get(raw)
}

/** Gives nothing when the user doesn't choose. */
async function choose(clickEvent: Event) {
  if (Config.isMobileOrTablet)
    return DocumentActionSheetUploadService.showDocumentActionSheetWithCameraDirectionBack(false, clickEvent)
  const dialog = ZvModalService.showBrowserUploadDialog({ multipleUpload: true, onlyImages: false, cropImages: true })
  return openDialog(dialog, 'MessageFooterController: Error opening the upload dialog')
}

async function toFile({ fileInfo, file, uri }: DocumentForUploadResult) {
  if (file instanceof File) return file
  const { filename, mimeType } = fileInfo
  const dataUrl = file ?? (await ZvFileSystemService.fileToBase64(uri!))
  if (!dataUrl) throw new Error(`There is no file ${filename}`)
  const content = dataUrl.replace(/^data:[^,]*,/, '')
  return new File([ZvFileSystemService.convertBase64ToBlob(content, mimeType)], filename, { type: mimeType })
}

function startUpload(record: DocumentMetadata, file: File, { groupWrapper, channelId }: Place, askDetails = false) {
  if (groupWrapper) {
    const { group, isCurrentUserGroupOwner, displayName } = groupWrapper
    const question = { showImportantFlag: isCurrentUserGroupOwner, optionalGroupName: displayName }
    const details = askDetails ? question : undefined
    return UploadDocumentService.addGroupMessageDocumentOnBrowser(group.id, file, details, record).done
  }
  if (channelId) return UploadDocumentService.addChannelDocumentOnBrowser(channelId, file, askDetails, record).done
  throw new Error('MessageFooterController: No groupId or channelId set.')
}

/**
 * Uploads a file of the draft, whichever is on screen when it is done. Without a line, or when the session ends, it waits
 * in the draft and goes with the message.
 */
async function upload(draft: MessageDraft, place: Place, file: File, askDetails: boolean, record: DocumentMetadata) {
  record.keptAs = keptFiles.keep(file)
  if (!UserService.signedIn()) delete record.uploadInProgress // the session has ended by itself: it goes with the message
  messageDrafts.save()
  if (!UserService.signedIn()) return
  const isOver = watchSession()
  const waits = await startUpload(record, file, place, askDetails).then(
    (stored) => !stored && isOver(), // nobody was there to tell the details
    (error) => isOver() || isPassing(error) || ServerErrorService.endsSession(error),
  )
  if (record.galleryId || waits) messageDrafts.save()
  else remove(draft, record) // the user has been told
}

function add(draft: MessageDraft, place: Place, picked: DocumentForUploadResult[]) {
  for (const file of picked)
    toFile(file)
      .then((content) => upload(draft, place, content, picked.length === 1, announce(draft, content)))
      .catch(tellFailure)
}

const tellFailure = (error: unknown) =>
  reportFailure(error, 'MessageFooterController: Error adding a file', { tell: true })

/** Large photos take seconds until they can leave: they stand in the draft already, and nobody sends it without them. */
async function addFiles(draft: MessageDraft, place: Place, files: File[]) {
  const [owner, isOver] = [writtenWords.owner(), watchSession()]
  const announced = files.map((file) => {
    return { file, record: announce(draft, file), forgetNote: unfinishedUploads.note(file.name) }
  })
  for (const { file, record, forgetNote } of announced) {
    const [picked] = await BrowserUploadService.browserUpload([file])
    forgetNote() // from now on the file itself is kept
    if (!has(draft, record)) {
      if (!isOver() || !owner || owner !== writtenWords.owner()) continue // removed meanwhile
      draft.addedDocuments.push(record)
    }
    if (picked) upload(draft, place, await toFile(picked), files.length === 1, record).catch(tellFailure)
    else remove(draft, record)
  }
}

function announce(draft: MessageDraft, { name }: File): DocumentMetadata {
  const { filename, filenameWithoutExtension, category, fileType, isImage } = MimeTypeService.lookupFileInfo(name)
  const facts = { filename, filenameWithoutExtension, category, fileType, isImage }
  draft.addedDocuments.push({ galleryId: '', ...facts, uploadInProgress: true, uploadProgressInPercent: 0 })
  return draft.addedDocuments.at(-1)!
}

/** For comments, which are sent at once or not at all: uploads what has waited. False when it still waits. */
async function uploadWaiting({ addedDocuments }: MessageDraft, place: Place): Promise<boolean> {
  try {
    for (const record of addedDocuments.filter(({ galleryId }) => !galleryId))
      await startUpload(record, await keptFiles.read(record), place)
    return true
  } catch (error) {
    if (isPassing(error)) tellFailure(error) // of all others the user knows
    return false
  } finally {
    messageDrafts.save()
  }
}

const has = ({ addedDocuments }: MessageDraft, record: DocumentMetadata) =>
  addedDocuments.some((other) => toRaw(other) === toRaw(record))

function remove(draft: MessageDraft, record: DocumentMetadata) {
  if (!has(draft, record)) return
  draft.addedDocuments = draft.addedDocuments.filter((other) => toRaw(other) !== toRaw(record))
  UploadDocumentService.cancelUpload(record)
  messageDrafts.save()
  void keptFiles.dropForgotten()
}

/** The user has thought better of a file: the server needn't keep it, and some show it in the group since the upload. */
function withdraw(draft: MessageDraft, { groupWrapper }: Place, record: DocumentMetadata) {
  remove(draft, record)
  const { galleryId, isImage } = record
  if (!groupWrapper || !galleryId || isImage) return
  const groupId = groupWrapper.group.id
  DocumentDataService.deleteDocument(groupId, galleryId).then(
    () => ZvDocumentCacheService.removeDocumentFromCache(groupId, galleryId),
    (error) => reportFailure(error, 'MessageFooterController: Error withdrawing a file'),
  )
}

/** The files of a draft. */
export const attachments = {
  choose,
  add,
  addFiles,
  withdraw,
  uploadWaiting,
  keyOf,
  /** Pictures show themselves while they travel. */
  previewOf: ({ keptAs, imageUrl }: DocumentMetadata) => (keptAs && keptFiles.addressOf(keptAs)) ?? imageUrl,
}
