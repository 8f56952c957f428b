import { computed, useId } from 'vue'
import type { ArticleWrapper } from '../ChannelWrapper'
import { getArticleDisplayName } from '../data/articleTexts'
import { channelStore } from '../data/channelStore'
import { newsContent } from './newsContent'
import { openPost } from './openPost'

interface Shown {
  articleWrapper: ArticleWrapper
  showForPublicArea?: boolean
}

/** A post among those of other channels: what it shows, with a teaser of up to so many characters, and its way to open. */
export function useNewsEntry(props: Shown, teaserLength: number) {
  const channelWrapper = computed(() =>
    props.showForPublicArea ? undefined : channelStore.find(props.articleWrapper.article.channelId),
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
