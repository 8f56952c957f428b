import type { Id, ServerDate } from '@/shell/records'
import type { DocumentForUploadResult } from '@/document/upload/DocumentForUploadResult'
import type { ArticleWrapper, ChannelWrapper } from './ChannelWrapper'
import type { Article } from './data/Channel'

export interface ArticleToSave {
  channelWrapper: ChannelWrapper
  /** The editor's copy; without an id it is new. */
  article: Article
  /** As it was when the editor opened: unchanged posts aren't sent. */
  originalArticle?: Article
  publish?: boolean
  /** A picked teaser picture. */
  image?: DocumentForUploadResult
  imageDeleted?: boolean
}

export interface SaveResult {
  /** All that was asked for is done: the editor closes. Else it stays open; the user has been told. */
  done: boolean
  /** The server's record, when there is one: a retry has to go on from it (`id` above all). */
  articleWrapper?: ArticleWrapper
  /** The picture is still to be saved. */
  imageFailed?: boolean
}

type Action = (channelWrapper: ChannelWrapper, articleWrapper: ArticleWrapper) => Promise<ArticleWrapper | undefined>
type EditorAction = (
  channelWrapper: ChannelWrapper,
  articleWrapper: ArticleWrapper,
  currentUserMayEditArticle: boolean,
) => Promise<ArticleWrapper | undefined>

/** None of these rejects. They give nothing when the user said no, or was told of a failure. */
interface Articles {
  publish: Action
  unpublish: Action
  save(post: ArticleToSave): Promise<SaveResult>
  /** True when it is deleted. */
  deleteArticle(channelWrapper: ChannelWrapper, articleWrapper: ArticleWrapper): Promise<boolean>
  pinToTop: EditorAction
  highlight: EditorAction
  markAsImportant: EditorAction
  makeArticlePublic: Action
  makeArticlePrivate: Action
  printArticle(event: Event): void
  subscribeOrUnsubscribeArticle: Action
  calculateDefaultHighlightScheduledEnd(): ServerDate
  createServerDate(date?: Date): ServerDate | undefined
  getDefaultDashboardArticleCount(): { desktop: number; mobile: number }
  /** Opens a post from anywhere; resolves when its dialog has closed or the user has read why there is none. */
  showArticle(
    channelId: Id,
    articleId: Id,
    scrollToLastComment?: boolean,
    showForPublicArea?: boolean,
    showChannelNameInHeader?: boolean,
  ): Promise<void>
}

/** What can be done with a post: asks where it has to, does it and tells how it went. */
export const ArticleService = {} as Articles
