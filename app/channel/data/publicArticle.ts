import { reactive } from 'vue'
import { Config } from '@/shell/config'
import { ImageUrlService } from '@/tenant/ImageUrlService'
import type { ArticleWrapper } from '../ChannelWrapper'
import type { Article } from './Channel'

/** Devices keep the picture, so that it is downloaded once. */
async function pictureOf({ channelId, id, lastModifiedImage }: Article) {
  if (Config.IsBuildTargetBrowser)
    return ImageUrlService.channelArticlePreviewForPublicArea(channelId, id, lastModifiedImage)
  const { ZvFileCacheService } = await import('@/document/data/ZvFileCacheService')
  return ZvFileCacheService.getChannelArticlePreviewUrlForPublicArea(channelId, id, lastModifiedImage)
}

/** A post as visitors see it: without its author. Picture and documents follow. */
export function initPublicArticle(article: Article): ArticleWrapper {
  const wrapper = reactive<ArticleWrapper>({ article, languagesArticleDocuments: {} })
  const hasDocuments = Object.values(article.languagesDocumentGalleryIds ?? {}).some((ids) => ids.length)
  if (hasDocuments)
    import('./articleDocuments').then(
      ({ loadDocuments }) => loadDocuments(wrapper, { forPublicArea: true }),
      () => undefined, // the post is there without them
    )
  if (article.lastModifiedImage)
    pictureOf(article).then(
      (url) => (wrapper.imageUrl = url),
      () => undefined, // then there is no picture
    )
  return wrapper
}
