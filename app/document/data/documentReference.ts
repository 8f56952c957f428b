/*
 * Finds out where a record belongs, as either one id or an object of template, form and item ids.
 * The general keys come before the named ids, and a record with none of them throws.
 */
import type { DocumentMetadata, DocumentRefId } from './DocumentMetadata'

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
