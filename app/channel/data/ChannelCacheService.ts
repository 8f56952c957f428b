import type { BadgeEntry } from '@/shell/Badge'
import type { Id, ServerDate } from '@/shell/records'
import type { DocumentForUploadResult } from '@/document/upload/DocumentForUploadResult'
import type { SmallProfile } from '@/user/data/User'
import type { ArticleStream, ArticleWrapper, ChannelWrapper, CommentWrapper, ContentMetaData } from '../ChannelWrapper'
import type { Article, ArticleInfo, Channel, ChannelType, Comment, ReactionType } from './Channel'

/** Failed actions have told the user when they reject, unless it says otherwise. */
interface ChannelCache {
  start(): void

  // Channels
  /** Live, as are the wrappers. */
  getContentMetaData(): ContentMetaData
  getChannelWrapper(channelId?: Id): ChannelWrapper | undefined
  existsCachedCalendar(channelId: Id): boolean
  /** Loads the list when the channel isn't held; gives nothing when the user has no such channel. */
  getOrLoadChannelWrapper(channelId: Id): Promise<ChannelWrapper | undefined>
  getBadgeCountSum(): number
  currentUserMayCreatePostOrArticle(channelWrapper: ChannelWrapper): boolean
  setActiveChannel(channelId?: Id): void
  refreshChannels(): Promise<void>
  clearCache(): Promise<void>
  /** Editors hand in a copy of the record. */
  createChannel(channel: Channel): Promise<ChannelWrapper>
  updateChannel(channel: Channel): Promise<void>
  deleteChannel(channelWrapper: ChannelWrapper): Promise<void>
  /** Switches it. */
  markChannelAsFavorite(channelWrapper: ChannelWrapper): Promise<void>
  setChannelType(type: ChannelType, channel: Channel): void
  channelTypeOf(channel: Channel): ChannelType
  /** For the admin console. */
  reorderChannels(channelWrappers: ChannelWrapper[]): Promise<void>
  loadChannelsForAdminRealm(): Promise<Channel[]>
  initChannelForAppAdminRealm(channel: Channel): ChannelWrapper
  loadUserVisibilityForChannel(channelWrapper: ChannelWrapper): Promise<{ userId: Id; smallProfile: SmallProfile }[]>
  /** Brings `userReachCount`, at most once in some minutes. */
  loadUserReachCount(channelWrapper: ChannelWrapper): Promise<void>

  // Posts of a channel
  refreshChannelArticles(channelWrapper: ChannelWrapper): Promise<void>
  loadMoreChannelArticles(channelWrapper: ChannelWrapper): Promise<void>
  /** All that are published, for giving them another order. */
  loadAllArticles(channelWrapper: ChannelWrapper): Promise<ArticleWrapper[]>
  loadArticle(channelWrapper: ChannelWrapper, articleId: Id): Promise<ArticleWrapper>
  reorderArticles(channelWrapper: ChannelWrapper, articleWrappers: ArticleWrapper[]): Promise<void>
  /** Takes the marks of what is new from the channel's badges. */
  refreshArticleBadges(channelWrapper?: ChannelWrapper): void
  /** Removes those marks of one post: it is being read. */
  clearArticleBadges(articleWrapper: ArticleWrapper): void

  // What a post shows
  initInternalArticle(article: Article): ArticleWrapper
  initPublicArticle(article: Article): ArticleWrapper
  initCommentWrapper(channelId: Id, comment: Comment): CommentWrapper
  /** Plain text of at most 170 characters and "…". */
  getArticleDisplayName(record: Pick<Article, 'languages'>): string
  /** Short enough in this language to stand beside another one. */
  containsLimitedContent(channelWrapper: ChannelWrapper, articleWrapper: ArticleWrapper, language: string): boolean
  /** The user likes this post or comment. */
  likes(record: Article | Comment): boolean
  /** Loads the attached documents again. */
  refreshDocumentInfos(channelWrapper: ChannelWrapper, articleWrapper: ArticleWrapper): Promise<void>
  /** Resolves when documents that are being loaded are there. */
  documentsLoaded(articleWrapper: ArticleWrapper): Promise<void>

