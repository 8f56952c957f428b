import { toRaw } from 'vue'
import { orderOf } from '@/shell/orderOf'
import type { Id } from '@/shell/records'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { sameSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { singleFlight } from '@/shell/singleFlight'
import { ZvTaskPoolService } from '@/shell/update/ZvTaskPoolService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { reportFailure, reporting } from '@/ui/modal/reportFailure'
import { ZvScreenDimensionsService } from '@/ui/screen/ZvScreenDimensionsService'
import type { ArticleWrapper, ChannelWrapper } from '../ChannelWrapper'
import * as articleBadges from './articleBadges'
import { sortArticles } from './articleLists'
import { articleStore } from './articleStore'
import type { Article } from './Channel'
import { activeChannelId, channelCache } from './channelCache'
import { compareDrafts, comparePublished, mayWrite } from './channelRules'
import { ContentDataService } from './ContentDataService'

/** In milliseconds: a list that is shown can wait until the screen stands. */
const REFRESH_AFTER = 2000
const ALL = 500

function pageSize() {
  const { height } = ZvScreenDimensionsService.getScreenDimensions()
  return height > 1600 ? 15 : height > 1000 ? 10 : 5
}

const takeAll = (articles: Article[], asked: number) =>
  articles.flatMap((article) => articleStore.takeRead(article, asked) ?? [])

/** Loads a page. One more post than it holds is asked for, and tells whether there are more. */
async function loadPage({ channel }: ChannelWrapper, fromArticleId?: Id, size = pageSize()) {
  const asked = articleStore.order.ask()
  const load = ContentDataService.loadChannelArticlesInStatePublished
  const answer = await sameSession(load(channel.id, fromArticleId, size + 1))
  const wrappers = takeAll(answer.slice(0, size), asked)
  return { wrappers: wrappers.filter(({ article }) => article.published), more: answer.length > size }
}

/**
 * How many posts are loaded anew: as many as there are when somebody reads far down in the channel, who keeps the
 * place.
 */
function sizeToRefresh({ channel, articlesMetaData: lists }: ChannelWrapper) {
  const isOpen = channel.id === activeChannelId.value
  const held = isOpen ? (lists.articleWrappers?.length ?? 0) : 0
  return Math.max(held, pageSize())
}

/** Loads the list anew, in as many answers as it takes. A page that its reader gets meanwhile counts as well. */
async function loadAnew(wrapper: ChannelWrapper) {
  const wrappers: ArticleWrapper[] = []
  const missing = () => sizeToRefresh(wrapper) - wrappers.length
  let page
  do {
    page = await loadPage(wrapper, wrappers.at(-1)?.article.id, Math.min(missing(), ALL - 1))
    wrappers.push(...page.wrappers)
  } while (page.more && page.wrappers.length && missing() > 0)
  return { wrappers, more: page.more }
}

const firstPages = singleFlight(async (isOver, channelId: Id) => {
  const wrapper = channelCache.find(channelId)
  if (!wrapper) return
  const lists = wrapper.articlesMetaData
  try {
    const { wrappers, more } = await loadAnew(wrapper)
    lists.articleWrappers = sortArticles(wrappers, comparePublished(wrapper.channelType))
    lists.moreArticlesAvailable = more
    lists.loadingState = 'posts_loaded'
  } catch (error) {
    if (isOver()) return
    reportFailure(error, `ChannelCacheService: Error loading the posts of channel ${channelId}`)
    // The channel is gone, or closed to the user: the new list of channels leads its readers home.
    if (ServerErrorService.notFound(error)) await channelCache.reload()
    lists.loadingState = lists.articleWrappers ? 'posts_refreshing_error' : 'posts_loading_error'
  }
  channelCache.changed()
})

const drafts = singleFlight(async (isOver, channelId: Id) => {
  const wrapper = channelCache.find(channelId)
  if (!wrapper) return
  const lists = wrapper.articlesMetaData
  const asked = articleStore.order.ask()
  try {
    const wrappers = takeAll(await sameSession(ContentDataService.loadChannelArticlesInStateDraft(channelId)), asked)
    const isShown = ({ article }: ArticleWrapper) =>
      !article.published &&
      (wrapper.channelType !== 'channel_for_everyone' || article.authorUserId === UserService.getUserId())
    lists.articleWrappersDraft = sortArticles(wrappers.filter(isShown), compareDrafts)
    lists.loadingStateDraft = 'draft_posts_loaded'
  } catch (error) {
    if (isOver()) return
    reportFailure(error, `ChannelCacheService: Error loading the drafts of channel ${channelId}`)
    lists.loadingStateDraft = lists.articleWrappersDraft ? 'draft_posts_refreshing_error' : 'draft_posts_loading_error'
  }
  channelCache.changed()
})

/** Runs a load; at once for a list that shows nothing yet. Never fails; the loading state tells how it went. */
async function load(canWait: boolean, name: string, task: () => Promise<void>) {
  if (canWait) await ZvUpdateService.callWithDelayAndLowPrio(`${name}_delayed`, REFRESH_AFTER, task)
  else await ZvTaskPoolService.runWithLowPrio(name, task)
}

function refreshFirstPage({ channel, articlesMetaData: lists }: ChannelWrapper) {
  const isHeld = Boolean(lists.articleWrappers)
  lists.loadingState = isHeld ? 'posts_refreshing' : 'posts_loading'
  return load(Boolean(lists.articleWrappers?.length), 'channel_load_articles', () => firstPages.joinNext(channel.id))
}

async function refreshDrafts(wrapper: ChannelWrapper) {
  const { channel, articlesMetaData: lists } = wrapper
  if (!mayWrite(wrapper)) return void (lists.articleWrappersDraft = [])
  const isHeld = Boolean(lists.articleWrappersDraft)
  lists.loadingStateDraft = isHeld ? 'draft_posts_refreshing' : 'draft_posts_loading'
  await load(isHeld, 'channel_load_articles_draft', () => drafts.joinNext(channel.id))
}

export async function refreshChannelArticles(wrapper: ChannelWrapper) {
  void refreshDrafts(wrapper)
  await refreshFirstPage(wrapper)
}

const nextPages = singleFlight(async (_isOver, channelId: Id) => {
  const wrapper = channelCache.find(channelId)
  const lists = wrapper?.articlesMetaData
  const lastId = () => lists?.articleWrappers?.at(-1)?.article.id
  const from = lastId()
  if (!wrapper || !lists?.moreArticlesAvailable || !from) return
  const { wrappers, more } = await loadPage(wrapper, from)
  if (from !== lastId()) return // the list was loaded anew meanwhile, and this page no longer follows it
  const held = new Set(lists.articleWrappers!.map(({ article }) => article.id))
  const added = wrappers.filter(({ article }) => !held.has(article.id))
  articleBadges.markMore(wrapper, added)
  lists.articleWrappers = sortArticles([...lists.articleWrappers!, ...added], comparePublished(wrapper.channelType))
  lists.moreArticlesAvailable = more
  channelCache.changed()
})

/** Adds the next page. Fails when it can't be loaded; the user isn't told. */
export const loadMoreChannelArticles = ({ channel }: ChannelWrapper) =>
  reporting(nextPages.join(channel.id), `ChannelCacheService: Error loading more posts of channel ${channel.id}`)

/** Loads all posts of a channel. Fails when they can't be loaded; the user isn't told. */
export async function loadAllArticles({ channel }: ChannelWrapper) {
  const asked = articleStore.order.ask()
  const answer = sameSession(ContentDataService.loadChannelArticlesInStatePublished(channel.id, undefined, ALL))
  const failure = `ChannelCacheService: Error loading all posts of channel ${channel.id}`
  return takeAll(await reporting(answer, failure), asked)
}

function sendOrder({ channel }: ChannelWrapper, articles: ArticleWrapper[]) {
  const order = orderOf(
    'articleId',
    articles.map(({ article }) => article),
  )
  return sameSession(ContentDataService.reorderArticles(channel.id, order))
}

/** Gives the posts of a channel the order of the list. */
export async function reorderArticles(wrapper: ChannelWrapper, articles: ArticleWrapper[]) {
  await reporting(sendOrder(wrapper, articles), 'ChannelCacheService: Error reordering articles', { tell: true })
  showOrder(wrapper, articles)
  void refreshChannelArticles(wrapper)
}

/** Shows the new order at once: the refresh only follows after a while. */
function showOrder({ articlesMetaData: lists }: ChannelWrapper, articles: ArticleWrapper[]) {
  if (!lists.articleWrappers) return
  for (const [index, { article }] of articles.entries()) {
    articleStore.order.note(article.id)
    article.position = index + 1
  }
  const left = articles.filter(({ article }) => articleStore.find(article.id)?.article.published)
  lists.articleWrappers = left.slice(0, lists.articleWrappers.length).map(toRaw)
  channelCache.changed()
}

/** Gives each post a place, where the server leaves that to the app. */
async function numberArticles(wrapper: ChannelWrapper) {
  const articles = await loadAllArticles(wrapper)
  if (articles.some(({ article }, index) => article.position !== index + 1)) await sendOrder(wrapper, articles)
}

/** To be called when a post has come out or gone, or when the channel itself is another one. */
export async function followChange(wrapper: ChannelWrapper) {
  if (wrapper.channelType === 'static_content')
    await numberArticles(wrapper).catch((error: unknown) => {
      // Who has changed the order a moment before has given all posts their places.
      if (!ServerErrorService.changedSince(error))
        reportFailure(error, 'ChannelCacheService: Error numbering the posts')
    })
  await refreshChannelArticles(wrapper)
}

/** Loads one post that isn't in the lists: it doesn't join them, since they are without gaps. */
export async function loadArticle({ channel }: ChannelWrapper, articleId: Id) {
  const asked = articleStore.order.ask()
  try {
    const article = await sameSession(ContentDataService.loadArticle(channel.id, articleId))
    return articleStore.takeRead(article, asked) ?? articleStore.take(article)
  } catch (error) {
    zvRemoteLogger.error(`ChannelCacheService: Error loading post ${articleId} of channel ${channel.id}`, error)
    throw error
  }
}
