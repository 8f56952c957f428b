import type { Id } from '@/shell/records'
import { subjects, type PostInfo } from '@/shell/subjects'
import { ArticleService } from './ArticleService'
import type { Article } from './data/Channel'
import { ChannelCacheService } from './data/ChannelCacheService'
import { ContentDataService } from './data/ContentDataService'

const { getContentMetaData, getChannelWrapper, findArticle, getArticleDisplayName } = ChannelCacheService

const infoOf = (post: Pick<Article, 'languages' | 'showAuthorEnabled'>): PostInfo => ({
  name: getArticleDisplayName(post),
  showAuthor: post.showAuthorEnabled,
})

function findPost(postId: Id) {
  const wrapper = findArticle(postId)
  return wrapper && infoOf(wrapper.article)
}

async function loadPosts(postIds: Id[]) {
  const infos = await ContentDataService.findArticleInfos(postIds)
  return new Map(infos.map((info) => [info.articleId, infoOf(info)]))
}

/** What others ask of the channels. */
export const channelAnswers = {
  start() {
    subjects.channel = {
      setActive: ChannelCacheService.setActiveChannel,
      isUnread: (channelId) => Boolean(getChannelWrapper(channelId)?.badges?.sum),
      nameOf: (channelId) => getChannelWrapper(channelId)?.name,
      isOnScreen: (channelId) => getContentMetaData().activeChannelId === channelId,
      findPost,
      loadPosts,
      showArticle: (channelId, articleId, scrolltoLastComment) =>
        ArticleService.showArticle(channelId, articleId, {
          scrolltoLastComment,
          showChannelNameInHeader: true,
        }),
      badges: {
        wrappers: () => getContentMetaData().cachedChannelWrappers,
        wrappersChanged: ChannelCacheService.wrappersChanged,
        getBadgeCountSum: ChannelCacheService.getBadgeCountSum,
      },
    }
  },
}
