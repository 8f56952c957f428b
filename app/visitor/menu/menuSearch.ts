import { plainText } from '@/channel/data/articleTexts'
import { inLanguage } from '@/channel/data/channelRules'
import type { ArticleWrapper } from '@/channel/ChannelWrapper'
import { textOf } from '@/channel/post/postTexts'
import { searchForm } from '@/ui/utilities/normalForm'

const lower = (text = '') => searchForm(text)

/** Whether an entry of the menu begins with what was typed; every one does with nothing. */
export const beginsWith = (name: string | undefined, search: string) => lower(name).startsWith(lower(search))

/** The posts in which the words occur: in their visible texts, or in what their documents are called. */
export function findArticles(articles: ArticleWrapper[], search: string) {
  const wanted = lower(search)
  if (!wanted) return []
  const hasIt = (text?: string) => lower(text).includes(wanted)
  return articles.filter(
    ({ article, languagesArticleDocuments }) =>
      (['heading', 'subHeading', 'teaserText'] as const).some((field) => hasIt(textOf(article, field))) ||
      hasIt(plainText(textOf(article, 'contentText'))) ||
      (inLanguage(languagesArticleDocuments) ?? []).some((file) => hasIt(file.filename) || hasIt(file.comment)),
  )
}
