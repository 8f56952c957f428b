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
  /** The place among the channels, from 1. */
  position: number
  favorite: boolean
  /** Changes with every change of the record; only compared for equality. */
  lastModified: Iso
  /** Every reader writes posts. */
  articleCreateForEveryoneEnabled: boolean
  /** Posts keep the order that their owners give them. */
  staticContentEnabled: boolean
  /** The settings with which new posts begin: these four. */
  articleNotificationTypes: NotificationType[]
  articleCommentAllowed: boolean
  articleReactionAllowed: boolean
  articleShowAuthorEnabled: boolean
  readerRestriction: Restriction
  authorRestriction: Restriction
  ownerRestriction: Restriction
  /** The editor's number for a new channel; only sent when it is saved. */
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
  /** The user's own reactions. */
  userReactionTypes: ReactionType[]
  userReactionTypesDetails: Partial<Record<ReactionType, { userId: Id }[]>>
}

/** The dates that editors give a post. They mean the clock of its `publishTimezone`: `articleDates` reads and writes them. */
export interface ArticleDates {
  publishedScheduledStart?: ServerDate
  publishedScheduledEnd?: ServerDate
  accentuateScheduledEnd?: ServerDate
}

/** What the editors of a post change. */
export interface ArticleContent extends ArticleDates {
  languages: Record<string, ArticleLanguage>
  languagesDocumentGalleryIds: Record<string, Id[]>
  /** The files stand below the post in the order of their ids. Older posts and some back ends don't say so. */
  filesInOrder?: boolean
  languagesDocumentEmbeddedGalleryIds: Record<string, Id[]>
  showAuthorEnabled: boolean
  /** The post is highlighted. */
  accentuateEnabled: boolean
  importantEnabled: boolean
  commentAllowed: boolean
  reactionAllowed: boolean
  notificationTypes: NotificationType[]
}

/** A post. */
export interface Article extends ArticleContent, Reactions {
  id: Id
  channelId: Id
  /** The names of the post's channel, in lists over several of them. */
  channelNames?: Multilingual
  published: boolean
  publishedAt?: Iso
  scheduledEnabled: boolean
  createdAt: Iso
  lastModified: Iso
  /** When the teaser picture was changed; absent when there is none. */
  lastModifiedImage?: Iso
  authorUserId: Id
  /** The place in a channel whose posts keep their order, from 1. */
  position: number
  pinEnabled: boolean
  /** Visitors see the post as well. */
  publicEnabled: boolean
  /** The post was written with the short editor. */
  simplePost: boolean
  /** The user hears of new comments. */
  notificationActive: boolean
  countComments: number
  userReadDetails: { userId: Id; byUserId?: Id }[]
  /** The time zone in which the post was written. A back end that doesn't tell it leaves each reader with the own one. */
  publishTimezone?: string
  /** Only when saving: the new post's own number; a new picture follows; the picture goes. */
  cmId?: string
  imageUpdated?: boolean
  imageDeleted?: boolean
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
  /** The comment's post, in search results. */
  channelArticleInfo?: ArticleInfo
}

/** The newest of a channel. */
export type LatestEntry = { article: Article } | { comment: Comment } | { reaction: { userId: Id } }
