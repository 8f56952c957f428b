import { keptFiles } from '@/document/upload/keptFiles'
import type { ArticleWrapper } from '../ChannelWrapper'
import { contentOf } from '../edit/postForm'
import type { UnsentPost } from './unsentPosts'

/** The post as its writer has left it, also before the server has that. */
export function asWritten(wrapper: ArticleWrapper, unsent?: UnsentPost): ArticleWrapper {
  if (!unsent) return wrapper
  const { article, isSaved, image, documents = wrapper.languagesArticleDocuments } = unsent
  const shown = { ...wrapper.article, ...(isSaved ? undefined : contentOf(article)) }
  if (image) shown.lastModifiedImage = unsent.createdAt
  else if (article.imageDeleted) delete shown.lastModifiedImage
  const imageUrl = image ? keptFiles.addressOf(image.keptAs!) : shown.lastModifiedImage && wrapper.imageUrl
  return { ...wrapper, article: shown, imageUrl, languagesArticleDocuments: documents }
}
