import { colorsOf } from '@/group/data/groupRules'
import type { Multilingual } from '@/shell/records'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { UserService } from '@/shell/session/UserService'
import { isInUse } from '@/tenant/inUse'
import type { TenantProperties } from '@/tenant/TenantProperties'
import { WHITE } from '@/ui/color-scheme/schemeColors'
import { shortName } from '@/ui/utilities/shortened'
import type { ArticleWrapper, ChannelWrapper } from '../ChannelWrapper'
import type { Article, Channel, ChannelType, Comment } from './Channel'

const LIMITED = 800

type TypeSwitches = Pick<Channel, 'articleCreateForEveryoneEnabled' | 'staticContentEnabled'>

export function channelTypeOf({ articleCreateForEveryoneEnabled, staticContentEnabled }: TypeSwitches): ChannelType {
  if (articleCreateForEveryoneEnabled) return 'channel_for_everyone'
  return staticContentEnabled ? 'static_content' : 'news_channel'
}

export function setChannelType(type: ChannelType, channel: TypeSwitches) {
  channel.articleCreateForEveryoneEnabled = type === 'channel_for_everyone'
  channel.staticContentEnabled = type === 'static_content'
}

/** As for groups; a palette whose light colours are the same needs dark text on both. */
export function colorsOfChannel({ options }: Pick<Channel, 'options'>, tenant: TenantProperties) {
  const colors = colorsOf({ options: { color: String(options?.color ?? '') || WHITE } }, tenant)
  if (colors.backgroundColor !== colors.backgroundColorLight) return colors
  return { ...colors, brightBackgroundColorLight: true }
}

/** What there is in the app's language, else in the other one: names, or the files of a post. */
export const inLanguage = <T extends { length: number }>(texts: Record<string, T> | undefined): T | undefined =>
  [ZvLanguageService.getLanguage(), ZvLanguageService.getFallbackLanguage()]
    .map((language) => texts?.[language])
    .find((found) => found?.length)

export const nameOf = ({ names }: { names?: Multilingual }) => shortName(inLanguage(names)) || undefined

/** Whether the user writes in a channel as its owner or author: with the full editor, and seeing all drafts. */
export const isWriter = (wrapper?: ChannelWrapper) =>
  Boolean(wrapper?.isCurrentUserChannelOwner || wrapper?.isCurrentUserChannelAuthor)

export const mayWrite = (wrapper: ChannelWrapper) =>
  isWriter(wrapper) || wrapper.channel.articleCreateForEveryoneEnabled

/** Whether somebody who may edit a post also changes what it says: once it is out, or waits for its date, that is publishing. */
export const mayRewrite = (wrapper: ChannelWrapper, { published, scheduledEnabled }: Article) =>
  !(published || scheduledEnabled) || mayWrite(wrapper)

/** Whether readers can like a post: a draft has none yet. */
export const takesLikes = ({ published, reactionAllowed }: Article) => published && reactionAllowed

/** Whether the user may change a channel and the order of its posts, as owners and administrators do. */
export const mayManage = ({ isCurrentUserChannelOwner }: ChannelWrapper) =>
  isCurrentUserChannelOwner || UserService.hasRoleAdmin()

/** Whether the user decides if visitors see a post. */
export const mayShowToVisitors = () => UserService.hasRoleAdmin() && isInUse('publicArea')

/** Whether the user sees who has read the posts of a channel. */
export const seesReaders = (wrapper?: ChannelWrapper) =>
  Boolean(wrapper && (isWriter(wrapper) || UserService.hasRoleAdmin()))

/** What stands first is smaller: pinned posts, then the newest; in a channel with an order of its own that order. */
export function comparePublished(channelType: ChannelType) {
  if (channelType === 'static_content') return (a: Article, b: Article) => a.position - b.position
  return (a: Article, b: Article) =>
    Number(b.pinEnabled) - Number(a.pinEnabled) || newestFirst(a.publishedAt, b.publishedAt)
}

/** Sorts drafts: scheduled ones before the others. */
export const compareDrafts = (a: Article, b: Article) =>
  Number(b.scheduledEnabled) - Number(a.scheduledEnabled) || newestFirst(a.createdAt, b.createdAt)

const newestFirst = (a = '', b = '') => (a < b ? 1 : a > b ? -1 : 0)

/** Whether a post is short and plain enough in this language to stand beside another one. */
export function containsLimitedContent(
  { channelType }: Pick<ChannelWrapper, 'channelType'>,
  wrapper: ArticleWrapper,
  language: string,
) {
  const { article } = wrapper
  if (channelType === 'static_content' || !article.published) return false
  const isMarked =
    article.publicEnabled ||
    article.pinEnabled ||
    article.importantEnabled ||
    article.accentuateEnabled ||
    hasNews(wrapper)
  const hasDocuments = Boolean(inLanguage(article.languagesDocumentGalleryIds))
  return !isMarked && !hasDocuments && (article.languages[language]?.contentText ?? '').length < LIMITED
}

export const hasNews = (wrapper: ArticleWrapper) =>
  wrapper.wasReportedAsNew || wrapper.wasReportedWithNewComment || wrapper.wasReportedWithNewReaction

export const likes = ({ userReactionTypes }: Pick<Article | Comment, 'userReactionTypes'>) =>
  userReactionTypes?.includes('LIKE') ?? false
