import type { BadgeEntry } from '@/shell/Badge'
import type { ArticleWrapper, ChannelWrapper } from '../ChannelWrapper'
import { channelStore } from './channelStore'

/** Marks what is new about a post, by its channel's badges. Without any its marks stay. */
export function markNews(wrapper: ArticleWrapper, badges: ChannelWrapper['badges']) {
  if (!badges) return
  const { id } = wrapper.article
  const isAbout = (list: BadgeEntry[]) => list.some(({ parentId }) => parentId === id)
  wrapper.wasReportedAsNew = badges.articleNewList.some((entry) => entry.id === id)
  wrapper.wasReportedWithNewComment = isAbout(badges.articleCommentNewList)
  wrapper.wasReportedWithNewReaction = isAbout(badges.articleReactionNewList)
}

function refreshArticleBadges(wrapper?: ChannelWrapper) {
  for (const article of wrapper?.articlesMetaData.articleWrappers ?? []) markNews(article, wrapper!.badges)
  channelStore.changed()
}

/** Takes the marks off a post that is being read. */
function clearArticleBadges(wrapper: ArticleWrapper) {
  wrapper.wasReportedAsNew = false
  wrapper.wasReportedWithNewComment = false
  wrapper.wasReportedWithNewReaction = false
  channelStore.changed()
}

export const articleBadges = { refreshArticleBadges, clearArticleBadges }
