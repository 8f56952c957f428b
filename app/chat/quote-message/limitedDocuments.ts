import type { DocumentMetadata } from '@/document/data/DocumentMetadata'

const MOST = 50

/** The files that a quote shows: up to 50 pictures and as many others, of which a short quote shows only one. */
export function limitedDocuments(documents: DocumentMetadata[] = [], isShort = false) {
  const others = documents.filter(({ isImage }) => !isImage)
  const shown = new Set([
    ...documents.filter(({ isImage }) => isImage).slice(0, MOST),
    ...others.slice(0, isShort ? 1 : MOST),
  ])
  return { shown: documents.filter((document) => shown.has(document)), hasMore: others.length > (isShort ? 1 : MOST) }
}
