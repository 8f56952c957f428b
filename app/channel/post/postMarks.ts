import { dayjs } from '@/shell/languages/dates'
import { t } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { createRealDate } from '@/ui/date-choice/serverDates'
import type { ArticleWrapper } from '../ChannelWrapper'
import type { Article } from '../data/Channel'

export interface PostMark {
  kind: 'news' | 'important' | 'state'
  text: string
  /** It is about comments: a tap leads to them. */
  leadsToComments?: boolean
}

const news = (name: string, leadsToComments?: boolean): PostMark => ({
  kind: 'news',
  text: t(`channel.label.post_reported_${name}`),
  leadsToComments,
})
const state = (text: string): PostMark => ({ kind: 'state', text })

/** What is new about a post. */
export const newsMarks = (wrapper: ArticleWrapper): PostMark[] => [
  ...(wrapper.wasReportedAsNew ? [news('new')] : []),
  ...(wrapper.wasReportedWithNewComment ? [news('new_comment', true)] : []),
  ...(wrapper.wasReportedWithNewReaction ? [news('new_like')] : []),
]

export const importantMark = ({ importantEnabled }: Article): PostMark[] =>
  importantEnabled ? [{ kind: 'important', text: t('common.label.important') }] : []

function stateMarks({ published, scheduledEnabled, publishedScheduledStart: start, publicEnabled }: Article) {
  const marks: PostMark[] = []
  if (!published && !scheduledEnabled) marks.push(state(t('channel.label.post_state_draft')))
  if (!published && scheduledEnabled) {
    const date = start && dayjs(createRealDate(start)).locale(ZvLanguageService.getLanguage()).format('llll')
    marks.push(state([t('channel.label.post_state_scheduled'), date].filter(Boolean).join(': ')))
  }
  if (publicEnabled) marks.push(state('PUBLIC'))
  return marks
}

/** All marks of a post that is shown whole; of its news only the first. Visitors don't need to hear that it is public. */
export function marksOf(wrapper: ArticleWrapper, forPublicArea = false): PostMark[] {
  const states = stateMarks(forPublicArea ? { ...wrapper.article, publicEnabled: false } : wrapper.article)
  return [...newsMarks(wrapper).slice(0, 1), ...importantMark(wrapper.article), ...states]
}
