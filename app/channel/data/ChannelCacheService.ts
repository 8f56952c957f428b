import { reactive, shallowReactive } from 'vue'
import { caches } from '@/shell/caches'
import { rolesOf, type Id, type Ms } from '@/shell/records'
import { subjects } from '@/shell/subjects'
import { reportFailure } from '@/ui/modal/reportFailure'
import { ZvSocialShareService } from '@/ui/share/ZvSocialShareService'
import { ZvUtilsService } from '@/ui/utilities/ZvUtilsService'
import type { TenantProperties } from '@/tenant/TenantProperties'
import { UserCacheService } from '@/user/data/UserCacheService'
import type { ArticleWrapper, ChannelWrapper } from '../ChannelWrapper'
import { showArticle } from '../showArticle'
import * as articleBadges from './articleBadges'
import { loadDocuments } from './articleDocuments'
import * as articleMarks from './articleMarks'
import * as articlePages from './articlePages'
import { articleStore } from './articleStore'
import * as articleStream from './articleStream'
import { getArticleDisplayName } from './articleTexts'
import type { Channel } from './Channel'
import { activeChannelId, channelCache, findOrLoadChannel, wrapChannel } from './channelCache'
import './channelEvents'
import * as channelLifecycle from './channelLifecycle'
import * as channelOperations from './channelOperations'
import { channelTypeOf, colorsOfChannel, containsLimitedContent, mayWrite, setChannelType } from './channelRules'
import * as comments from './comments'
import { ContentDataService } from './ContentDataService'
import * as reactions from './reactions'
import { startReactions } from './reactions'

const REACH_HOLDS = 6 * 60_000
/** Who can read the posts of a channel, once it is known, and when that was asked. */
const reaches = shallowReactive(new Map<Id, { askedAt: Ms; userIds?: Id[] }>())

/** Asks who can read the posts of a channel, at most once in some minutes. */
async function loadReach({ channel }: ChannelWrapper) {
  const { id } = channel
  const { askedAt = 0, userIds: before } = reaches.get(id) ?? {}
  if (Date.now() - askedAt < REACH_HOLDS) return
  reaches.set(id, { askedAt: Date.now(), userIds: before })
  try {
    const users = await UserCacheService.loadAllowed(...rolesOf(channel))
    reaches.set(id, { askedAt: Date.now(), userIds: users.map(({ userId }) => userId) })
  } catch (error) {
    reportFailure(error, 'ChannelCacheService: Error loading user visibility')
    reaches.set(id, { askedAt: 0, userIds: before })
  }
}

/** How many people can read a post, or have read it before they left. Nothing until that is known. */
function countReach(channelId: Id, readers: { userId: Id }[]) {
  const userIds = reaches.get(channelId)?.userIds
  return userIds && new Set([...userIds, ...readers.map(({ userId }) => userId)]).size
}

const getArticleLink = (channelId: Id, articleId: Id) =>
  ZvUtilsService.getAppLink(`/content/${encodeURIComponent(channelId)}?articleId=${encodeURIComponent(articleId)}`)

/** The address that opens a public post for everybody, also without a sign-in. */
const getPublicLink = (channelId: Id, articleId: Id) =>
  ZvUtilsService.getAppLink(`/publiclink?${new URLSearchParams({ channelId, articleId })}`)

/** Hands the post's name and its public address to another app. */
function shareArticle(channelId: Id, { article }: ArticleWrapper) {
  const name = getArticleDisplayName(article)
  return ZvSocialShareService.share(`${name} ${getPublicLink(channelId, article.id)}`, name)
}

const setActiveChannel = (id?: Id) => void (activeChannelId.value = id)

function start() {
  channelLifecycle.start()
  startReactions()
  caches.ChannelCacheService = ChannelCacheService
  subjects.channel = {
    setActive: setActiveChannel,
    find: channelCache.find,
    isUnread: (channelId) => Boolean(channelCache.find(channelId)?.badges?.sum),
    nameOf: (channelId) => channelCache.find(channelId)?.name,
    showArticle: (channelId, articleId, scrolltoLastComment) =>
      showArticle(channelId, articleId, { scrolltoLastComment, showChannelNameInHeader: true }),
    badges: {
      wrappers: channelCache.list,
      wrappersChanged: channelCache.changed,
      getBadgeCountSum: () => channelCache.list().reduce((sum, { badges }) => sum + (badges?.sum ?? 0), 0),
    },
  }
}

/**
 * The channels and posts of the signed-in user, as the server has them, with what the screens show of them. An operation
 * that fails has told the user, unless it says otherwise.
 */
export const ChannelCacheService = {
  start,

  /** By their positions; live, as are the wrappers. */
  getCachedChannels: channelCache.list,
  getChannelWrapper: channelCache.find,
  getOrLoadChannelWrapper: findOrLoadChannel,
  /** For `listState`. */
  getChannelsLoadingState: channelCache.loadingState,
  getActiveChannelId: () => activeChannelId.value,
  setActiveChannel,
  currentUserMayCreatePostOrArticle: mayWrite,
  refreshChannels: channelLifecycle.refreshChannels,
  /** Loads the channels without what is new in them. */
  reloadChannels: channelCache.reload,
  clearCache: channelLifecycle.clearCache,
  markChannelAsFavorite: channelCache.markAsFavorite,
  ...channelOperations,
  deleteChannel: channelCache.remove,
  reorderChannels: channelCache.reorder,
  loadChannelsForAdminRealm: channelCache.loadAll,
  setChannelType,
  channelTypeOf,
  initChannelForAppAdminRealm: (channel: Channel) => reactive(wrapChannel(channel)),
  /** Gives the wrapper the colours of an organisation that is only being tried. */
  initChannelColor: (wrapper: ChannelWrapper, tenant: TenantProperties) =>
    void Object.assign(wrapper, colorsOfChannel(wrapper.channel, tenant)),
  loadReach,
  countReach,

  refreshChannelArticles: articlePages.refreshChannelArticles,
  loadMoreChannelArticles: articlePages.loadMoreChannelArticles,
  loadAllArticles: articlePages.loadAllArticles,
  loadArticle: articlePages.loadArticle,
  reorderArticles: articlePages.reorderArticles,
  /** A post that was loaded before, wherever it is shown. */
  findArticle: articleStore.find,
  ...articleBadges,
  /** The channels whose posts these are. */
  getStreamedChannelIds: articleStream.getStreamedChannelIds,
  loadArticlesOfAllChannels: articleStream.loadArticlesOfAllChannels,

  initInternalArticle: articleStore.take,
  getArticleDisplayName,
  containsLimitedContent,
  /** Loads the attached documents again. */
  refreshDocumentInfos: loadDocuments,

  ...articleMarks,
  ...reactions,
  ...comments,

  // Translations never reach the records: who shows them keeps them. Failures aren't told.
  translateArticle: ContentDataService.translateArticle,
  translateComment: ContentDataService.translateComment,
  rateTranslation: ContentDataService.rateTranslation,
  getArticleLink,
  getPublicLink,
  shareArticle,
}
