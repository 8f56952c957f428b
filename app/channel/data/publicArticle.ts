import { reactive, toRaw } from 'vue'
import { Config } from '@/shell/config'
import { ImageUrlService } from '@/tenant/ImageUrlService'
import type { ArticleWrapper } from '../ChannelWrapper'
import { loadDocuments } from './articleDocuments'
import type { Article } from './Channel'

/** The address of the picture. Devices keep the file, so that it is downloaded once. */
async function pictureOf({ channelId, id, lastModifiedImage }: Article) {
  const url = ImageUrlService.channelArticlePreviewForPublicArea(channelId, id, lastModifiedImage)
  if (Config.IsBuildTargetBrowser) return url
  const { ZvFileCacheService } = await import('@/document/data/ZvFileCacheService')
  return ZvFileCacheService.getPicture(url, { forPublicArea: true })
}

/** A post as visitors see it: without its author. Its picture follows. */
export function initPublicArticle(article: Article): ArticleWrapper {
  const wrapper = reactive<ArticleWrapper>({ article, languagesArticleDocuments: {} })
  if (article.lastModifiedImage)
    pictureOf(article).then(
      (url) => (wrapper.imageUrl = url),
      () => undefined, // then there is no picture
    )
  else loadPublicDocuments(wrapper) // the first picture among them stands for it
  return wrapper
}

const withDocuments = new WeakSet<Article>()

/** Brings the attached documents of a public post, once: lists of posts mostly need none. */
export function loadPublicDocuments(wrapper: ArticleWrapper) {
  const article = toRaw(wrapper.article)
  const hasDocuments = Object.values(article.languagesDocumentGalleryIds ?? {}).some((ids) => ids.length)
  if (!hasDocuments || withDocuments.has(article)) return
  withDocuments.add(article)
  void loadDocuments(wrapper, { forPublicArea: true })
}
