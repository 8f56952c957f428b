import type { Id, Iso, Multilingual, Restriction, ServerDate } from '@/shell/records'

export type NotificationType = 'PUSH' | 'EMAIL'
export type ReactionType = 'LIKE'
export type ChannelType = 'news_channel' | 'channel_for_everyone' | 'static_content'

export interface Channel {
  id: Id
  names: Multilingual
  descriptions: Multilingual
  /** "0" to "6" of the organisation's seven background colours, or "-1" for white. */
  options?: { color?: string | number }
  /** From 1, among the channels. */
  position: number
  favorite: boolean
  /** Changes with every change of the record; only compared for equality. */
  lastModified: Iso
  /** Every reader writes posts. */
  articleCreateForEveryoneEnabled: boolean
  /** Posts keep the order that their owners give them. */
  staticContentEnabled: boolean
  /** How new posts begin. */
  articleNotificationTypes: NotificationType[]
  articleCommentAllowed: boolean
  articleReactionAllowed: boolean
  articleShowAuthorEnabled: boolean
  readerRestriction: Restriction
  authorRestriction: Restriction
  ownerRestriction: Restriction
  /** Only when a new one is saved: its own number. */
  cmId?: string
}

export interface ArticleLanguage {
  heading: string
  subHeading: string
  teaserText: string
  /** Rich text with marks for embedded pictures. */
  contentText: string
  languageScore?: { isoCode639_1: string }
}

/** What users have done with a post or comment. */
interface Reactions {
  /** The user's own. */
  userReactionTypes: ReactionType[]
  userReactionTypesDetails: Partial<Record<ReactionType, { userId: Id }[]>>
}

/** A post. */
export interface Article extends Reactions {
  id: Id
  channelId: Id
  /** In lists over several channels. */
  channelNames?: Multilingual
  languages: Record<string, ArticleLanguage>
  languagesDocumentGalleryIds: Record<string, Id[]>
  languagesDocumentEmbeddedGalleryIds: Record<string, Id[]>
  published: boolean
  publishedAt?: Iso
  scheduledEnabled: boolean
  publishedScheduledStart?: ServerDate
  publishedScheduledEnd?: ServerDate
  createdAt: Iso
  lastModified: Iso
  /** Without it there is no teaser picture. */
  lastModifiedImage?: Iso
  authorUserId: Id
  /** From 1, in a channel whose posts keep their order. */
  position: number
  showAuthorEnabled: boolean
  pinEnabled: boolean
  /** Highlighted. */
  accentuateEnabled: boolean
  accentuateScheduledEnd?: ServerDate
  importantEnabled: boolean
  /** Shown to visitors as well. */
  publicEnabled: boolean
  commentAllowed: boolean
  reactionAllowed: boolean
  /** Written with the short editor. */
  simplePost: boolean
  notificationTypes: NotificationType[]
  /** The user hears of new comments. */
  notificationActive: boolean
  countComments: number
  userReadDetails: { userId: Id; byUserId?: Id }[]
  /** Only when saving: the new post's own number; a new picture follows; the picture goes; where the writer's clock runs. */
  cmId?: string
  imageUpdated?: boolean
  imageDeleted?: boolean
  publishTimezone?: string
}

/** A post in short. */
export interface ArticleInfo {
  articleId: Id
  channelId: Id
  languages: Article['languages']
  showAuthorEnabled: boolean
}

export interface Comment extends Reactions {
  commentId: Id
  text: string
  authorUserId: Id
  createdAt: Iso
  /** Differs from `createdAt` once the comment was changed. */
  lastModified: Iso
  documentEmbeddedGalleryIds: Id[]
  languageScore?: { isoCode639_1: string }
  /** In search results. */
  channelArticleInfo?: ArticleInfo
}

/** The newest of a channel. */
export type LatestEntry = { article: Article } | { comment: Comment } | { reaction: { userId: Id } }
