import type { Id } from '@/shell/records'
import type { DocumentRefId, FormDocumentRef } from './DocumentMetadata'
import { ZvFileSystemService } from './ZvFileSystemService'

const IMAGES = 'zamvel/img'
const DOCUMENTS = 'zamvel/doc'

/** Ids come from outside, too: none may lead out of its folder. */
const safe = (name = '') => ZvFileSystemService.makeFilenameSafe(name).replace(/^\.+$/, '_')

/**
 * Pictures lie as their addresses say, which go on behind that of the image service. By its version in the file's name a
 * changed one lies under another.
 */
export function imagePath(place: string) {
  const [address = '', version = 'unknown'] = place.split('?last_modified=')
  const names = address.replace(/^user\//, 'profile/').split('/')
  return `${IMAGES}/${names.map((name) => safe(name)).join('/')}${version === 'unknown' ? '' : `_${version}`}`
}
export const attributePath = (id: Id, language: string) => `${IMAGES}/multiattributeimage/${safe(id)}/${safe(language)}`

export const groupDocuments = (groupId: Id) => `${DOCUMENTS}/group/${safe(groupId)}`

function documentFolder(refId: DocumentRefId, type: string) {
  switch (type) {
    case '':
    case 'event':
      return groupDocuments(refId as Id)
    case 'article':
      return `${DOCUMENTS}/channel/${safe(refId as Id)}`
    case 'form':
    case 'campaign':
    case 'survey': {
      const { templateId, formId, itemId } = refId as FormDocumentRef
      return `${DOCUMENTS}/form/${[templateId, formId, itemId].map((id) => safe(id)).join('_')}`
    }
    case 'dispatch_mapping':
      return `${DOCUMENTS}/dispatch/${safe(refId as Id)}`
    default:
      throw new Error(`ZvFileCacheService: Unknown document type ${type}`)
  }
}

export function documentPath(refId: DocumentRefId, galleryId: Id, filename: string, type: string) {
  const name = galleryId && filename ? `${safe(galleryId)}_${safe(filename)}` : ''
  return `${documentFolder(refId, type)}/${name}`
}
