import { t } from '@/shell/languages/texts'
import { ZvDateFormatService } from '@/shell/languages/ZvDateFormatService'
import type { ArticleWrapper } from '../ChannelWrapper'
import * as articleDates from '../data/articleDates'
import type { Article } from '../data/Channel'
import { importantMark, newsMarks, type PostMark } from './newsMarks'

const state = (text: string): PostMark => ({ kind: 'state', text })

function stateMarks(article: Article) {
  const { id, published, scheduledEnabled, publicEnabled } = article
  const marks: PostMark[] = []
  // The editor shows a chosen date as it does that of a plan.
  const draft = articleDates.isAhead(article) ? 'not_scheduled' : 'draft'
  if (id && !published && !scheduledEnabled) marks.push(state(t(`channel.label.post_state_${draft}`)))
  if (!published && scheduledEnabled) {
    const start = articleDates.read(article, 'publishedScheduledStart')
    const date = start && ZvDateFormatService.format(start, 'llll')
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
