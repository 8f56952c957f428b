import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import * as attachedFiles from '@/document/upload/attachedFiles'
import * as keptFiles from '@/document/upload/keptFiles'
import type { ArticleWrapper } from '../ChannelWrapper'
import { contentOf } from '../edit/postForm'
import type { UnsentPost } from './unsentPosts'

/** Files show from what this device has of them until the server has them. */
export const shownLists = (lists: Record<string, DocumentMetadata[]>) =>
  Object.fromEntries(Object.entries(lists).map(([language, files]) => [language, files.map(attachedFiles.shown)]))

/** The post as its writer has left it, also before the server has that. */
export function asWritten(wrapper: ArticleWrapper, unsent?: UnsentPost): ArticleWrapper {
  if (!unsent) return wrapper
  const { article, isSaved, image, documents = wrapper.languagesArticleDocuments } = unsent
  const shown = { ...wrapper.article, ...(isSaved ? undefined : contentOf(article)) }
  if (image) shown.lastModifiedImage = unsent.createdAt
  else if (article.imageDeleted) delete shown.lastModifiedImage
  const imageUrl = image ? keptFiles.addressOf(image.keptAs!) : shown.lastModifiedImage && wrapper.imageUrl
  return { ...wrapper, article: shown, imageUrl, languagesArticleDocuments: shownLists(documents) }
}
