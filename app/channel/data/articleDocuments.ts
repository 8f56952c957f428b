import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { ZvDocumentCacheService } from '@/document/data/ZvDocumentCacheService'
import type { Id } from '@/shell/records'
import type { ArticleWrapper } from '../ChannelWrapper'
import type { Article } from './Channel'

/** By this a file stands in its post: until the server has it, by the name under which it is kept here. */
export const idInPost = ({ galleryId, keptAs = '' }: DocumentMetadata) => galleryId || keptAs

/** Whether all documents are there: a placeholder has no id. */
const isComplete = (documents: DocumentMetadata[] | undefined, ids: Id[]) =>
  documents?.length === ids.length && documents.every((document) => ids.includes(idInPost(document)))

export const isWaiting = ({ galleryId, keptAs }: DocumentMetadata) => Boolean(keptAs && !galleryId)

interface Lookup {
  /** The documents of unchanged languages stay as they are. */
  before?: Article
  forPublicArea?: boolean
  changed?(): void
}

/** Brings the attached documents of all languages. Never fails: what can't be loaded gets a placeholder. */
export function loadDocuments(wrapper: ArticleWrapper, { before, forPublicArea, changed }: Lookup = {}) {
  const { article, languagesArticleDocuments: lists } = wrapper
  const idsOf = (record: Article | undefined, language: string) =>
    record?.languagesDocumentGalleryIds?.[language]?.join('/')
  const languages = Object.keys(article.languagesDocumentGalleryIds ?? {})
  for (const language of Object.keys(lists)) if (!languages.includes(language)) delete lists[language]

  const lookups = languages.map(async (language) => {
    const ids = article.languagesDocumentGalleryIds[language]!
    const wanted = idsOf(article, language)
    if (isComplete(lists[language], ids) && idsOf(before, language) === wanted) return
    const waiting = lists[language]?.filter(isWaiting) ?? []
    const stored = ids.filter((id) => !waiting.some(({ keptAs }) => keptAs === id))
    const documents = await ZvDocumentCacheService.findDocumentsOfPost(article.channelId, stored, forPublicArea)
    if (!documents || idsOf(wrapper.article, language) !== wanted) return // the post has others now
    const hasFailed = documents.some(({ loadingDocumentError }) => loadingDocumentError)
    if (hasFailed && isComplete(lists[language], ids)) return // what is shown still holds
    const placeOf = (document: DocumentMetadata) => ids.indexOf(idInPost(document))
    lists[language] = waiting.length ? [...documents, ...waiting].sort((a, b) => placeOf(a) - placeOf(b)) : documents
    changed?.()
  })
  return Promise.all(lookups).then(() => undefined)
}
