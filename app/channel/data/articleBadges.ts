import { toRaw } from 'vue'
import type { BadgeEntry } from '@/shell/Badge'
import type { ArticleWrapper, ChannelWrapper } from '../ChannelWrapper'
import { channelCache } from './channelCache'

/** Marks what is new about a post, by its channel's badges. Without any its marks stay. */
export function markNews(wrapper: ArticleWrapper, badges: ChannelWrapper['badges']) {
  if (!badges) return
  const { id } = wrapper.article
  const isAbout = (list: BadgeEntry[]) => list.some(({ parentId }) => parentId === id)
  wrapper.wasReportedAsNew = badges.articleNewList.some((entry) => entry.id === id)
  wrapper.wasReportedWithNewComment = isAbout(badges.articleCommentNewList)
  wrapper.wasReportedWithNewReaction = isAbout(badges.articleReactionNewList)
}

/** What was new when the posts of a channel were marked last. Looking at them takes the badges away. */
const noted = new WeakMap<ChannelWrapper, ChannelWrapper['badges']>()

export function refreshArticleBadges(wrapper?: ChannelWrapper) {
  if (!wrapper) return
  noted.set(toRaw(wrapper), wrapper.badges)
  markMore(wrapper, wrapper.articlesMetaData.articleWrappers)
  channelCache.changed()
}

/** Marks posts as those that their reader has seen above them. */
export function markMore(wrapper: ChannelWrapper, articles: ArticleWrapper[] = []) {
  for (const article of articles) markNews(article, noted.get(toRaw(wrapper)))
}

/** Takes the marks off a post that is being read. */
export function clearArticleBadges(wrapper: ArticleWrapper) {
  wrapper.wasReportedAsNew = false
  wrapper.wasReportedWithNewComment = false
  wrapper.wasReportedWithNewReaction = false
  channelCache.changed()
}
