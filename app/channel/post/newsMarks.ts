/*
 * Turns the news flags and the important flag of a post into marks, each with a kind and a text
 * looked up by key. The news come in a fixed order, new post, new comment, new like, so a caller
 * that keeps just the first, as marksOf does, shows the weightiest one.
 */
import { t } from '@/shell/languages/texts'
import type { ArticleWrapper } from '../ChannelWrapper'
import type { Article } from '../data/Channel'

export interface PostMark {
  kind: 'news' | 'important' | 'state'
  text: string
  /** The mark is about comments: a tap leads to them. */
  leadsToComments?: boolean
}

const news = (name: 'new' | 'new_comment' | 'new_like', leadsToComments?: boolean): PostMark => ({
  kind: 'news',
  text: t(`channel.label.post_reported_${name}`),
  leadsToComments,
})

/** What is new about a post. */
export const newsMarks = (wrapper: ArticleWrapper): PostMark[] => [
  ...(wrapper.wasReportedAsNew ? [news('new')] : []),
  ...(wrapper.wasReportedWithNewComment ? [news('new_comment', true)] : []),
  ...(wrapper.wasReportedWithNewReaction ? [news('new_like')] : []),
]

export const importantMark = ({ importantEnabled }: Article): PostMark[] =>
  importantEnabled ? [{ kind: 'important', text: t('common.label.important') }] : []
