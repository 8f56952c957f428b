import { coming, fromBottom, fromRight } from '@/ui/modal/ZvModalService'
import type { ArticleWrapper, ChannelWrapper, CommentWrapper } from './ChannelWrapper'

export interface ShowArticleParameters {
  /** Found by the post when it is absent; visitors have none. */
  channelWrapper?: ChannelWrapper
  articleWrapper: ArticleWrapper
  /** A post that isn't saved yet: pass a copy. */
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
export type EditChannelResult =
  | { type: 'channel_created'; channelWrapper: ChannelWrapper }
  | { type: 'channel_updated' }
  | { type: 'channel_deleted' }

export interface EditCommentParameters {
  commentWrapper: CommentWrapper
  channelWrapper: ChannelWrapper
}
export interface EditCommentResult {
  newComment: string
  newCommentEmbeddedGalleryIds: string[]
}

export const dialogs = {
  showChannelArticle: coming<ShowArticleParameters>(),
  showEditChannelArticle: fromRight<EditArticleParameters, EditArticleResult>(() => import('./edit/EditPost.vue')),
  showEditSimplePost: fromRight<EditArticleParameters, EditArticleResult>(() => import('./edit/EditSimplePost.vue')),
  showEditComment: coming<EditCommentParameters, EditCommentResult>(),
  showReorderChannelArticles: coming<{ channelWrapper: ChannelWrapper }>(),
  showEditChannel: fromBottom<EditChannelParameters, EditChannelResult>(() => import('./edit/EditChannel.vue')),
  /** One of those in which the user may write. */
  showChooseChannel: coming<object, ChannelWrapper>(),
}

type Rows = typeof dialogs
declare module '@/ui/modal/ZvModalService' {
  interface Dialogs extends Rows {}
}
