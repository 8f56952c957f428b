import { computed, useId } from 'vue'
import { subjects } from '@/shell/subjects'
import type { ArticleWrapper, ChannelWrapper } from '../ChannelWrapper'
import { getArticleDisplayName } from '../data/articleTexts'
import { newsContent } from './newsContent'
import { openPost } from './openPost'

interface Shown {
  articleWrapper: ArticleWrapper
  showForPublicArea?: boolean
}

/** A post among those of other channels: what it shows, with a teaser of up to so many characters, and its way to open. */
export function useNewsEntry(props: Shown, teaserLength: number) {
  /** Visitors have none, and load no code for them. */
  const channelWrapper = computed(
    () => subjects.channel?.find(props.articleWrapper.article.channelId) as ChannelWrapper | undefined,
  )
  return {
    channelWrapper,
    content: computed(() => newsContent(props.articleWrapper, teaserLength, props.showForPublicArea)),
    headingId: useId(),
    /** Also of a post without a heading. */
    name: computed(() => getArticleDisplayName(props.articleWrapper.article)),
    open: () =>
      openPost({
        channelWrapper: channelWrapper.value,
        articleWrapper: props.articleWrapper,
        showForPublicArea: props.showForPublicArea,
        showChannelNameInHeader: true,
      }),
  }
}
