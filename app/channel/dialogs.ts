import { asSheet, fromBottom, fromRight } from '@/ui/modal/ZvModalService'
import type { ArticleWrapper, ChannelWrapper, CommentWrapper } from './ChannelWrapper'

export interface ShowArticleParameters {
  /** The post's channel: found by the post when it is absent. Visitors have none. */
  channelWrapper?: ChannelWrapper
  articleWrapper: ArticleWrapper
  /** The post isn't saved yet: pass a copy. */
  isPreview?: boolean
  scrolltoLastComment?: boolean
  showChannelNameInHeader?: boolean
  /** The composer for comments is open from the start. */
  showFooterTextArea?: boolean
  showForPublicArea?: boolean
}

export interface EditArticleParameters {
  channelWrapper: ChannelWrapper
  /** Absent for a new post. */
  articleWrapper?: ArticleWrapper
}
/** Nothing when nothing was changed, and for new posts. */
export type EditArticleResult =
  | { type: 'article_updated'; articleWrapper: ArticleWrapper }
  | { type: 'article_deleted' }

export interface EditChannelParameters {
  /** Absent for a new channel. */
  channelWrapper?: ChannelWrapper
}

export interface EditCommentParameters {
  commentWrapper: CommentWrapper
  articleWrapper: ArticleWrapper
  channelWrapper: ChannelWrapper
}

export const dialogs = {
  showChannelArticle: fromRight<ShowArticleParameters>(() => import('./article/ShowChannelArticle.vue')),
  showEditChannelArticle: fromRight<EditArticleParameters, EditArticleResult>(() => import('./edit/EditPost.vue')),
  showEditSimplePost: fromRight<EditArticleParameters, EditArticleResult>(() => import('./edit/EditSimplePost.vue')),
  /** Changes a comment and saves it. */
  showEditComment: fromRight<EditCommentParameters>(() => import('./comment/EditComment.vue')),
  showReorderChannelArticles: fromRight<{ channelWrapper: ChannelWrapper }>(() => import('./reorder/ReorderPosts.vue')),
  showEditChannel: fromBottom<EditChannelParameters, true>(() => import('./edit/EditChannel.vue')),
  /** Gives one of the channels in which the user may write. */
  showChooseChannel: asSheet<object, ChannelWrapper>(() => import('./choose/ChooseChannel.vue'), {
    narrow: 'always',
  }),
}
