import type { ConfigType } from 'dayjs'
import type { Id } from '@/shell/records'
import { versionOf } from '@/tenant/ImageUrlService'
import type { DocumentRefId, FormDocumentRef } from './DocumentMetadata'
import { ZvFileSystemService } from './ZvFileSystemService'

const IMAGES = 'zamvel/img'
const DOCUMENTS = 'zamvel/doc'

/** Ids come from outside, too: none may lead out of its folder. */
const safe = (name = '') => ZvFileSystemService.makeFilenameSafe(name).replace(/^\.+$/, '_')

/** A part of the file's name by which a changed picture lies under another one. */
const version = (lastModified: ConfigType) =>
  lastModified === undefined || lastModified === null ? '' : `_${versionOf(lastModified)}`

const group = (groupId: Id) => `${IMAGES}/group/${safe(groupId)}`
const event = (groupId: Id, eventId: Id) => `${group(groupId)}/event/${safe(eventId)}`
const profile = (userId: Id) => `${IMAGES}/profile/${safe(userId)}`
const article = (channelId: Id, articleId: Id) => `${IMAGES}/channel/${safe(channelId)}/article/${safe(articleId)}`

export const imageFolders = { group, event, profile, article }
export const groupDocuments = (groupId: Id) => `${DOCUMENTS}/group/${safe(groupId)}`

export const imagePaths = {
  groupAvatar: (id: Id, lastModified?: ConfigType) => `${group(id)}/avatar${version(lastModified)}`,
  groupPreview: (id: Id, lastModified?: ConfigType) => `${group(id)}/preview${version(lastModified)}`,
  event: (groupId: Id, id: Id, lastModified?: ConfigType) => `${event(groupId, id)}/preview${version(lastModified)}`,
  gallery: (groupId: Id, id: Id, size: 'small' | 'medium' | 'preview') =>
    `${group(groupId)}/gallery/${safe(id)}/${size}`,
  profileAvatar: (id: Id, lastModified?: ConfigType) => `${profile(id)}/avatar${version(lastModified)}`,
  profilePreview: (id: Id, lastModified?: ConfigType) => `${profile(id)}/preview${version(lastModified)}`,
  article: (channelId: Id, id: Id, lastModified?: ConfigType) =>
    `${article(channelId, id)}/preview${version(lastModified)}`,
  publicArticle: (channelId: Id, id: Id, lastModified?: ConfigType) =>
    `${article(channelId, id)}/public${version(lastModified)}`,
  attribute: (id: Id, language: string) => `${IMAGES}/multiattributeimage/${safe(id)}/${safe(language)}`,
}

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
