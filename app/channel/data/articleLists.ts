import { toRaw } from 'vue'
import { ZvFileCacheService } from '@/document/data/ZvFileCacheService'
import type { Id } from '@/shell/records'
import type { ArticlesMetaData, ArticleWrapper, ChannelWrapper } from '../ChannelWrapper'
import { articleStore } from './articleStore'
import * as articleStream from './articleStream'
import type { Article, ChannelType } from './Channel'
import { compareDrafts, comparePublished } from './channelRules'
import { channelCache } from './channelCache'

const without = (list: ArticleWrapper[] | undefined, id: Id) =>
  list?.filter(({ article }) => article.id !== id).map(toRaw)

/** The list to be held: of the objects themselves, since writing their proxies to the storage takes long. */
export const sortArticles = (list: ArticleWrapper[], compare: (a: Article, b: Article) => number) =>
  list.map(toRaw).sort((a, b) => compare(a.article, b.article))

/**
 * Puts the answer to a change into the lists of its channel. The published list always is the beginning of what the server
 * has, without gaps: a post that belongs behind its end comes with a later page.
 */
export function fileArticle({ articlesMetaData: lists, channelType }: ChannelWrapper, article: Article) {
  const { id } = article
  const held = lists.articleWrappers?.find((wrapper) => wrapper.article.id === id)
  const isMoved = !held || Boolean(comparePublished(channelType)(held.article, article))
  const wrapper = articleStore.take(article)

  lists.articleWrappersDraft = without(lists.articleWrappersDraft, id)
  lists.articleWrappers = without(lists.articleWrappers, id)
  if (article.published) insertPublished(lists, wrapper, channelType, isMoved)
  else lists.articleWrappersDraft = sortArticles([...(lists.articleWrappersDraft ?? []), wrapper], compareDrafts)
  channelCache.changed()
  return wrapper
}

function insertPublished(lists: ArticlesMetaData, wrapper: ArticleWrapper, channelType: ChannelType, isMoved: boolean) {
  if (!lists.articleWrappers) return // the first page brings it
  const list = sortArticles([...lists.articleWrappers, wrapper], comparePublished(channelType))
  const isBehind = lists.moreArticlesAvailable && isMoved && list.at(-1) === toRaw(wrapper)
  lists.articleWrappers = isBehind ? list.slice(0, -1) : list
}

/** Takes a post that is gone out of all lists, and so out of what is stored. */
export function dropFromLists({ channel, articlesMetaData: lists }: ChannelWrapper, id: Id) {
  void ZvFileCacheService.clearChannelArticleCache(channel.id, id)
  articleStream.forget((article) => article.id === id)
  lists.articleWrappersDraft = without(lists.articleWrappersDraft, id)
  lists.articleWrappers = without(lists.articleWrappers, id)
  channelCache.changed()
}

export function removeArticle(channelWrapper: ChannelWrapper, id: Id) {
  articleStore.remove(id)
  dropFromLists(channelWrapper, id)
}
