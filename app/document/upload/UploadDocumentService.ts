import { UserService } from '@/shell/session/UserService'
import type { DocumentMetadata, FormDocumentRef } from '../data/DocumentMetadata'
import { DocumentDataService } from '../data/DocumentDataService'
import { MimeTypeService, type FileInfo } from '../data/MimeTypeService'
import { ZvDocumentCacheService } from '../data/ZvDocumentCacheService'
import { ZvFileCacheService } from '../data/ZvFileCacheService'
import type { Id } from '@/shell/records'
import type { DetailsQuestion } from './askDetails'
import { chooseFiles } from './chooseFiles'
import { DocumentActionSheetUploadService } from './DocumentActionSheetUploadService'
import { fileOf, isUnprepared, type DocumentForUploadResult } from './DocumentForUploadResult'
import type { PhotoPlace } from './latePhoto'
import {
  cancelUpload,
  MAX_MB_IN_CHATS,
  startUpload,
  type DocumentUpload,
  type UploadAnswer,
  type UploadPlan,
} from './documentUpload'

/** Where a document goes, and how its details are asked for. */
interface Place extends Pick<UploadPlan, 'hideError' | 'maxMb' | 'withdraw' | 'record' | 'form'> {
  url(isImage: boolean): string
  question?: DetailsQuestion
  finishImage?: UploadPlan['finish']
}

function takeDocument(record: DocumentMetadata, { documentMetadata }: UploadAnswer) {
  if (!documentMetadata) throw new Error('UploadDocumentService: The answer names no document')
  Object.assign(record, documentMetadata)
  ZvDocumentCacheService.enrichDocumentData(record, true, !UserService.signedIn())
}

/** Finishes the upload of a chat's picture, which belongs to the group's gallery. */
const takeChatPicture = (groupId: Id) => async (record: DocumentMetadata, answer: UploadAnswer) => {
  const picture = answer.imageMetadata?.[0]
  if (!picture) throw new Error('UploadDocumentService: The answer names no picture')
  const { galleryId, width, height } = picture
  Object.assign(record, { galleryId, width, height, groupId, type: '' })
  // The picture is stored, whether this device can fetch it back or not.
  record.imageUrl = await ZvFileCacheService.getGalleryPreviewUrl(groupId, galleryId).catch(() => undefined)
}

const chat = (groupId: Id, question?: DetailsQuestion): Place => ({
  url: (isImage) =>
    isImage
      ? DocumentDataService.getGroupMessageImageUploadUrl(groupId)
      : DocumentDataService.getGroupMessageDocumentUploadUrl(groupId),
  question,
  maxMb: MAX_MB_IN_CHATS,
  finishImage: takeChatPicture(groupId),
  withdraw: ({ documentMetadata }) =>
    documentMetadata && DocumentDataService.deleteDocument(groupId, documentMetadata.galleryId),
})
const groupEvent = (groupId: Id): Place => ({
  url: () => DocumentDataService.getGroupEventDocumentUploadUrl(groupId),
  question: {},
})
const channel = (channelId: Id, askDetails?: boolean): Place => ({
  url: () => DocumentDataService.getChannelDocumentUploadUrl(channelId),
  question: askDetails ? {} : undefined,
})
const delivery = (mappingId: Id): Place => ({
  url: () => DocumentDataService.getDispatchMappingDocumentUploadUrl(mappingId),
  hideError: true,
})
const form = (reference: FormDocumentRef): Place => ({
  url: () => DocumentDataService.getFormDocumentUploadUrl(reference),
  form: reference.itemId ? reference : undefined, // a picture of a text would find no way back
  question: { hideCommentInputField: true },
})

/** What a visitor has sent is for its recipients alone: the picture itself stands there, and not the server's copy. */
const takeVisitorsPicture: UploadPlan['finish'] = (record, answer, file) => {
  takeDocument(record, answer)
  record.imageUrl = record.imageUrlLarge = typeof file === 'string' ? file : URL.createObjectURL(file)
}

function start(
  { url, question, finishImage, ...place }: Place,
  fileInfo: FileInfo,
  file: Blob | string,
  isAsChosen?: boolean,
) {
  const { isImage } = fileInfo
  return startUpload({
    ...place,
    fileInfo,
    file,
    isAsChosen,
    url: () => url(isImage),
    question: isImage ? undefined : question,
    finish: (isImage && (UserService.signedIn() ? finishImage : takeVisitorsPicture)) || takeDocument,
  })
}

function uploadFile(place: Place, file: File, isAsChosen = place.record?.isUnprepared): DocumentUpload {
  const fileInfo = MimeTypeService.lookupFileInfo(file.name)
  const isVideo = fileInfo.category === 'video' // speaks for itself, as pictures do
  return start(isVideo ? { ...place, question: undefined } : place, fileInfo, file, isAsChosen)
}

const uploadPicked = (place: Place, picked: DocumentForUploadResult): DocumentUpload =>
  start(place, picked.fileInfo, picked.file ? fileOf(picked) : picked.uri!, isUnprepared(picked))

async function pickAndUpload(place: Place, imagesOnly: boolean, clickEvent?: Event, photoPlace?: PhotoPlace) {
  const { showDocumentActionSheetWithCameraDirectionBack: pick } = DocumentActionSheetUploadService
  return (await pick(imagesOnly, clickEvent, photoPlace))?.map((picked) => uploadPicked(place, picked))
}

/**
 * Uploads documents to what they belong to, one at a time for the whole app. People are asked for the details of all
 * that isn't a picture.
 */
export const UploadDocumentService = {
  addGroupMessageDocumentOnBrowser: (
    groupId: Id,
    file: File,
    details?: DetailsQuestion,
    record?: UploadPlan['record'],
  ) => uploadFile({ ...chat(groupId, details), record }, file),
  /** Lets the user of a device choose the file; gives nothing when they don't. */
  async addGroupEventDocument(groupId: Id) {
    const picked = (await chooseFiles('document'))?.[0]
    return picked && uploadPicked(groupEvent(groupId), picked)
  },
  addGroupEventDocumentOnBrowser: (groupId: Id, file: File, isAsChosen?: boolean) =>
    uploadFile(groupEvent(groupId), file, isAsChosen),
  addChannelDocumentOnBrowser: (channelId: Id, file: File, askDetails?: boolean, record?: UploadPlan['record']) =>
    uploadFile({ ...channel(channelId, askDetails), record }, file),
  /** Uploads what people have picked in the browser's upload dialog. */
  addPickedDispatchMappingDocument: (mappingId: Id, picked: DocumentForUploadResult) =>
    uploadPicked(delivery(mappingId), picked),
  addFormDocumentOnBrowser: (reference: FormDocumentRef, file: File, isAsChosen?: boolean) =>
    uploadFile(form(reference), file, isAsChosen),
  /** Lets people on phones and tablets choose; gives one upload for each file, or nothing when they cancel. */
  showFormActionSheet: (reference: FormDocumentRef, imagesOnly: boolean, clickEvent?: Event) =>
    pickAndUpload(form(reference), imagesOnly, clickEvent, { form: reference }),
  /** For a photo, or what the last run has left: its details have been told. */
  addPickedFormDocument: (reference: FormDocumentRef, picked: DocumentForUploadResult) =>
    uploadPicked({ ...form(reference), question: undefined }, picked),
  /** Works at any moment until the document is stored, and does nothing afterwards. */
  cancelUpload,
}
