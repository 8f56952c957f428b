import type { BadgedWrapper, ChannelBadgeSummary, ServerBadges, ChannelBadgeKey } from '@/shell/Badge'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import type { SmallProfile } from '@/user/data/User'
import type { Article, Channel, ChannelType, Comment } from './data/Channel'

/** The newest post, comment or like of a channel, in one line. */
export interface NewestEntry {
  /** Absent until the user is there, and where the post hides its author. */
  author?: SmallProfile
  /** Plain text. */
  text: string
  /** Somebody has liked something: a heart stands before the text. */
  isLike?: boolean
}

/** Written by the badge cache only. */
interface ChannelBadgeFields extends BadgedWrapper {
  badges?: ChannelBadgeSummary
  badgesFromServer?: ServerBadges<ChannelBadgeKey>
}

/** A channel with what the screens show of it. There is one such object per channel; lists and screens hold the same one. */
export interface ChannelWrapper extends ChannelBadgeFields {
  channel: Channel
  channelType: ChannelType
  /** Absent when the channel has none in the app's languages. */
  name?: string
  isCurrentUserChannelOwner: boolean
  isCurrentUserChannelAuthor: boolean
  backgroundColor?: string
  backgroundColorLight?: string
  /** The text on it is to be dark. */
  brightBackgroundColorLight: boolean
  articlesMetaData: ArticlesMetaData
  newestEntry?: NewestEntry
}

type Loading<Area extends string> =
  | `${Area}_loading`
  | `${Area}_refreshing`
  | `${Area}_loaded`
  | `${Area}_loading_error`
  | `${Area}_refreshing_error`

export interface ArticlesMetaData {
  /** The published posts in their order; absent until the first page was loaded. */
  articleWrappers?: ArticleWrapper[]
  /** The drafts that the user may see. */
  articleWrappersDraft?: ArticleWrapper[]
  loadingState?: Loading<'posts'>
  loadingStateDraft?: Loading<'draft_posts'>
  /** The server has published posts after the last page. */
  moreArticlesAvailable?: boolean
}

/**
 * A post with what the screens show of it. There is one such object per post, in its channel as in the stream over all
 * channels: answers change it in place. Editors work on a copy of `article`.
 */
export interface ArticleWrapper {
  article: Article
  /** The teaser picture's address, when the post has one. */
  imageUrl?: string
  /** The author; absent until known, for deleted users and for visitors. */
  smallProfile?: SmallProfile
  /** The attached documents of each language: pictures, then videos, then the others. */
  languagesArticleDocuments: Record<string, DocumentMetadata[]>
  wasReportedAsNew?: boolean
  wasReportedWithNewComment?: boolean
  wasReportedWithNewReaction?: boolean
}

/** For stored posts. */
export const isWholePost = ({ article, languagesArticleDocuments }: ArticleWrapper) =>
  article.id && article.languages && languagesArticleDocuments

export interface CommentWrapper {
  comment: Comment
  /** Embedded pictures first, then videos, then the others. */
  commentDocuments: DocumentMetadata[]
  /** The author; absent until known. */
  smallProfile?: SmallProfile
  /** The comment was among the new ones when the comments were loaded. */
  commentWasReportedAsNew?: boolean
}

/** A page of the stream over all channels. */
export interface ArticleStream {
  articleWrappers: ArticleWrapper[]
  moreDashboardArticlesAvailable: boolean
}
