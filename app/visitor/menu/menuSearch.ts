import { plainText } from '@/channel/data/articleTexts'
import { inLanguage } from '@/channel/data/channelRules'
import type { ArticleWrapper } from '@/channel/ChannelWrapper'
import { textOf } from '@/channel/post/postTexts'
import { finderOf, searchable } from '@/ui/utilities/findText'

/** The posts in which the words occur: in their visible texts, or in what their documents are called. */
export function findArticles(articles: ArticleWrapper[], search: string) {
  if (!search.trim()) return []
  const isFound = finderOf(search)
  return articles.filter(({ article, languagesArticleDocuments }) =>
    isFound(
      searchable(
        ...(['heading', 'subHeading', 'teaserText'] as const).map((field) => textOf(article, field)),
        plainText(textOf(article, 'contentText')),
        ...(inLanguage(languagesArticleDocuments) ?? []).flatMap(({ filename, comment }) => [filename, comment]),
      ),
    ),
  )
}
