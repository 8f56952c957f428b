import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { toRaw } from 'vue'
import type { Id } from '@/shell/records'
import { sameSession } from '@/shell/session/sameSession'
import { isListOf } from '@/shell/storage/storedState'
import { zvStorage } from '@/shell/storage/zvStorage'
import { isWholePost, type ArticleStream, type ArticleWrapper } from '../ChannelWrapper'
import { markNews } from './articleBadges'
import { articleStore } from './articleStore'
import type { Article } from './Channel'
import { activeChannelId, channelCache } from './channelCache'
import { ContentDataService } from './ContentDataService'

/** The first page of the stream, and of that of the highlighted posts. */
const KEYS = { all: 'newestArticleWrappers', highlighted: 'newestHighlightArticleWrappers' }

function readStored(key: string) {
  const stored = zvStorage.p[key] as ArticleWrapper[] | undefined
  return isListOf(stored, isWholePost) ? stored : undefined
}

async function search(channelIds: Id[], from: Id | undefined, size: number, highlightedOnly?: boolean) {
  try {
    return await sameSession(ContentDataService.searchArticles(channelIds, from, size, highlightedOnly || undefined))
  } catch (error) {
    if (ServerErrorService.notFound(error)) return []
    throw error
  }
}

/** The channels whose posts have no order of their own. */
export const getStreamedChannelIds = () =>
  channelCache
    .list()
    .filter(({ channelType }) => channelType !== 'static_content')
    .map(({ channel }) => channel.id)

/**
 * Loads the newest posts of these channels. `showStored` gets the first page as it was last, until the new one is
 * there.
 */
export async function loadArticlesOfAllChannels(
  from: Id | undefined,
  count: number,
  highlightedOnly = false,
  showStored?: (stored: ArticleStream) => void,
): Promise<ArticleStream> {
  const channelIds = getStreamedChannelIds()
  if (!channelIds.length) return { articleWrappers: [], moreDashboardArticlesAvailable: false }

  const key = highlightedOnly ? KEYS.highlighted : KEYS.all
  const stored = readStored(key)
  if (!from && stored)
    showStored?.({ articleWrappers: stored.map(articleStore.adopt), moreDashboardArticlesAvailable: false })

  const asked = articleStore.order.ask()
  const answer = await search(channelIds, from, count + 1, highlightedOnly)
  const articleWrappers = answer.slice(0, count).flatMap((article) => articleStore.takeRead(article, asked) ?? [])
  // The reader of the open channel still sees what is new there, though the numbers have gone.
  const openId = activeChannelId.value
  for (const wrapper of articleWrappers)
    if (wrapper.article.channelId !== openId) markNews(wrapper, channelCache.find(wrapper.article.channelId)?.badges)
  if (!from) zvStorage.set(key, articleWrappers.map(toRaw))
  return { articleWrappers, moreDashboardArticlesAvailable: answer.length > count }
}

/** Takes posts out of the stored pages: they would bring them back. */
export function forget(isGone: (article: Article) => boolean) {
  for (const key of Object.values(KEYS)) {
    const stored = readStored(key)
    const left = stored?.filter(({ article }) => !isGone(article))
    if (left?.length !== stored?.length) zvStorage.set(key, left)
  }
}

export const clear = () => Object.values(KEYS).forEach((key) => zvStorage.set(key, undefined))
