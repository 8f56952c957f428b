import type { DocumentMetadata, DocumentRefId, DocumentType } from './DocumentMetadata'

export type DocumentRefType =
  | 'refTypeGroupMessage'
  | 'refTypeGroupEvent'
  | 'refTypeChannel'
  | 'refTypeChannelArticleComment'
  | 'refTypeForm'
  | 'refTypeDispatchMapping'

const refTypes: Record<DocumentType, DocumentRefType> = {
  '': 'refTypeGroupMessage',
  event: 'refTypeGroupEvent',
  article: 'refTypeChannel',
  form: 'refTypeForm',
  campaign: 'refTypeForm',
  survey: 'refTypeForm',
  dispatch_mapping: 'refTypeDispatchMapping',
}

const isFormType = (type: string | undefined) => ['form', 'campaign', 'survey'].includes(type ?? '')

/** What a document belongs to. Answers name it in one of two ways. */
export function getRefId(document: DocumentMetadata): DocumentRefId {
  const { type, firstLevelKey, secondLevelKey, thirdLevelKey, groupId, channelId, templateId, formId, itemId } =
    document
  if (firstLevelKey && isFormType(type))
    return { templateId: firstLevelKey, formId: secondLevelKey, itemId: thirdLevelKey }
  const id = firstLevelKey || groupId || channelId
  if (id) return id
  if (templateId) return { templateId, formId, itemId }
  throw new Error(`DocumentCacheService: Unknown document, documentMetaData: ${JSON.stringify(document, undefined, 2)}`)
}

export function getRefType({ type }: DocumentMetadata): DocumentRefType {
  const refType = type === undefined ? undefined : refTypes[type]
  if (refType) return refType
  throw new Error(`DocumentCacheService: Unknown document type ${type}`)
}