  // Changes of a post; all give its wrapper. Dialogs and menus call `ArticleService`, which asks and tells.
  createArticle(
    channelWrapper: ChannelWrapper,
    article: Article,
    image?: DocumentForUploadResult,
  ): Promise<SavedArticle>
  updateArticle(
    channelWrapper: ChannelWrapper,
    article: Article,
    image?: DocumentForUploadResult,
    imageDeleted?: boolean,
  ): Promise<SavedArticle>
  deleteArticle(channelWrapper: ChannelWrapper, articleWrapper: ArticleWrapper): Promise<void>
  publishArticle(channelWrapper: ChannelWrapper, articleWrapper: ArticleWrapper): Promise<ArticleWrapper>
  unpublishArticle(channelWrapper: ChannelWrapper, articleWrapper: ArticleWrapper): Promise<ArticleWrapper>
  pinArticle(channelWrapper: ChannelWrapper, articleWrapper: ArticleWrapper, enabled: boolean): Promise<ArticleWrapper>
  highlightArticle(
    channelWrapper: ChannelWrapper,
    articleWrapper: ArticleWrapper,
    enabled: boolean,
    accentuateScheduledEnd: ServerDate,
  ): Promise<ArticleWrapper>
  markArticleAsImportant(
    channelWrapper: ChannelWrapper,
    articleWrapper: ArticleWrapper,
    enabled: boolean,
  ): Promise<ArticleWrapper>
  makeArticlePublic(
    channelWrapper: ChannelWrapper,
    articleWrapper: ArticleWrapper,
    enabled: boolean,
  ): Promise<ArticleWrapper>
  subscribeArticle(
    channelWrapper: ChannelWrapper,
    articleWrapper: ArticleWrapper,
    enabled: boolean,
  ): Promise<ArticleWrapper>
  markArticleAsReadForStatistics(channelWrapper: ChannelWrapper, articleWrapper: ArticleWrapper): Promise<void>
  /** Shows at once and goes back when the server refuses. Never rejects. */
  toggleArticleReaction(
    channelWrapper: ChannelWrapper,
    articleWrapper: ArticleWrapper,
    reactionType?: ReactionType,
  ): Promise<void>

  // Comments
  /** Oldest first. Those among `newComments` are marked. */
  loadArticleComments(
    channelWrapper: ChannelWrapper,
    articleWrapper: ArticleWrapper,
    newComments?: BadgeEntry[],
  ): Promise<CommentWrapper[]>
  createArticleComment(
    channelWrapper: ChannelWrapper,
    articleWrapper: ArticleWrapper,
    text: string,
    documentEmbeddedGalleryIds: Id[],
  ): Promise<CommentWrapper>
  updateArticleComment(
    channelWrapper: ChannelWrapper,
    articleWrapper: ArticleWrapper,
    commentWrapper: CommentWrapper,
    text: string,
    documentEmbeddedGalleryIds: Id[],
  ): Promise<CommentWrapper>
  deleteArticleComment(
    channelWrapper: ChannelWrapper,
    articleWrapper: ArticleWrapper,
    commentWrapper: CommentWrapper,
  ): Promise<void>
  /** As for posts. */
  toggleCommentReaction(
    channelWrapper: ChannelWrapper,
    articleWrapper: ArticleWrapper,
    commentWrapper: CommentWrapper,
    reactionType?: ReactionType,
  ): Promise<void>

  // Translations never reach the records: keep them where they are shown. Failures aren't told.
  translateArticle(channelId: Id, articleId: Id, language: string, isoCode639_1: string): Promise<Article>
  translateComment(
    channelId: Id,
    articleId: Id,
    commentId: Id,
    language: string,
    isoCode639_1: string,
  ): Promise<Comment>
  rateTranslation(channelId: Id, articleId: Id, language: string, score: number): Promise<void>

  getArticleLink(channelId: Id, articleId: Id): string
  shareArticle(channelId: Id, articleWrapper: ArticleWrapper): Promise<void>

  // Over all channels
  /** `showStored` gets the first page of the last run, when there is one, until the answer comes. Failures aren't told. */
  loadArticlesOfAllChannels(
    fromArticleId: Id | undefined,
    count: number,
    highlightedOnly?: boolean,
    showStored?: (stored: ArticleStream) => void,
  ): Promise<ArticleStream>
  loadMoreArticlesOfAllChannels(fromArticleId: Id, count: number): Promise<ArticleStream>
  findArticleInfos(articleIds: Id[]): Promise<ArticleInfo[]>
  getCachedArticleInfos(): ArticleInfo[]
}

export interface SavedArticle {
  /** The server's record: the next attempt updates it. */
  articleWrapper: ArticleWrapper
  /** The text is saved, the picture isn't; the user has been told. */
  imageFailed?: boolean
}

/** The channels and posts of the signed-in user, as the server has them, with what the screens show of them. */
export const ChannelCacheService = { start() {} } as ChannelCache
