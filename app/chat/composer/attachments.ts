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
import { unfinishedUploads } from '@/document/upload/unfinishedUploads'
import { UploadDocumentService } from '@/document/upload/UploadDocumentService'
import { Config } from '@/shell/config'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { watchSession } from '@/shell/session/sameSession'
import { writtenWords } from '@/shell/session/writtenWords'
import type { GroupWrapper } from '@/group/GroupWrapper'
import { detailsOf, interruptedUploads } from './interruptedUploads'
import { messageDrafts, type MessageDraft } from './messageDrafts'
import { reportFailure } from '@/ui/modal/reportFailure'

/** Where the files go: to a group's chat or to the comments of a channel. */
interface Place {
  groupWrapper?: GroupWrapper
  channelId?: Id
}

/** Pictures show themselves while they travel. */
const previews = new WeakMap<DocumentMetadata, string>()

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

function startUpload(file: File, { groupWrapper, channelId }: Place, askDetails: boolean) {
  if (groupWrapper) {
    const { group, isCurrentUserGroupOwner, displayName } = groupWrapper
    const question = { showImportantFlag: isCurrentUserGroupOwner, optionalGroupName: displayName }
    return UploadDocumentService.addGroupMessageDocumentOnBrowser(group.id, file, askDetails ? question : undefined)
  }
  if (channelId) return UploadDocumentService.addChannelDocumentOnBrowser(channelId, file, askDetails)
  throw new Error('MessageFooterController: No groupId or channelId set.')
}

interface Earlier {
  /** The record of the first attempt, when the session has ended meanwhile. */
  interrupted?: DocumentMetadata
  /** What stands in the draft for the file so far. */
  waiting?: DocumentMetadata
}

/** Uploads a file and shows it in the draft at once. The draft is its own, whichever is on screen when it is done. */
async function upload(
  draft: MessageDraft,
  place: Place,
  picked: DocumentForUploadResult,
  askDetails: boolean,
  { interrupted, waiting }: Earlier = {},
) {
  const owner = writtenWords.owner() // the session can have ended a moment ago
  const file = await toFile(picked)
  const details = interrupted && detailsOf(interrupted)
  const { record, done } = startUpload(file, place, askDetails && !details)
  Object.assign(record, details) // the file leaves a moment later
  if (record.isImage) previews.set(toRaw(record), URL.createObjectURL(file))
  const index = waiting ? indexIn(draft, waiting) : -1
  if (index < 0) draft.addedDocuments.push(record)
  else draft.addedDocuments[index] = record
  const isOver = watchSession()
  let isRefused = false // the session ends a moment after such an answer
  const isStored = await done.catch((error) => {
    isRefused = ServerErrorService.endsSession(error)
    return undefined // the user has been told
  })
  // A file that is refused a second time has itself ended the session, and isn't sent again.
  const isInterrupted = isRefused ? !interrupted : isOver()
  if (!isStored || isInterrupted) remove(draft, record)
  messageDrafts.save()
  if (!isInterrupted || !owner) return
  const goOn = () => (isStored ? addStored(draft, record) : add(draft, place, [picked], askDetails, record))
  interruptedUploads.add(owner, goOn, isOver())
}

function addStored(draft: MessageDraft, record: DocumentMetadata) {
  draft.addedDocuments.push(record)
  messageDrafts.save()
}

function add(
  draft: MessageDraft,
  place: Place,
  picked: DocumentForUploadResult[],
  askDetails = picked.length === 1,
  interrupted?: DocumentMetadata,
) {
  for (const file of picked) upload(draft, place, file, askDetails, { interrupted }).catch(tellFailure)
}

const tellFailure = (error: unknown) =>
  reportFailure(error, 'MessageFooterController: Error adding a file', { tell: true })

/** Large photos take seconds until they can leave: they stand in the draft already, and nobody sends it without them. */
async function addFiles(draft: MessageDraft, place: Place, files: File[]) {
  const isOver = watchSession()
  const announced = files.map((file) => {
    return { file, waiting: announce(draft, file), forgetNote: unfinishedUploads.note(file.name) }
  })
  for (const { file, waiting, forgetNote } of announced) {
    const [picked] = await BrowserUploadService.browserUpload([file])
    forgetNote() // the upload has its own
    if (indexIn(draft, waiting) < 0 && !isOver()) continue // removed meanwhile
    if (picked) upload(draft, place, picked, files.length === 1, { waiting }).catch(tellFailure)
    else remove(draft, waiting)
  }
}

function announce(draft: MessageDraft, { name }: File): DocumentMetadata {
  const { filename, filenameWithoutExtension, category, fileType, isImage } = MimeTypeService.lookupFileInfo(name)
  const facts = { filename, filenameWithoutExtension, category, fileType, isImage }
  const record = { galleryId: '', ...facts, uploadInProgress: true, uploadProgressInPercent: 0 }
  draft.addedDocuments.push(record)
  return record
}

const indexIn = ({ addedDocuments }: MessageDraft, record: DocumentMetadata) =>
  addedDocuments.findIndex((other) => toRaw(other) === toRaw(record))

function remove(draft: MessageDraft, record: DocumentMetadata) {
  const isOther = (other: DocumentMetadata) => toRaw(other) !== toRaw(record)
  if (draft.addedDocuments.every(isOther)) return
  draft.addedDocuments = draft.addedDocuments.filter(isOther)
  UploadDocumentService.cancelUpload(record)
  forgetPreview(record)
  messageDrafts.save()
}

/** The user has thought better of a file. The group, which has it since the upload, isn't to find it among its documents. */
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

function forgetPreview(record: DocumentMetadata) {
  URL.revokeObjectURL(previews.get(toRaw(record)) ?? '')
  previews.delete(toRaw(record))
}

/** The files of a draft. */
export const attachments = {
  choose,
  add,
  addFiles,
  withdraw,
  forgetPreview,
  keyOf,
  previewOf: (record: DocumentMetadata) => previews.get(toRaw(record)) ?? record.imageUrl,
}
