/*
 * Builds the addresses for reading stored files and for uploading new ones. A reading address
 * starts from the type, which selects the group, channel or template path in storedAt;
 * getDocumentUrl then adds the endings for streaming, public access and preview size. Upload
 * addresses share the same encoding of segments but carry the user's id in most cases. Ids that
 * are checked and found empty throw, whereas an unknown type is logged and gives undefined.
 */
import { BaseUrl } from '@/shell/config'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'
import type { Id } from '@/shell/records'
import type { DocumentRefId, FormDocumentRef } from './DocumentMetadata'

/** Ids also come from links into the app: each stays one segment of the path. */
const path = (...segments: (string | undefined)[]) =>
  segments.map((segment) => encodeURIComponent(segment ?? '')).join('/')
/**
 * A slash or question mark inside an id is encoded, so '../user?' becomes '..%2Fuser%3F'. A
 * missing segment isn't dropped but stays empty between its slashes.
 */
export const documentUrl = (...segments: (string | undefined)[]) => BaseUrl.document + path(...segments)

const json = (value: unknown) => JSON.stringify(value, undefined, 2)
const myId = () => UserService.getUserId() ?? 'unknown'

export const getGroupDocumentUrl = (groupId: Id, galleryId: Id) => documentUrl('group', groupId, 'gallery', galleryId)
export const getChannelDocumentUrl = (channelId: Id, galleryId: Id) =>
  documentUrl('channel', channelId, 'article', 'gallery', galleryId)

function formUrl({ templateId, formId, itemId }: FormDocumentRef) {
  const form = formId ? ['form', formId, ...(itemId ? ['item', itemId] : [])] : []
  return documentUrl('template', templateId, ...form)
}

export function getFormDocumentUrl(refId: FormDocumentRef, galleryId: Id) {
  if (!refId.templateId) throw new Error(`DocumentDataService: Template id is not set, refId ${json(refId)}`)
  return `${formUrl(refId)}/${path('gallery', galleryId)}`
}

/** Where the server has a file; the address of its record goes on from there. */
export function storedAt(refId: DocumentRefId, galleryId: Id, type: string) {
  // Only the choice ignores case. The cast of `refId` in each branch relies on the caller to pass
  // the kind of reference that fits the type, as nothing checks it at run time.
  switch (type.toLowerCase()) {
    case 'article':
      return getChannelDocumentUrl(refId as Id, galleryId)
    case 'form':
    case 'campaign':
    case 'survey':
      return getFormDocumentUrl(refId as FormDocumentRef, galleryId)
    case '':
      return getGroupDocumentUrl(refId as Id, galleryId)
    case 'event':
      // The type goes in as it was written, so 'Event' ends the address with /Event and 'event'
      // with /event.
      return `${getGroupDocumentUrl(refId as Id, galleryId)}/${path(type)}`
    default:
      return undefined
  }
}

/** The address of a stored file. Unless `isImageLarge`, pictures come as a preview. */
export function getDocumentUrl(
  refId: DocumentRefId,
  galleryId: Id,
  type: string,
  isStreaming = false,
  isImageLarge = false,
  isForPublicArea = false,
): string | undefined {
  if (!galleryId) {
    const flags = `isStreaming ${isStreaming}, isImageLarge ${isImageLarge}, isForPublicArea ${isForPublicArea}`
    throw new Error(`DocumentDataService: Gallery id is null, refId ${json(refId)}, type ${type}, ${flags}`)
  }
  // The size is a query, so it has to come last, behind /stream and /public:
  // group/G/gallery/D/event/stream?size=410.
  const size = isImageLarge ? '' : '?size=410'
  // This type has to be caught before storedAt, which doesn't know it and would return undefined.
  // Its address uses the gallery id alone: the reference and the flags for streaming and public
  // access have no effect.
  if (type.toLowerCase() === 'dispatch_mapping') return documentUrl('dispatch', 'document', galleryId) + size
  const address = storedAt(refId, galleryId, type)
  if (address) return `${address}${isStreaming ? '/stream' : ''}${isForPublicArea ? '/public' : ''}${size}`
  zvRemoteLogger.error(`DocumentDataService: Unsupported document type ${type}`)
  return undefined
}

/** The address at which a user adds files to something. */
function uploadUrl(service: string, ...place: (Id | undefined)[]) {
  // The fixed words always pass, so it is an empty or missing id that throws here, before an
  // address with a gap can be used.
  if (!place.every(Boolean)) throw new Error(`DocumentDataService: Nothing to upload to, ${place.join('/')}`)
  return service + path(...place, 'user', myId(), 'multipart')
}

/** Where new files go. */
export const uploadUrls = {
  getGroupMessageImageUploadUrl: (groupId: Id) => uploadUrl(BaseUrl.image, 'group', groupId, 'gallery'),
  getGroupMessageDocumentUploadUrl: (groupId: Id) =>
    uploadUrl(BaseUrl.document, 'group', groupId, 'message', 'gallery'),
  getGroupEventDocumentUploadUrl: (groupId: Id) => uploadUrl(BaseUrl.document, 'group', groupId, 'event'),
  getChannelDocumentUploadUrl: (channelId: Id) => uploadUrl(BaseUrl.document, 'channel', channelId, 'article'),
  getDispatchMappingDocumentUploadUrl: (mappingId: Id) =>
    BaseUrl.flow + path('dispatch', 'mapping', mappingId, 'document'),
  getFormDocumentUploadUrl(refId: FormDocumentRef) {
    if (!refId.templateId) throw new Error('UploadDocumentService: Form documents without any id not possible')
    // Without a form id the user's own id marks the place: template/T/user/u1/multipart. With one,
    // the form's path is enough and no user is named.
    const address = refId.formId ? formUrl(refId) : `${formUrl(refId)}/${path('user', myId())}`
    return `${address}/multipart${UserService.signedIn() ? '' : '/public'}`
  },
}
